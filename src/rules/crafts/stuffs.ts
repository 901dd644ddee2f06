/** Woods and metals: many recipes exist once for each. */

import stuffsSource from '../../../data/tables/workStuffs.csv?raw';
import { readTable, text, whole } from '../../core/table';

export const STUFFS = readTable('workStuffs', stuffsSource, { set: text, stuff: text, rank: whole });

export const WOODS: readonly string[] = STUFFS.filter(({ set }) => set === 'wood').map(({ stuff }) => stuff);
