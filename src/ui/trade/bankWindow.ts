/** The bank's counter: the player's accounts and property, and the bank's services. */

import { t } from '../words';
import { type Deal, showCounter } from './counter';

const PAGES = ['account', 'property'] as const;
export type BankPage = (typeof PAGES)[number];

export interface BankHost {
  readonly title: string;
  /** Labels and amounts. */
  figures(): readonly (readonly [name: string, sum: string])[];
  deals(page: BankPage): readonly Deal[];
}

export const showBank = ({ title, figures, deals }: BankHost): (() => void) =>
  showCounter({
    title,
    pages: PAGES.map((id) => ({ id, label: t(`bank.page.${id}`) })),
    first: 'account',
    nothing: () => t('bank.nothing'),
    figures,
    deals,
  });
