/** What the player did to residents of a town, which their families and neighbours talk about. */

import * as v from 'valibot';
import { list, moment, text, type Value } from '../../core/schema';

/**
 * `beast`: somebody saw the player change shape. `slain`: the player killed somebody, `mauled`: in the shape of a beast.
 */
const KINDS = ['theft', 'blow', 'rescue', 'wed', 'done', 'failed', 'beast', 'slain', 'mauled'] as const;
const DEATHS: readonly string[] = ['slain', 'mauled'];
export type DeedKind = (typeof KINDS)[number];

/** Who talks about a deed: the person concerned, somebody of their household, or a neighbour. */
export type Relation = 'own' | 'kin' | 'near';

/** Days for which each of them speaks of it, and for which it is news in town. */
const REMEMBERED_DAYS: Readonly<Record<Relation, number>> = { own: 60, kin: 30, near: 10 };
const NEWS_DAYS = 7;
/** Days for which a killing is the first thing that people speak of. */
const SHAKEN_DAYS = 2;
/** The latest deeds that are kept. */
const MAX_DEEDS = 100;

const DEED = v.object({
  kind: v.picklist(KINDS),
  town: v.number(),
  /** Seed of the resident. */
  person: v.number(),
  name: text(60),
  day: moment('worldDays'),
});
export const DEEDS = list(DEED, MAX_DEEDS);
export type Deed = Value<typeof DEED>;

export interface ToldDeed {
  readonly deed: Deed;
  readonly relation: Relation;
}

export const isRecentKilling = ({ kind, day }: Deed, today: number): boolean =>
  DEATHS.includes(kind) && today - day <= SHAKEN_DAYS;

export class Deeds {
  #deeds: readonly Deed[] = [];

  /** A person remembers one deed of each kind: the latest. Of the dead, people only tell how they died. */
  note(deed: Deed): void {
    const isSame = ({ kind, town, person }: Deed) =>
      (kind === deed.kind || DEATHS.includes(deed.kind)) && town === deed.town && person === deed.person;
    this.#deeds = [...this.#deeds.filter((known) => !isSame(known)), deed].slice(-MAX_DEEDS);
  }

  /** The player is married no longer, and nobody speaks of the wedding. */
  forgetWedding(): void {
    this.#deeds = this.#deeds.filter(({ kind }) => kind !== 'wed');
  }

  /** The deed that somebody would speak of first: their own before their family's, then the latest. */
  toldBy(relationTo: (person: number) => Relation | null, mapId: number, day: number): ToldDeed | null {
    const ofTown = this.#deeds.filter((deed) => deed.town === mapId).reverse();
    for (const relation of ['own', 'kin', 'near'] as const) {
      const deed = ofTown.find(
        (one) => day - one.day <= REMEMBERED_DAYS[relation] && relationTo(one.person) === relation,
      );
      if (deed) return { deed, relation };
    }
    return null;
  }

  news(mapId: number, day: number): readonly Deed[] {
    return this.#deeds.filter((deed) => deed.town === mapId && day - deed.day <= NEWS_DAYS);
  }

  write(): Value<typeof DEEDS> {
    return [...this.#deeds];
  }

  load(deeds: readonly Deed[]): void {
    this.#deeds = deeds;
  }
}
