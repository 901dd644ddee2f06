/** The player's screenshots. */

import { useEffect, useState } from 'preact/hooks';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import {
  listScreenshots,
  MAX_SCREENSHOTS,
  removeScreenshot,
  type Screenshot,
} from '../../systems/saves/screenshots';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Cards } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { agoText } from './ago';

/** An object URL for the picture, revoked on unmount. */
function usePicture({ picture }: Screenshot): string {
  // The address is made in the effect, so the first render has none yet and the second shows the
  // picture.
  const [address, setAddress] = useState('');
  useEffect(() => {
    const made = URL.createObjectURL(picture);
    setAddress(made);
    // Also runs if the picture changes. Without it the browser would keep each picture in memory
    // until the page is left.
    return () => URL.revokeObjectURL(made);
  }, [picture]);
  return address;
}

/** Shown if there are no screenshots. */
function NoneYet() {
  // The hint names the primary key, or the secondary if there is no primary. With neither bound it
  // tells the player to bind one.
  const { primary, secondary } = readBindings().screenshot;
  const key = primary ?? secondary;
  return (
    <>
      <h3 class="section">{t('menu.screenshots.none')}</h3>
      <p class="message">
        {key
          ? t('menu.screenshots.take', { key: buttonText(key, true), max: MAX_SCREENSHOTS })
          : t('menu.screenshots.bind')}
      </p>
    </>
  );
}

/**
 * Each thumbnail has its own object URL, apart from the one that `Photo` makes for the same
 * picture, so closing the photo does not break the thumbnail.
 */
function Thumbnail({ shot, onPress }: { readonly shot: Screenshot; onPress(): void }) {
  const address = usePicture(shot);
  const ago = agoText(shot.takenAt, Date.now());
  return (
    <button type="button" class="choosable card" onClick={onPress}>
      <img class="photo" src={address} alt="" />
      <p>{ago}</p>
    </button>
  );
}

/**
 * One screenshot in full. It only asks about deletion; removing the picture and closing the window
 * are left to `onDelete`.
 */
function Photo({ shot, close, onDelete }: { readonly shot: Screenshot; close(): void; onDelete(): void }) {
  const address = usePicture(shot);
  const ask = async () => {
    const answer = await messageBox(t('menu.screenshots.deleteAsk'), {
      title: t('menu.save.delete'),
      buttons: [t('menu.save.delete'), t('keys.cancel')],
      destroys: true,
    });
    // Only button 0 deletes. Cancel gives 1 and a closed box -1.
    if (answer === 0) onDelete();
  };
  return (
    <Window
      title={agoText(shot.takenAt, Date.now())}
      size="large"
      onClose={close}
      footer={<Button onPress={() => void ask()}>{t('menu.save.delete')}</Button>}
    >
      <img class="photo whole" src={address} alt="" />
    </Window>
  );
}

function ScreenshotsWindow({ close }: { close(): void }) {
  // Undefined until the first listing arrives, so the text for an empty list does not flash up
  // while loading.
  const [shots, setShots] = useState<readonly Screenshot[]>();
  // A listing that fails counts as an empty one. The braceless `void` also makes this return
  // nothing, as `useEffect` would take a returned value for a cleanup.
  const refresh = () => void listScreenshots().then(setShots, () => setShots([]));
  useEffect(refresh, []);
  // After a deletion the list is requested again and the photo closes. `refresh` returns nothing,
  // so closing does not wait for the new list.
  const show = (shot: Screenshot) =>
    showWindow((closePhoto) => (
      <Photo
        shot={shot}
        close={closePhoto}
        onDelete={() => void removeScreenshot(shot).then(refresh).then(closePhoto)}
      />
    ));
  return (
    <Window title={t('menu.rail.screenshots')} size="large" onClose={close}>
      {shots?.length === 0 && <NoneYet />}
      <Cards width={14}>
        {shots?.map((shot) => (
          <Thumbnail key={shot.takenAt} shot={shot} onPress={() => show(shot)} />
        ))}
      </Cards>
    </Window>
  );
}

export const showScreenshots = (): (() => void) => showWindow((close) => <ScreenshotsWindow close={close} />);
