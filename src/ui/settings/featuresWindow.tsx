/** The features as tiles that turn them on and off. */

import { Fragment } from 'preact';
import { useState } from 'preact/hooks';
import type { Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { actionName, buttonText } from '../../systems/input/controlsConfig';
import { saveGame } from '../../systems/saves/saveGame';
import {
  canRestore,
  FEATURE_KINDS,
  FEATURE_TILES,
  type FeatureKind,
  type FeatureTile,
  featuresAllOff,
  featuresRestore,
  modModuleKeys,
  setTile,
  tileState,
} from '../../systems/settings/featureTiles';
import { FEATURE_GROUPS, modCatalogue } from '../../systems/settings/modSettings';
import type { OptionKey } from '../../systems/settings/options';
import { realmRuleOf } from '../../systems/settings/realmRules';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showControls } from './enhancedControls';
import { resolveKeyConflicts, showModSettings } from './modRows';
import { OptionRow, SectionRows } from './optionRows';

/** Actions that belong to a feature, to show their keys. */
const KEYS: Readonly<Record<string, readonly Action[]>> = {
  enhancedClimbing: ['jump'],
  shieldBlock: ['swingWeapon'],
  quickLoot: ['takeAll'],
  questTracker: ['logBook'],
  enhancedMap: ['travelMap', 'automap'],
  dungeonMap3d: ['automap'],
  'mod-horsecartandcargo': ['transport'],
  'mod-eyeofthebeholder': ['viewFarther', 'viewNearer'],
};

function keyTexts(id: string): readonly string[] {
  const bindings = readBindings();
  return (KEYS[id] ?? []).flatMap((action) => {
    const { primary, secondary } = bindings[action];
    const code = primary ?? secondary;
    return code ? t('menu.features.keysList', { keys: buttonText(code), note: actionName(action) }) : [];
  });
}

function Feature({ tile, onChange }: { readonly tile: FeatureTile; onChange(): void }) {
  const rule = saveGame.usesExternalStore ? realmRuleOf(tile) : undefined;
  if (rule) {
    const state = t(rule.on ? 'menu.rarezi.lockedOn' : 'menu.rarezi.lockedOff');
    return (
      <SwitchRow
        label={tile.title}
        note={`${state}. ${t(rule.why)}`}
        on={rule.on}
        disabled
        onChange={() => {}}
      />
    );
  }
  const effect = tile.effect === t('features.effect.atOnce') ? [] : [tile.effect];
  return (
    <SwitchRow
      label={tile.title}
      note={[tile.note, ...effect, keyTexts(tile.id).join(' · ')].join(' ').trim()}
      on={tileState(tile)}
      onChange={(on) => {
        setTile(tile, on);
        onChange();
        if (on && tile.control.store === 'mods') void resolveKeyConflicts(tile.control.vendor);
      }}
    />
  );
}

/** A row that opens the feature's other settings. */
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

/** Features with more choices than on and off. */
const CHOICES = ['DungeonWallStyle', 'HorseCare', 'SaddlePanel', 'WagonUpkeep'] as const;

/** A feature's options, shown under it while it is on. */
const ROWS: Readonly<Record<string, readonly OptionKey<'Video'>[]>> = {
  enhancedLighting: ['SteadyShadows', 'CalmerEye'],
  blood: ['BloodAmount', 'BloodMarks', 'BloodOverkill', 'BloodOnLens'],
};

function FeaturesWindow({ close }: { close(): void }) {
  const [, setEdits] = useState(0);
  const [kind, setKind] = useState<FeatureKind | 'all'>('all');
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
  const tiles = FEATURE_TILES.filter(({ kinds }) => kind === 'all' || kinds.includes(kind));
  const groups = FEATURE_GROUPS.filter((group) => tiles.some((tile) => tile.group === group));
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
          <Button onPress={showControls} title={t('menu.features.keysNote')}>
            {t('menu.features.toControls')}
          </Button>
        </>
      }
    >
      <ChoiceRow
        label={t('features.kind')}
        note={
          kind === 'all'
            ? undefined
            : [t(`features.kind.${kind}.blurb`), ...(kind === 'mod' ? [t('menu.rarezi.modsNote')] : [])].join(
                ' ',
              )
        }
        value={kind}
        choices={(['all', ...FEATURE_KINDS] as const).map((value) => ({
          value,
          label: t(`features.kind.${value}`),
        }))}
        onChange={(value: typeof kind) => setKind(value)}
      />
      {groups.map((group) => (
        <section key={group}>
          <Section title={t(`features.group.${group}`)} />
          {tiles
            .filter((tile) => tile.group === group)
            .map((tile) => (
              <Fragment key={tile.id}>
                <Feature tile={tile} onChange={refresh} />
                {tile.control.store === 'mods' && tileState(tile) && <MoreRow tile={tile} />}
                {tile.id === 'navalCombat' && tileState(tile) && <SectionRows section="Naval" />}
                {tileState(tile) &&
                  ROWS[tile.id]?.map((option) => <OptionRow key={option} section="Video" option={option} />)}
              </Fragment>
            ))}
          {group === 'world' &&
            kind !== 'mod' &&
            CHOICES.map((option) => <OptionRow key={option} section="World" option={option} />)}
        </section>
      ))}
    </Window>
  );
}

export const showFeatures = (): (() => void) => showWindow((close) => <FeaturesWindow close={close} />);
