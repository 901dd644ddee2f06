/** Sums of money in the shared world. */

import type { Currency } from '../../rules/online/market';
import { t } from '../words';

export const moneyText = (amount: number, currency: Currency): string =>
  currency === 'gold' ? t('trade.price', { gold: amount }) : t('prof.silver', { n: amount, coin: 'silver' });
