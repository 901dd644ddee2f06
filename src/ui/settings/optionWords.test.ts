/*
 * Collects every text key that the settings and controls pages build from names and checks that
 * each has a text. The keys come from the tiles, options, preferences, mods and actions, through
 * the same helpers that the rows use where there is one. A tile's own texts count only if they
 * still look like a dotted key, as "features.map.title" does and "Large map" does not.
 */
import { expect, it } from 'vitest';
import { ACTION_GROUPS, ACTIONS } from '../../systems/input/actions';
import { FEATURE_TILES } from '../../systems/settings/featureTiles';
import { modCatalogue } from '../../systems/settings/modSettings';
import { OPTIONS, type OptionSpec } from '../../systems/settings/options';
import { prefKeys, prefSpec } from '../../systems/settings/uiPrefs';
import { hasText } from '../../text/textManager';
import { choiceWords, modChoiceKey, optionWords } from './optionWords';

/** The text keys are built from names, so the compiler cannot find a missing text. */
it('every option, preference, feature and action has its texts', () => {
  // A text without a row is shown as its key.
  const wanted = FEATURE_TILES.flatMap(({ title, note, effect }) => [title, note, effect]).filter((text) =>
    /^\w+(\.\w+)+$/.test(text),
  );
  for (const [section, options] of Object.entries<Record<string, OptionSpec>>(OPTIONS)) {
    for (const [name, spec] of Object.entries(options)) {
      // An option that a tile controls is left out, because the tile's title, note and effect were
      // checked above.
      if (FEATURE_TILES.some(({ control }) => control.key === name)) continue;
      wanted.push(optionWords(section, name).label);
      if (spec.kind === 'choice')
        wanted.push(...spec.values.map((value) => choiceWords(section, name, value)));
    }
  }
  for (const pref of prefKeys) {
    const spec = prefSpec(pref);
    // Preferences without a spec get no row and so need no label.
    if (spec) wanted.push(optionWords('prefs', pref).label);
    if (spec?.kind === 'choice')
      wanted.push(...spec.values.map((value) => choiceWords('prefs', pref, value)));
  }
  for (const { id, keys } of Object.values(modCatalogue)) {
    for (const [name, spec] of Object.entries(keys)) {
      // The on/off switch is drawn with the tile's title, so it needs no description of its own.
      if (name !== 'Enabled') wanted.push(`mods.${id}.${name}.description`);
      if (spec.kind === 'choice') wanted.push(...spec.values.map((value) => modChoiceKey(id, value)));
    }
  }
  wanted.push(...ACTIONS.map((action) => `keys.action.${action}`));
  wanted.push(...Object.keys(ACTION_GROUPS).map((group) => `keys.group.${group}`));
  // Comparing the missing keys with an empty list, rather than checking a count, makes a failure
  // name each missing text.
  expect(wanted.filter((key) => !hasText(key))).toEqual([]);
});
