import { expect, it } from 'vitest';
import { ACTION_GROUPS, ACTIONS } from '../../systems/input/actions';
import { FEATURE_TILES } from '../../systems/settings/featureTiles';
import { OPTIONS, type OptionSpec } from '../../systems/settings/options';
import { hasText } from '../../text/textManager';

const lower = (name: string) => name.charAt(0).toLowerCase() + name.slice(1);

/** These keys are put together from names in the code, so nothing else notices a missing text. */
it('every option, feature and action has its words', () => {
  const wanted: string[] = FEATURE_TILES.filter(({ control }) => control.store !== 'mods').flatMap(
    ({ id }) => [`features.${id}.title`, `features.${id}.note`],
  );
  for (const [section, options] of Object.entries<Record<string, OptionSpec>>(OPTIONS)) {
    for (const [name, spec] of Object.entries(options)) {
      if (FEATURE_TILES.some(({ control }) => control.key === name)) continue;
      const key = `options.${lower(section)}.${lower(name)}`;
      wanted.push(
        `${key}.name`,
        ...(spec.kind === 'choice' ? spec.values.map((value) => `${key}.${value}`) : []),
      );
    }
  }
  wanted.push(...ACTIONS.map((action) => `keys.action.${action}`));
  wanted.push(...Object.keys(ACTION_GROUPS).map((group) => `keys.group.${group}`));
  expect(wanted.filter((key) => !hasText(key))).toEqual([]);
});
