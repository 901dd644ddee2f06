/** What is kept for later, and what the system decides. */

import { FEATURE_TILES } from '../../systems/settings/featureTiles';
import { LATER_OPTIONS } from '../../systems/settings/laterOptions';
import { modCatalogue } from '../../systems/settings/modSettings';
import { ActionRow, Section } from '../parts/rows';
import { t } from '../words';
import { showModSettings } from './modRows';
import { OptionRow } from './optionRows';

/** Settings that the old game had, and what the player gets instead. */
const DECIDED = ['resolution', 'fullScreen', 'musicDevice', 'mouseSmoothing'] as const;

/** Mods with settings to choose that no part of the game reads. */
const laterMods = () =>
  Object.values(modCatalogue).filter(
    ({ id, keys }) =>
      Object.keys(keys).length > 1 && !FEATURE_TILES.some(({ control }) => control.vendor === id),
  );

/**
 * Builds three blocks: the stored options by group, the mods from laterMods, and the settings
 * listed in DECIDED, which are text only. A mod must have more than one key to be listed, because
 * one key is taken to be its on/off switch. That is also why the row shows the number of keys
 * minus one: a mod with 4 keys shows 3, and a mod with only its switch is not listed at all.
 */
export function LaterRows() {
  // The Set keeps the order of first appearance, so the sections follow the order of
  // LATER_OPTIONS.
  const groups = [...new Set(LATER_OPTIONS.map(({ group }) => group))];
  return (
    <>
      <p class="message">{t('menu.settings.storedBlurb')}</p>
      {groups.map((group) => (
        <section key={group}>
          <Section title={t(`options.later.${group}`)} />
          {LATER_OPTIONS.filter((option) => option.group === group).map(({ section, key, texts }) => (
            <OptionRow key={key} section={section} option={key} texts={texts} />
          ))}
        </section>
      ))}
      <Section title={t('options.later.mods')} />
      {laterMods().map(({ id, title, keys }) => (
        <ActionRow
          key={id}
          label={title}
          value={Object.keys(keys).length - 1}
          onPress={() => showModSettings(id)}
        />
      ))}
      <Section title={t('menu.settings.unavailableTitle')} />
      <p class="message">{t('menu.settings.unavailableBlurb')}</p>
      {DECIDED.map((id) => (
        <div key={id} class="row">
          <span class="label">{t(`options.decided.${id}.name`)}</span>
          <span class="note">{t(`options.decided.${id}.note`)}</span>
        </div>
      ))}
    </>
  );
}
