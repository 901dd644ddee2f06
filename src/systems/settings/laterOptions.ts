/** Options that nothing reads yet: kept, so that a choice made today holds when something does. */

import table from '../../../data/tables/laterOptions.csv?raw';
import { readTable, text } from '../../core/table';
import { type OptionSpec, SPEC_COLUMNS, specFrom } from './options';

export interface LaterOption {
  /** The heading it stands under: the text `options.later.<group>`. */
  readonly group: string;
  readonly section: string;
  readonly key: string;
  readonly spec: OptionSpec;
  /** What the keys of its texts begin with. */
  readonly texts: string;
}

export const LATER_OPTIONS: readonly LaterOption[] = readTable('laterOptions', table, {
  group: text,
  section: text,
  key: text,
  ...SPEC_COLUMNS,
  texts: text,
}).map(({ group, section, key, texts, ...row }) => {
  const spec = specFrom(row);
  if (spec.kind === 'key') throw new Error(`[settings] ${section}.${key}: keys belong to the controls`);
  return { group, section, key, texts, spec };
});
