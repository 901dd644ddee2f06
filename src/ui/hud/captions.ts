/** Captions for sounds, for players without sound. */

import { setOneShotObserver } from '../../audio/audio';
import { SOUND } from '../../core/codes/sounds';
import { sideOfTurn } from '../../core/maths/scalar';
import { foeOfVoice } from '../../rules/foes/foeTable';
import { nameOf } from '../../rules/tableNames';
import { watchSetting } from '../../systems/settings/settings';
import { hudText } from '../notify';
import { t } from '../words';

/** Sounds that give the player information. Steps, blows and birds have no caption. */
const CAPTIONS: Readonly<Record<number, string>> = {
  [SOUND.Halt]: 'halt',
  [SOUND.BellTower]: 'bell',
  [SOUND.WolfHowl]: 'wolf',
  [SOUND.DoorOpen]: 'door',
  [SOUND.DoorSlam]: 'door',
  [SOUND.GateOpen]: 'gate',
  [SOUND.StoneGrinding]: 'stone',
  [SOUND.ArrowShoot]: 'arrow',
  [SOUND.SpellFizzle]: 'fizzle',
  [SOUND.Thunder1]: 'thunder',
  [SOUND.ScreamFemale1]: 'scream',
  [SOUND.ScreamFemale2]: 'scream',
  [SOUND.GreatBreath]: 'breath',
};
/** The same caption is not repeated within this many milliseconds. */
const REPEAT_DELAY_MS = 6000;

export function showCaptions(): () => void {
  // Keyed by the finished text without the side, so an opening and a slamming door share one
  // entry, even from different directions.
  const shownAt = new Map<string, number>();
  const stop = watchSetting('Audio', 'Captions', (on) =>
    setOneShotObserver(
      on
        ? ({ id, turn }) => {
            // A foe's voice takes precedence over the table. A sound that has neither a foe nor an
            // entry stays without a caption.
            const foe = foeOfVoice(id);
            const word = CAPTIONS[id];
            const what = foe
              ? t('caption.foe', { name: nameOf('foe', foe.name) })
              : word && t(`caption.${word}`);
            if (!what) return;
            const now = performance.now();
            // The fallback lets a first caption through even at time 0. Shown at 10000 ms, a
            // caption is held back at 15000 and allowed at 16000. A suppressed repeat does not
            // extend the wait.
            if (now - (shownAt.get(what) ?? -REPEAT_DELAY_MS) < REPEAT_DELAY_MS) return;
            shownAt.set(what, now);
            hudText(t('caption.heard', { what, side: turn === null ? 'around' : sideOfTurn(turn) }));
          }
        : null,
    ),
  );
  return () => {
    // The watch ends before the observer is removed, so a change of the setting cannot install a
    // new observer afterwards.
    stop();
    setOneShotObserver(null);
  };
}
