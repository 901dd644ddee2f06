/** Presets that change the game's whole look. */

import { useSignal } from '@preact/signals';
import {
  applyOverhaul,
  currentOverhaul,
  OVERHAUL_NAMES,
  type OverhaulName,
} from '../../systems/settings/overhauls';
import { Card, Cards } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import classic from './looks/classic.jpg';
import enhanced from './looks/enhanced.jpg';
import pixels from './looks/pixels.jpg';

/** The pause menu at the harbour, in each look. */
const PICTURES: Record<OverhaulName, string> = { enhanced, pixels, classic };

function Overhauls({ close }: { close(): void }) {
  const worn = useSignal(currentOverhaul());
  return (
    <Window title={t('menu.rail.overhauls')} onClose={close}>
      {!worn.value && <p class="message">{t('menu.ovh.custom')}</p>}
      <Cards width={13}>
        {OVERHAUL_NAMES.map((name) => (
          <Card
            key={name}
            title={t(`menu.ovh.look.${name}`)}
            first={name === worn.value}
            picture={<img class="photo" src={PICTURES[name]} alt="" />}
            onPress={() => {
              applyOverhaul(name);
              worn.value = name;
            }}
          >
            <p>{t(`menu.ovh.look.${name}.note`)}</p>
            <small>
              {name === worn.value
                ? t('menu.ovh.inUse')
                : t('menu.ovh.use', { look: t(`menu.ovh.look.${name}`) })}
            </small>
          </Card>
        ))}
      </Cards>
    </Window>
  );
}

export const showOverhauls = (): (() => void) => showWindow((close) => <Overhauls close={close} />);
