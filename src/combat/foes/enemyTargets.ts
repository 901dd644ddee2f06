/** Whom a foe fights: the player, whoever has struck it, and with infighting on everybody of another kind. */

import { FOE, isHumanFoe } from '../../core/codes/foes';
import type { MutableVec3, Vec3 } from '../../core/units';
import { type Battlefield, type Fighter, isDown } from '../battlefield';

/** Who stands by each other. A foe that no list names fights alone, beside its own kind. */
export const MOBILE_TEAMS: Readonly<Record<string, readonly number[]>> = Object.freeze({
  vermin: [FOE.GiantRat, FOE.GiantBat],
  crawlers: [FOE.Spider, FOE.GiantScorpion],
  forest: [FOE.Spriggan, FOE.Nymph, FOE.Centaur],
  orcs: [FOE.Orc, FOE.OrcSergeant, FOE.OrcShaman, FOE.OrcWarlord],
  werebeasts: [FOE.Werewolf, FOE.Wereboar],
  undead: [
    FOE.SkeletalWarrior,
    FOE.Zombie,
    FOE.Ghost,
    FOE.Mummy,
    FOE.Wraith,
    FOE.Vampire,
    FOE.AncientVampire,
    FOE.Lich,
    FOE.AncientLich,
  ],
  daedra: [FOE.FrostDaedra, FOE.FireDaedra, FOE.Daedroth, FOE.DaedraSeducer, FOE.DaedraLord, FOE.Imp],
  magical: [FOE.FireAtronach, FOE.IronAtronach, FOE.FleshAtronach, FOE.IceAtronach, FOE.Gargoyle],
  dragonlings: [FOE.Dragonling, FOE.DragonlingSouless],
  water: [FOE.Slaughterfish, FOE.Dreugh, FOE.Lamia, FOE.SeaSerpent],
});

const teams = new Map(Object.entries(MOBILE_TEAMS).flatMap(([team, foes]) => foes.map((foe) => [foe, team])));

export function mobileTeamOf(foe: number): string {
  return teams.get(foe) ?? (isHumanFoe(foe) ? 'people' : `foe${foe}`);
}

export const isPlayerTarget = (fighter: Fighter | null): boolean => fighter?.entity.isPlayer === true;

const teamOf = ({ entity, team }: Fighter): number | string => team ?? mobileTeamOf(entity.careerIndex);

/** Of one side: nobody turns on whoever strikes them by mistake. */
export const areAllies = (a: Fighter, b: Fighter): boolean =>
  a.entity.isPlayer === b.entity.isPlayer && teamOf(a) === teamOf(b);

export const fightsOurSide = ({ entity, ourSide }: Fighter): boolean => entity.isPlayer || ourSide === true;

/** Whether one may hurt the other: foes only when they fight among themselves, the player whomever he strikes. */
export const mayHarm = (a: Fighter, b: Fighter, { infighting }: Pick<Battlefield, 'infighting'>): boolean =>
  !(b.companion === 'unarmed' || (a.entity.isPlayer && b.companion)) &&
  (a.entity.isPlayer ||
    fightsOurSide(a) !== fightsOurSide(b) ||
    ((infighting || a.feuds === true || b.feuds === true) && !fightsOurSide(a) && !areAllies(a, b)));

const away = (a: Fighter, b: Fighter): number =>
  Math.hypot(a.feet[0] - b.feet[0], (a.feet[1] - b.feet[1]) * 2, a.feet[2] - b.feet[2]);

/** The player is worth a longer way, and whoever is fought already is not left for a little less of it. */
const PLAYER_PRIORITY = 3;
const LOYALTY = 4;

/** The smaller, the sooner it is fought. */
export function targetPriority(foe: Fighter, candidate: Fighter, current: Fighter | null): number {
  return (
    away(foe, candidate) -
    (candidate.entity.isPlayer ? PLAYER_PRIORITY : 0) -
    (candidate === current ? LOYALTY : 0)
  );
}

/** The fighter that a foe would turn on next, as far as it notices it. */
export function chooseTarget(
  foe: Fighter,
  current: Fighter | null,
  grudge: Fighter | null,
  field: Battlefield,
  notices: (candidate: Fighter) => boolean,
): Fighter | null {
  if (grudge && !isDown(grudge) && notices(grudge)) return grudge;
  const { player } = field;
  let best: Fighter | null = !fightsOurSide(foe) && !isDown(player) && notices(player) ? player : null;
  let least = best ? targetPriority(foe, best, current) : Infinity;
  for (const other of field.fighters) {
    if (other === foe || isDown(other) || !mayHarm(foe, other, field)) continue;
    const priority = targetPriority(foe, other, current);
    if (priority >= least || !notices(other)) continue;
    least = priority;
    best = other;
  }
  return best;
}

/** Foes that strike at a target now, so that others wait for their turn. */
export function attackersOf(target: Fighter, { fighters }: Pick<Battlefield, 'fighters'>): number {
  let count = 0;
  for (const { turnOn } of fighters) if (turnOn === target) count++;
  return count;
}

// --- Aiming

export const ARROW_ORIGIN_FORWARD = 0.45;
export const ARROW_ORIGIN_HEIGHT_DIVISOR = 1.35;

/** Where an arrow leaves a foe's hands. */
export function enemyArrowOrigin({ feet, height, radius }: Fighter, yaw: number): MutableVec3 {
  const ahead = radius + ARROW_ORIGIN_FORWARD;
  return [
    feet[0] + Math.sin(yaw) * ahead,
    feet[1] + height / ARROW_ORIGIN_HEIGHT_DIVISOR,
    feet[2] + Math.cos(yaw) * ahead,
  ];
}

/** One aims at the chest: whoever ducks in time lets it pass overhead. */
const CHEST = 0.74;
const targetAimPoint = ({ feet, height }: Fighter): MutableVec3 => [
  feet[0],
  feet[1] + height * CHEST,
  feet[2],
];

/**
 * Direction of a shot at somebody who may be moving: good archers lead their target, but never by all of it. What
 * `falls` on its way, in metres a second each second, is aimed higher.
 */
export function missileAimDirection(
  from: Vec3,
  target: Fighter,
  speed: number,
  lead: number,
  falls = 0,
): MutableVec3 {
  const at = targetAimPoint(target);
  const flight = Math.hypot(at[0] - from[0], at[1] - from[1], at[2] - from[2]) / speed;
  at[0] += target.velX * flight * lead;
  at[1] += (falls * flight * flight) / 2;
  at[2] += target.velZ * flight * lead;
  const x = at[0] - from[0];
  const y = at[1] - from[1];
  const z = at[2] - from[2];
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}
