/** The features: each a tile that turns it on or off. */

import { Fragment } from 'preact';
import { useState } from 'preact/hooks';
import {
  canRestore,
  FEATURE_TILES,
  type FeatureTile,
  featuresAllOff,
  featuresRestore,
  setTile,
  tileState,
} from '../../systems/settings/featureTiles';
import { FEATURE_GROUPS } from '../../systems/settings/modSettings';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { ModRows } from './modRows';
import { OptionRow } from './optionRows';

function Feature({ tile, onChange }: { readonly tile: FeatureTile; onChange(): void }) {
  return (
    <SwitchRow
      label={tile.title}
      note={`${tile.note} ${tile.effect}`}
      on={tileState(tile)}
      onChange={(on) => {
        setTile(tile, on);
        onChange();
      }}
    />
  );
}

/** Features that are more than on or off. */
const CARE = ['HorseCare', 'WagonUpkeep'] as const;

function FeaturesWindow({ close }: { close(): void }) {
  const [, setEdits] = useState(0);
  const refresh = () => setEdits((edits) => edits + 1);
  const allOff = async () => {
    const buttons = [t('menu.features.allOff'), t('keys.cancel')];
    const title = t('menu.features.allOffTitle');
    if ((await messageBox(t('menu.features.allOffAsk'), { title, buttons })) !== 0) return;
    featuresAllOff();
    refresh();
  };
  const restore = () => {
    featuresRestore();
    refresh();
  };
  const groups = FEATURE_GROUPS.filter((group) => FEATURE_TILES.some((tile) => tile.group === group));
  return (
    <Window
      title={t('menu.rail.features')}
      size="large"
      onClose={close}
      footer={
        <>
          <Button onPress={allOff}>{t('menu.features.allOff')}</Button>
          <Button onPress={restore} disabled={!canRestore()}>
            {t('menu.features.restore')}
          </Button>
        </>
      }
    >
      {groups.map((group) => (
        <section key={group}>
          <Section title={t(`features.group.${group}`)} />
          {FEATURE_TILES.filter((tile) => tile.group === group).map((tile) => (
            <Fragment key={tile.id}>
              <Feature tile={tile} onChange={refresh} />
              {tile.control.store === 'mods' && tileState(tile) && <ModRows mod={tile.control.vendor} />}
            </Fragment>
          ))}
          {group === 'world' &&
            CARE.map((option) => <OptionRow key={option} section="World" option={option} />)}
        </section>
      ))}
    </Window>
  );
}

export const showFeatures = (): (() => void) => showWindow((close) => <FeaturesWindow close={close} />);
