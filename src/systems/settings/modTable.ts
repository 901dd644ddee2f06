/** The rows of `data/tables/modSettings.csv`. */

import settingTable from '../../../data/tables/modSettings.csv?raw';
import type { Json } from '../../core/saveSection';
import { optional, readTable, text } from '../../core/table';
import { type KeySpec, type OptionSpec, SPEC_COLUMNS, specFrom } from './options';

/**
 * Parses the table into typed rows once, when the module loads; modSettings.ts picks each mod's
 * rows from them for its catalogue.
 */
export interface ModSettingRow {
  readonly mod: string;
  readonly setting: string;
  readonly part: string | null;
  readonly needs: string | null;
  /** The value for all players of the shared world; null if each has their own. */
  readonly online: Json;
  readonly spec: OptionSpec | KeySpec;
}

/**
 * `online` goes through specFrom with the row's own kind, so it has the same type as `initial`: in
 * a switch row, 'true' becomes true. Null is tested first, which keeps a shared false or 0
 * distinct from no rule.
 */
export const MOD_SETTING_ROWS: readonly ModSettingRow[] = readTable('modSettings', settingTable, {
  mod: text,
  setting: text,
  part: optional(text),
  needs: optional(text),
  kind: SPEC_COLUMNS.kind,
  initial: SPEC_COLUMNS.initial,
  online: optional(text),
  range: SPEC_COLUMNS.range,
}).map(({ mod, setting, part, needs, online, ...cells }) => ({
  mod,
  setting,
  part,
  needs,
  online: online === null ? null : specFrom({ ...cells, initial: online }).initial,
  spec: specFrom(cells),
}));
