/** A great moment, told with a picture: what happens while the player can only watch. */

import { useLayoutEffect } from 'preact/hooks';
import { Button } from '../parts/button';
import { Picture, type PictureLayer } from '../parts/picture';
import { onBack } from '../parts/uiKeys';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './toldScene.css';

export interface Told {
  readonly title: string;
  readonly rows: readonly string[];
  readonly picture: PictureLayer;
}

/**
 * The rows start their animations one after another: the first after 0.8 s, the third after 0.8 +
 * 2 * 1.4 = 3.6 s.
 */
function Scene({ title, rows, picture, close }: Told & { close(): void }) {
  // Going back has the same effect as the button. What `onBack` returns is the cleanup of the
  // effect.
  useLayoutEffect(() => onBack(close), [close]);
  return (
    <section class="told" role="dialog" aria-label={title}>
      <Picture layers={[picture]} />
      <h1>{title}</h1>
      {rows.map((row, index) => (
        <p key={row} style={{ animationDelay: `${0.8 + index * 1.4}s` }}>
          {row}
        </p>
      ))}
      <Button main onPress={close}>
        {t('quest.film.on')}
      </Button>
    </section>
  );
}

/** Settles when the player goes on. */
export function showToldScene(told: Told): Promise<void> {
  return new Promise((done) => {
    // `done` is the window's closing callback, so the promise settles through `close`, whichever
    // way the player goes on.
    showWindow((close) => <Scene {...told} close={close} />, done);
  });
}
