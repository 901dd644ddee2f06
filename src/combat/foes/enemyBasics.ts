/** Physical traits of each foe, by foe id. */

import { FOE } from '../../core/codes/foes';
import { FOES, type FoeRow } from '../../rules/foes/foeTable';

export interface EnemyBasics {
  readonly canOpenDoors: boolean;
  readonly canFly: boolean;
  readonly canSwim: boolean;
  readonly radius: number;
  /** Never flees: undead, summoned and magical creatures. */
  readonly fearless: boolean;
  /** Surrenders when beaten: humans and similar foes. */
  readonly yields: boolean;
  /** False for skeletons, stone and elemental creatures. */
  readonly bleeds: boolean;
  /** Seconds from the start of a blow to the hit. */
  readonly windup: number;
  /** Reach in metres from its centre. */
  readonly reach: number;
}

/** Kilograms from which a foe has the longest windup. */
const HEAVY_KG = 200;

/** Height in metres of a foe with the reach of a human; taller ones reach farther. */
const HUMAN_HEIGHT = 1.9;

const BLOODLESS: readonly number[] = [
  FOE.SkeletalWarrior,
  FOE.Ghost,
  FOE.Wraith,
  FOE.Mummy,
  FOE.Lich,
  FOE.AncientLich,
  FOE.Gargoyle,
  FOE.FireAtronach,
  FOE.IronAtronach,
  FOE.IceAtronach,
];

function basicsOf({ id, moves, hands, height, weight, kind }: FoeRow): EnemyBasics {
  const radius = Math.min(0.7, Math.max(0.28, height * 0.2));
  return {
    canOpenDoors: hands !== 'none',
    canFly: moves === 'flies',
    canSwim: moves === 'swims',
    radius,
    fearless: kind === 'undead' || kind === 'daedra' || (id >= FOE.FireAtronach && id <= FOE.IceAtronach),
    yields: kind === 'humanoid' && hands === 'weapon',
    bleeds: !BLOODLESS.includes(id),
    windup: weight >= HEAVY_KG ? 0.75 : weight >= 60 ? 0.55 : 0.45,
    reach: radius + (hands === 'weapon' ? 1.5 : 1.3) * Math.max(1, height / HUMAN_HEIGHT),
  };
}

export const enemyBasics: Readonly<Record<number, EnemyBasics>> = Object.freeze(
  Object.fromEntries(FOES.map((foe) => [foe.id, Object.freeze(basicsOf(foe))])),
);
