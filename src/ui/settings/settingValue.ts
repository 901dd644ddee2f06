/** Formats a setting's value for display: a percentage, a factor, or a number with its unit. */

import { numberText, percentText } from '../../text/textManager';
import { t } from '../words';

export interface SettingValueFormat {
  /** Values below this are shown as off. */
  readonly offBelow?: number;
  /** `raw`, `pct` (a fraction), `mult`, or a unit that follows the number. */
  readonly format?: string;
}

export function formatSettingValue(value: number, { offBelow, format }: SettingValueFormat = {}): string {
  if (offBelow !== undefined && value < offBelow) return t('menu.toggle.off');
  if (format === 'raw') return numberText(value);
  if (format === 'pct') return percentText(value);
  if (format === '%') return percentText(value / 100);
  if (format === 'mult') return `x${numberText(value, 1)}`;
  const number = numberText(Math.round(value * 100) / 100);
  if (format === '°') return `${number}°`;
  return format === undefined ? number : `${number} ${format}`;
}
