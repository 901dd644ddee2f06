/**
 * Sailors who accompany the player ashore. They fight like companions; if one dies, the ship's crew is one
 * smaller.
 */

import * as v from 'valibot';
import { seededRandom } from '../../core/random';
import { savedForm, section } from '../../core/saveSection';
import { list } from '../../core/schema';
import { handsAmong } from '../../life/sea/crew';
import { drawName } from '../../rules/character/names';
import { t } from '../../text/textManager';
import { askToPart, type Fellow } from '../company/companion';
import type { Company } from '../company/company';
import type { Uses } from '../uses';
import type { Boat } from './boat';
import type { Fleet } from './fleet';

/** Most sailors who can come along. */
const MAX_SAILORS = 2;

const SAVED = savedForm('shoreParty', {
  ship: v.optional(v.number(), 0),
  seeds: list(v.number(), MAX_SAILORS),
});

export class ShoreParty {
  /** Uid of their ship, and the seeds from which their names and looks are drawn. */
  #ship = 0;
  #seeds: readonly number[] = [];

  constructor(
    private readonly world: Uses<'clock'>,
    private readonly company: Pick<Company, 'keep' | 'lost'>,
    private readonly fleet: Pick<Fleet, 'byUid'>,
  ) {
    company.lost.on(({ id }) => {
      const fallen = this.#seeds.find((seed) => idOf(seed) === id);
      const ship = this.fleet.byUid(this.#ship);
      if (fallen === undefined) return;
      if (ship) ship.crew = Math.max(0, ship.crew - 1);
      this.#setSailors(this.#seeds.filter((seed) => seed !== fallen));
    });
  }

  /** How many sailors accompany the player now, and the most who can. */
  of(boat: Boat): { readonly along: number; readonly most: number } {
    const along = this.#ship === boat.uid ? this.#seeds.length : 0;
    return { along, most: Math.min(MAX_SAILORS, handsAmong(boat.crew)) };
  }

  /** One more sailor comes along. If the most already do, all return aboard. */
  call(boat: Boat): void {
    const { along, most } = this.of(boat);
    const others = this.#ship === boat.uid ? this.#seeds : [];
    this.#ship = boat.uid;
    this.#setSailors(along < most ? [...others, Math.floor(Math.random() * 1e9)] : []);
  }

  /** Call regularly. Sailors leave with the rest of their crew, and when their ship is sold or lost. */
  update(): void {
    if (this.#seeds.length > 0 && !this.fleet.byUid(this.#ship)?.crew) this.#setSailors([]);
  }

  #setSailors(seeds: readonly number[]): void {
    this.#seeds = seeds;
    this.company.keep(
      'crew',
      seeds.map((seed): Fellow => {
        const gender = seed % 2 === 0 ? 'male' : 'female';
        const name = drawName('breton', gender, seededRandom(seed));
        const look = gender === 'male' ? 'sailorMan' : 'sailorWoman';
        return {
          id: idOf(seed),
          seed,
          name,
          gender,
          look,
          coat: 0,
          race: 'breton',
          speak: () => void this.#speak(seed, name),
        };
      }),
    );
  }

  async #speak(seed: number, name: string): Promise<void> {
    if (await askToPart(name, t('sea.companion.back'), this.world.clock.ownMinutes))
      this.#setSailors(this.#seeds.filter((one) => one !== seed));
  }

  readonly section = section(SAVED, {
    write: () => ({ ship: this.#ship, seeds: this.#seeds }),
    load: ({ ship, seeds }) => {
      this.#ship = ship;
      this.#seeds = seeds;
    },
    loaded: () => this.#setSailors(this.#seeds),
  });
}

const idOf = (seed: number): string => `crew/${seed}`;
