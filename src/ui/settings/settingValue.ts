/** Formats a setting's value for display: a percentage, a factor, or a number with its unit. */

import { t } from '../words';

export interface SettingValueFormat {
  /** Values below this are shown as off. */
  readonly offBelow?: number;
  /** `raw`, `pct`, `mult`, or a unit that follows the number. */
  readonly format?: string;
}

export function formatSettingValue(value: number, { offBelow, format }: SettingValueFormat = {}): string {
  if (offBelow !== undefined && value < offBelow) return t('menu.toggle.off');
  if (format === 'raw') return String(Number(value.toFixed(4)));
  if (format === 'pct') return `${Math.round(value * 100)}%`;
  if (format === 'mult') return `x${value.toFixed(1)}`;
  const number = String(Number(value.toFixed(2)));
  return format === undefined ? number : `${number} ${format}`;
}
