/**
 * Revenants: foes that defeated somebody of the player's party and survived. They gain ranks and come back.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { RandomSource } from '../../core/random';
import type { Entity } from '../entity';
import type { LairPixel, Revenant } from '../lifeRecords';

/** Whether a foe may become a revenant depends on these. */
export interface FellingFoe {
  readonly entity: Entity | null;
  readonly dead: boolean;
  readonly yielded: boolean;
}

export interface RevenantClock {
  /** Game minutes. */
  readonly now: number;
  readonly rolls?: RandomSource;
  readonly wallClock?: () => number;
}

const OUT_CHANCE = 0.4;
const RETURN_AFTER = 2 * MINUTES_PER_DAY;
const GROWTH_INTERVAL = 5 * MINUTES_PER_DAY;
const GIVE_UP_AFTER = 60 * MINUTES_PER_DAY;
const HIGHEST_RANK = 5;
const MAX_REVENANTS = 12;
const NIGHT_STALKER = 'nightStalker';
const NIGHT_STALKER_CHANCE = 0.4;

/** Returns the character's own list: changes to it count. */
function revenantsOf(character: Entity): Revenant[] {
  character.revenants ??= [];
  return character.revenants;
}

/**
 * Records a foe that defeated an ally and is still alive. One that is known already (`known`) gains a rank.
 */
export function recordRevenant(
  character: Entity,
  foe: FellingFoe,
  ally: Pick<Entity, 'name'> | null,
  lair: LairPixel | null,
  { now, rolls = Math.random }: RevenantClock,
  known: Revenant | null = null,
): Revenant | null {
  const { entity, dead, yielded } = foe;
  if (!entity || !ally || dead || yielded || entity.health <= 0) return null;
  if (known) {
    known.rank = Math.min(HIGHEST_RANK, known.rank + 1);
    return known;
  }
  const revenant: Revenant = {
    mobileType: entity.careerIndex,
    gender: entity.gender,
    felled: ally.name,
    felledAt: now,
    rank: 1 + Math.floor(rolls() * 2),
    dueAt: now + RETURN_AFTER * (0.5 + rolls()),
    out: false,
    outAt: 0,
    learned: rolls() < NIGHT_STALKER_CHANCE ? [NIGHT_STALKER] : [],
    lair,
    lairKnown: false,
    notice: 'slew',
    defeated: false,
    broodedTo: now,
  };
  const list = revenantsOf(character);
  list.push(revenant);
  // Those that are over go first.
  if (list.length > MAX_REVENANTS)
    list.splice(
      Math.max(
        0,
        list.findIndex(({ defeated }) => defeated),
      ),
      1,
    );
  return revenant;
}

const first = (revenants: readonly Revenant[]): Revenant | undefined =>
  [...revenants].sort((a, b) => b.rank - a.rank || a.dueAt - b.dueAt)[0];

function comeOut(revenant: Revenant, wallClock = Date.now): Revenant {
  revenant.out = true;
  revenant.outAt = wallClock();
  return revenant;
}

/** The revenant that attacks the player outdoors now; null while another one is out. */
export function nextRevenantOut(
  character: Entity,
  { now, rolls = Math.random, wallClock, isDay }: RevenantClock & { readonly isDay: boolean },
): Revenant | null {
  const all = revenantsOf(character).filter(({ defeated }) => !defeated);
  if (all.some(({ out }) => out)) return null;
  const due = all.filter(({ dueAt, learned }) => dueAt <= now && !(isDay && learned.includes(NIGHT_STALKER)));
  const next = first(due);
  return next && rolls() < OUT_CHANCE ? comeOut(next, wallClock) : null;
}

/** The revenant at its lair. One whose lair the player knows is there even if it is not due. */
export function revenantAtLair(
  character: Entity,
  pixel: LairPixel | null,
  { now, wallClock }: RevenantClock,
): Revenant | null {
  if (!pixel || !Number.isInteger(pixel.px) || !Number.isInteger(pixel.py)) return null;
  const waiting = revenantsOf(character).filter(
    ({ out, defeated, lair, dueAt, lairKnown }) =>
      !out && !defeated && lair?.px === pixel.px && lair.py === pixel.py && (dueAt <= now || lairKnown),
  );
  const next = first(waiting);
  return next ? comeOut(next, wallClock) : null;
}

/** After a fight that ended with the foe or the player fleeing. */
export function revenantWithdraws(revenant: Revenant, now: number): void {
  revenant.out = false;
  revenant.dueAt = now + RETURN_AFTER;
}

/** Revenants that are not out gain a rank from time to time, and finally give up. */
function growWhileAway(revenant: Revenant, now: number): void {
  if (revenant.defeated || revenant.out || now - revenant.broodedTo < GROWTH_INTERVAL) return;
  revenant.broodedTo = now;
  if (now - revenant.felledAt > GIVE_UP_AFTER) {
    revenant.defeated = true;
    revenant.notice = 'deserted';
  } else if (revenant.rank < HIGHEST_RANK) {
    revenant.rank += 1;
    revenant.notice = 'festered';
  }
}

/** The next piece of news about a revenant; each is returned once. */
export function revenantNotice(
  character: Entity | null,
  now: number,
): { readonly revenant: Revenant; readonly notice: NonNullable<Revenant['notice']> } | null {
  if (!character || character.health <= 0) return null;
  const list = revenantsOf(character);
  for (const revenant of list) growWhileAway(revenant, now);
  const revenant = list.find(
    ({ notice, defeated }) => notice !== null && (!defeated || notice === 'deserted'),
  );
  const notice = revenant?.notice;
  if (!revenant || !notice) return null;
  revenant.notice = null;
  return { revenant, notice };
}
