/** Target selection: the player, attackers, and with infighting also foes of other kinds. */

import { FOE, isHumanFoe } from '../../core/codes/foes';
import type { MutableVec3, Vec3 } from '../../core/units';
import { type Battlefield, type Fighter, isDown } from '../battlefield';

/** Allied kinds of foes. A kind that is not listed is only allied with itself. */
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

/** Allies do not fight back if they hit each other by accident. */
export const areAllies = (a: Fighter, b: Fighter): boolean =>
  a.entity.isPlayer === b.entity.isPlayer && teamOf(a) === teamOf(b);

export const fightsOurSide = ({ entity, ourSide }: Fighter): boolean => entity.isPlayer || ourSide === true;

/**
 * Whether `a` can hurt `b`. The player can hurt everybody except companions; foes hurt each other only with
 * infighting or a feud, and only in the game that controls the attacker.
 */
export const mayHarm = (a: Fighter, b: Fighter, { infighting }: Pick<Battlefield, 'infighting'>): boolean =>
  !(b.companion === 'unarmed' || (a.entity.isPlayer && b.companion)) &&
  !(a.isPuppet && !fightsOurSide(b)) &&
  (a.entity.isPlayer ||
    fightsOurSide(a) !== fightsOurSide(b) ||
    (((infighting && !a.isAwaited && !b.isAwaited) || a.feuds === true || b.feuds === true) &&
      !fightsOurSide(a) &&
      !areAllies(a, b)));

/**
 * Whether a telegraphed blow of `a` hits `b`, who stands in its mark. Only the player's friends spare each other.
 * Foes of another player's game hit each other there.
 */
export const isHitInMark = (a: Fighter, b: Fighter, field: Pick<Battlefield, 'infighting'>): boolean =>
  mayHarm(a, b, field) || (!a.isPuppet && !fightsOurSide(a) && !fightsOurSide(b));

const away = (a: Fighter, b: Fighter): number =>
  Math.hypot(a.feet[0] - b.feet[0], (a.feet[1] - b.feet[1]) * 2, a.feet[2] - b.feet[2]);

/** Metres taken off the distance of the player, and of the current target. */
const PLAYER_PRIORITY = 3;
const LOYALTY = 4;

/** Lower values are attacked first. */
export function targetPriority(foe: Fighter, candidate: Fighter, current: Fighter | null): number {
  return (
    away(foe, candidate) -
    (candidate.entity.isPlayer ? PLAYER_PRIORITY : 0) -
    (candidate === current ? LOYALTY : 0)
  );
}

/** The best target that the foe can notice. */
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
  for (const others of foe.meetsOthers ? [field.fighters, field.otherPlayers] : [field.fighters])
    for (const other of others) {
      if (other === foe || isDown(other) || !mayHarm(foe, other, field)) continue;
      if (other.isSpared && fightsOurSide(foe)) continue;
      const priority = targetPriority(foe, other, current);
      if (priority >= least || !notices(other)) continue;
      least = priority;
      best = other;
    }
  return best;
}

/** Number of foes that are attacking a target. */
export function attackersOf(target: Fighter, { fighters }: Pick<Battlefield, 'fighters'>): number {
  let count = 0;
  for (const { turnOn } of fighters) if (turnOn === target) count++;
  return count;
}

// --- Aiming

export const ARROW_ORIGIN_FORWARD = 0.45;
export const ARROW_ORIGIN_HEIGHT_DIVISOR = 1.35;

/** Start position of a foe's arrow. */
export function enemyArrowOrigin({ feet, height, radius }: Fighter, yaw: number): MutableVec3 {
  const ahead = radius + ARROW_ORIGIN_FORWARD;
  return [
    feet[0] + Math.sin(yaw) * ahead,
    feet[1] + height / ARROW_ORIGIN_HEIGHT_DIVISOR,
    feet[2] + Math.cos(yaw) * ahead,
  ];
}

/** Height of the aim point as a fraction of the target's height: a crouching target can be missed. */
const CHEST = 0.74;
const targetAimPoint = ({ feet, height }: Fighter): MutableVec3 => [
  feet[0],
  feet[1] + height * CHEST,
  feet[2],
];

/**
 * Direction of a shot at a moving target. `lead` is the fraction of its movement that is taken into account,
 * and `falls` the projectile's acceleration downwards in m/s².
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
