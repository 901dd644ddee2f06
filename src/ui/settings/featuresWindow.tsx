/** The features: each a tile that turns it on or off. */

import { Fragment } from 'preact';
import { useState } from 'preact/hooks';
import {
  canRestore,
  FEATURE_TILES,
  type FeatureTile,
  featuresAllOff,
  featuresRestore,
  modModuleKeys,
  setTile,
  tileState,
} from '../../systems/settings/featureTiles';
import { FEATURE_GROUPS, modCatalogue } from '../../systems/settings/modSettings';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showModSettings } from './modRows';
import { OptionRow, SectionRows } from './optionRows';

function Feature({ tile, onChange }: { readonly tile: FeatureTile; onChange(): void }) {
  return (
    <SwitchRow
      label={tile.title}
      note={tile.effect === t('features.effect.atOnce') ? tile.note : `${tile.note} ${tile.effect}`}
      on={tileState(tile)}
      onChange={(on) => {
        setTile(tile, on);
        onChange();
      }}
    />
  );
}

/** What else can be set about a feature lies behind a row of its own. */
function MoreRow({ tile }: { readonly tile: FeatureTile }) {
  const { vendor } = tile.control;
  const specs = Object.entries(modCatalogue[vendor]!.keys).filter(([key]) => key !== 'Enabled');
  if (specs.length === 0) return null;
  const keys = specs.filter(([, { kind }]) => kind === 'key').length;
  const modules = modModuleKeys(vendor).length;
  const dials = specs.length - keys - modules;
  return (
    <ActionRow
      label={t('features.more', { feature: tile.title })}
      note={[
        ...(modules > 0 ? [t('menu.features.modules', { n: modules })] : []),
        ...(dials > 0 ? [t('menu.features.dials', { n: dials })] : []),
        ...(keys > 0 ? [t('menu.features.keys', { n: keys })] : []),
      ].join(' · ')}
      onPress={() => showModSettings(vendor, tile.title)}
    />
  );
}

/** Features that are more than on or off. */
const CARE = ['HorseCare', 'SaddlePanel', 'WagonUpkeep'] as const;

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
              {tile.control.store === 'mods' && tileState(tile) && <MoreRow tile={tile} />}
              {tile.id === 'navalCombat' && tileState(tile) && <SectionRows section="Naval" />}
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
