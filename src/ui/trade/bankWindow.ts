/** At the bank's counter: what one has there, and what can be done about it. */

import { t } from '../words';
import { type Deal, showCounter } from './counter';

const PAGES = ['account', 'property'] as const;
export type BankPage = (typeof PAGES)[number];

export interface BankHost {
  readonly title: string;
  /** Names and sums. */
  figures(): readonly (readonly [name: string, sum: string])[];
  deals(page: BankPage): readonly Deal[];
}

export const showBank = ({ title, figures, deals }: BankHost): (() => void) =>
  showCounter({
    title,
    pages: PAGES.map((id) => ({ id, label: t(`bank.page.${id}`) })),
    first: 'account',
    nothing: t('bank.nothing'),
    figures,
    deals,
  });
