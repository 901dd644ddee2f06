/** Paid work pays only once, even after saving, leaving and coming back. */

import { expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import type { Entity } from '../entity';
import { testCharacter } from '../testCharacter';
import { pieceOf } from './making';
import { put } from './stores';
import { newWork, readWork, type WorkRecord, writeWork } from './workRecord';
import {
  type Commission,
  type Contract,
  deliver,
  fill,
  type PostedWork,
  payDefender,
  type Writ,
  workPosted,
} from './writs';

/**
 * Checks that paid work adds its silver once, however often the same job is done. The jobs come
 * from what is posted on one day, and each runs three times on a work record that is written and
 * read back between runs. After every run the silver must still equal a single payment.
 */
const DAY = 70;
/**
 * Tries regions from 0 upwards, and does not end if none has a match. The cast is unchecked, so
 * the predicate must select the kind that Row names.
 */
const posted = <Row extends PostedWork>(isIt: (row: PostedWork) => boolean): Row => {
  for (let region = 0; ; region++) {
    const row = workPosted(region, [CLIMATE.Woodlands], DAY).find(isIt);
    if (row) return row as Row;
  }
};
const writ = posted<Writ>((row) => row.kind === 'writ' && row.goal === 'stores');
const seatWrit = posted<Writ>((row) => row.kind === 'writ' && row.goal !== 'stores');
const asked = posted<Commission>((row) => row.kind === 'comm');
const contract = posted<Contract>((row) => row.kind === 'contract');

type Job = (work: WorkRecord, ada: Entity) => void;
const handIn =
  (wanted: Writ): Job =>
  (work, ada) => {
    // Adds the full amount on every run, so a later run does not go unpaid merely for lack of
    // goods.
    put(work.goods.stores, wanted.index, { own: wanted.units });
    deliver(work, ada.items, wanted);
  };

it.each<[string, Job, silver: number]>([
  ['a guild’s writ', handIn(writ), writ.units * writ.pay],
  ['a seat’s writ', handIn(seatWrit), seatWrit.units * seatWrit.pay],
  [
    'a commission',
    (work, ada) => {
      const piece = pieceOf(asked.recipe, asked.quality, ada.name, undefined)!;
      ada.items.push(piece);
      fill(work, asked, ada.items, piece);
    },
    asked.pay - Math.floor(asked.pay * 0.05),
  ],
  [
    'a contract',
    (work) => {
      // The 5 percent is rounded down for each raid: at 130 silver, three raids give 3 * 124 =
      // 372, not 390 - 19 = 371.
      for (let raid = 0; raid < contract.deeds; raid++) payDefender(work, contract);
    },
    contract.deeds * (contract.pay - Math.floor(contract.pay * 0.05)),
  ],
])('%s pays once', (_, job, silver) => {
  const ada = testCharacter();
  let work = newWork();
  for (let time = 0; time < 3; time++) {
    job(work, ada);
    expect(work.goods.silver).toBe(silver);
    work = readWork(writeWork(work));
  }
});
