/** Presets that change the game's whole look, and the looks of single windows. */

import { anySettingChanged } from '../../systems/settings/modSettings';
import {
  applyOverhaul,
  currentOverhaul,
  OVERHAUL_NAMES,
  type OverhaulName,
} from '../../systems/settings/overhauls';
import { prefSpec } from '../../systems/settings/uiPrefs';
import { LOOK_WINDOWS, LOOKS, type LookWindow, lookOf, setLook } from '../../systems/settings/windowLooks';
import { Button } from '../parts/button';
import { Card, Cards } from '../parts/pieces';
import { Section } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { PrefRow } from '../settings/optionRows';
import { t } from '../words';
import classic from './looks/classic.jpg';
import enhanced from './looks/enhanced.jpg';
import pixels from './looks/pixels.jpg';

/** The pause menu at the harbour, in each look. */
const PICTURES: Record<OverhaulName, string> = { enhanced, pixels, classic };

/**
 * Holds no state: the look is read while rendering, so the row depends on its parent to be
 * rendered again after a change. The `window` property hides the browser's global of that name in
 * here.
 */
function LookRow({ window }: { readonly window: LookWindow }) {
  const panel = t(`menu.ovh.window.${window}`);
  const look = lookOf(window);
  // Returns the handler for a step in one direction. Adding the length keeps the index from going
  // below zero, since a remainder in JavaScript keeps its sign: with three looks, going back from
  // the first gives (0 - 1 + 3) % 3 = 2, the last.
  const step = (by: number) => () =>
    setLook(window, LOOKS[(LOOKS.indexOf(look) + by + LOOKS.length) % LOOKS.length]!);
  return (
    <div class="row">
      <span class="label">{panel}</span>
      <span class="value look">
        <Button label={t('menu.ovh.previous', { panel })} onPress={step(-1)}>
          ‹
        </Button>
        <output>{t(`options.prefs.skin.${look}`)}</output>
        <Button label={t('menu.ovh.next', { panel })} onPress={step(1)}>
          ›
        </Button>
      </span>
    </div>
  );
}

function Overhauls({ close }: { close(): void }) {
  // The only subscription to settings in this window. The presets, the single rows and the
  // preferences below can change one another's state, so one listener covers them together.
  useChanges(anySettingChanged);
  // Without a value here, the looks match no preset: the message about a custom mix appears and no
  // card is marked as in use. It is worked out on each render, not stored.
  const worn = currentOverhaul();
  return (
    <Window title={t('menu.rail.overhauls')} onClose={close}>
      {!worn && <p class="message">{t('menu.ovh.custom')}</p>}
      <Cards width={13}>
        {OVERHAUL_NAMES.map((name) => (
          <Card
            key={name}
            title={t(`menu.ovh.look.${name}`)}
            first={name === worn}
            picture={<img class="photo" src={PICTURES[name]} alt="" />}
            onPress={() => applyOverhaul(name)}
          >
            <p>{t(`menu.ovh.look.${name}.note`)}</p>
            <small>
              {name === worn ? t('menu.ovh.inUse') : t('menu.ovh.use', { look: t(`menu.ovh.look.${name}`) })}
            </small>
          </Card>
        ))}
      </Cards>
      <Section title={t('menu.ovh.single')} />
      {LOOK_WINDOWS.map((window) => (
        <LookRow key={window} window={window} />
      ))}
      {(['cursor', 'uiColour', 'itemHover'] as const).map((pref) => (
        <PrefRow key={pref} pref={pref} spec={prefSpec(pref)!} />
      ))}
    </Window>
  );
}

export const showOverhauls = (): (() => void) => showWindow((close) => <Overhauls close={close} />);
