import type { ItemRecord } from '../../rules/items/item';
import { repairDone } from '../../rules/shops/repairs';
import { t } from '../words';

/** When a piece at a smith is done. */
export const repairText = (item: ItemRecord, now: number): string =>
  item.repair && !repairDone(item, now)
    ? t('repair.hours', { hours: Math.ceil((item.repair.until - now) / 60) })
    : t('repair.ready');
