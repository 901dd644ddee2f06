import type { ItemRecord } from '../../rules/items/item';
import { repairDone } from '../../rules/shops/repairs';
import { t } from '../words';

/** When a piece at a smith is done. */
export const repairText = (item: ItemRecord, now: number): string =>
  repairDone(item, now) || !item.repair
    ? t('repair.ready')
    : t('repair.hours', { hours: Math.ceil((item.repair.until - now) / 60) });
