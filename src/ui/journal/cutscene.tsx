/** A cutscene: text and a picture while the player only watches. */

import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { announce } from '../announce';
import { Button } from '../parts/button';
import { Picture, type PictureLayer } from '../parts/picture';
import { onBack } from '../parts/uiKeys';
import { focusFirst } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './cutscene.css';

export interface Cutscene {
  readonly title: string;
  readonly rows: readonly string[];
  readonly picture: PictureLayer;
  /** Always visible, above the choices. */
  readonly note?: string;
  /** Answers to choose from. The last one is taken if the window is closed. */
  readonly choices?: readonly string[];
  /** Every answer has consequences, so that Escape and B do nothing. */
  readonly mustChoose?: boolean;
}

function Scene(props: Cutscene & { choose(choice: number): void }) {
  const { title, rows, picture, note, choices = [t('quest.film.on')], mustChoose, choose } = props;
  const scene = useRef<HTMLElement>(null);
  useLayoutEffect(() => focusFirst(scene.current), []);
  useEffect(() => announce([...rows, note].join(' ')), []);
  useLayoutEffect(() => onBack(() => mustChoose || choose(choices.length - 1)));
  return (
    <section class="told" role="dialog" aria-label={title} ref={scene}>
      <Picture layers={[picture]} />
      <h1>{title}</h1>
      {rows.map((row, index) => (
        <p key={row} style={{ animationDelay: `${0.8 + index * 1.4}s` }}>
          {row}
        </p>
      ))}
      <div class="buttons">
        {note && <p>{note}</p>}
        {choices.map((label, choice) => (
          <Button key={label} main={choice === 0} onPress={() => choose(choice)}>
            {label}
          </Button>
        ))}
      </div>
    </section>
  );
}

/**
 * Resolves with the index of the choice. With `mustChoose`, it is -1 if the scene closes because the player has died, is
 * moved elsewhere or leaves the game.
 */
export function showCutscene(told: Cutscene): Promise<number> {
  let chosen = told.mustChoose ? -1 : (told.choices?.length ?? 1) - 1;
  return new Promise((done) => {
    const content = (close: () => void) => {
      const choose = (choice: number) => {
        chosen = choice;
        close();
      };
      return <Scene {...told} choose={choose} />;
    };
    showWindow(content, () => done(chosen), { mayComeUnasked: true, staysOnJourneys: !told.choices });
  });
}
