/*
 * Checks formatSettingValue against a table of cases: a value equal to `offBelow` is still shown
 * as a number, `raw` keeps more decimals, and other numbers lose trailing zeros.
 */
import { expect, it } from 'vitest';
import { formatSettingValue } from './settingValue';

it.each([
  [0.4, { offBelow: 0.5, format: 'm' }, 'Off'],
  [0.5, { offBelow: 0.5, format: 'm' }, '0.5 m'],
  [1 / 3, { format: 'raw' }, '0.3333'],
  [0.755, { format: 'pct' }, '76%'],
  [90, { format: '%' }, '90%'],
  [10, { format: '°' }, '10°'],
  [1.25, { format: 'mult' }, 'x1.3'],
  [2, { format: 'mult' }, 'x2.0'],
  [3.456, {}, '3.46'],
  [1.004, {}, '1'],
  [3, { format: 'm' }, '3 m'],
])('%d in format %j is shown as %s', (value, format, text) => {
  expect(formatSettingValue(value, format)).toBe(text);
});
