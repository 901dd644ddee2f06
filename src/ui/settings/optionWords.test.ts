import { expect, it } from 'vitest';
import { ACTION_GROUPS, ACTIONS } from '../../systems/input/actions';
import { FEATURE_TILES } from '../../systems/settings/featureTiles';
import { LATER_OPTIONS } from '../../systems/settings/laterOptions';
import { modCatalogue } from '../../systems/settings/modSettings';
import { OPTIONS, type OptionSpec } from '../../systems/settings/options';
import { hasText } from '../../text/textManager';
import { choiceWords, modChoiceKey, optionTexts, optionWords } from './optionWords';

it('no option waits for later that has a tile by now', () => {
  const tiles = FEATURE_TILES.map(({ id }) => `features.${id}`);
  expect(LATER_OPTIONS.filter(({ texts }) => tiles.includes(texts)).map(({ key }) => key)).toEqual([]);
});

/** These keys are put together from names in the code, so nothing else notices a missing text. */
it('every option, feature and action has its words', () => {
  const wanted: string[] = FEATURE_TILES.filter(({ control }) => control.store !== 'mods').flatMap(
    ({ id }) => [`features.${id}.title`, `features.${id}.note`],
  );
  const wantOption = (texts: string, spec: OptionSpec) => {
    wanted.push(optionWords(texts).label);
    if (spec.kind === 'choice') wanted.push(...spec.values.map((value) => choiceWords(texts, value).key));
  };
  for (const [section, options] of Object.entries<Record<string, OptionSpec>>(OPTIONS)) {
    for (const [name, spec] of Object.entries(options)) {
      if (FEATURE_TILES.some(({ control }) => control.key === name)) continue;
      wantOption(optionTexts(section, name), spec);
    }
  }
  for (const { group, texts, spec } of LATER_OPTIONS) {
    wanted.push(`options.later.${group}`);
    wantOption(texts, spec);
  }
  for (const { id, keys } of Object.values(modCatalogue)) {
    for (const spec of Object.values(keys)) {
      if (spec.kind === 'choice') wanted.push(...spec.values.map((value) => modChoiceKey(id, value)));
    }
  }
  wanted.push(...ACTIONS.map((action) => `keys.action.${action}`));
  wanted.push(...Object.keys(ACTION_GROUPS).map((group) => `keys.group.${group}`));
  expect(wanted.filter((key) => !hasText(key))).toEqual([]);
});
