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
import {
  FEATURE_GROUPS,
  modCatalogue,
  readModSetting,
  writeModSetting,
} from '../../systems/settings/modSettings';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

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

/** armorHitFormulaRedone: Armor hit formula redone. Mods name their parts themselves, in every language alike. */
const partName = (key: string): string =>
  key.charAt(0).toUpperCase() + key.slice(1).replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);

/** The parts of a mod that is on, each to be turned off by itself. */
function ModParts({ tile, onChange }: { readonly tile: FeatureTile; onChange(): void }) {
  const { store, vendor } = tile.control;
  if (store !== 'mods' || !tileState(tile)) return null;
  const parts = Object.entries(modCatalogue[vendor]?.keys ?? {}).filter(
    ([key, { kind }]) => kind === 'switch' && key !== tile.control.key,
  );
  return (
    <>
      {parts.map(([key, { description }]) => (
        <SwitchRow
          key={key}
          label={partName(key)}
          note={description}
          on={readModSetting<boolean>(vendor, key, false)}
          onChange={(on) => {
            writeModSetting(vendor, key, on);
            onChange();
          }}
        />
      ))}
    </>
  );
}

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
              <ModParts tile={tile} onChange={refresh} />
            </Fragment>
          ))}
        </section>
      ))}
    </Window>
  );
}

export const showFeatures = (): (() => void) => showWindow((close) => <FeaturesWindow close={close} />);
