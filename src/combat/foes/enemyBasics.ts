/** What each kind of foe can do with its body, by its number. */

import { FOE } from '../../core/codes/foes';
import { FOES, type FoeRow } from '../../rules/foes/foeTable';

export interface EnemyBasics {
  readonly canOpenDoors: boolean;
  readonly canFly: boolean;
  readonly canSwim: boolean;
  readonly radius: number;
  /** The dead and the summoned know no fear, and neither do machines of magic. */
  readonly fearless: boolean;
  /** Asks for its life when it is beaten: people, and whoever else fights as they do. */
  readonly yields: boolean;
  /** Bones, stone and fire do not. */
  readonly bleeds: boolean;
  /** Seconds from the lifted claw or blade to the blow. */
  readonly windup: number;
  /** Metres from its middle that its arm, weapon or jaw reaches. */
  readonly reach: number;
}

/** Whoever weighs more than this is slow to strike, and sees it land all around. */
const HEAVY = 200;

/** Metres of somebody whose arm is as long as a person's; taller ones have longer arms. */
const PERSON = 1.9;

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
    windup: weight >= HEAVY ? 0.75 : weight >= 60 ? 0.55 : 0.45,
    reach: radius + (hands === 'weapon' ? 1.5 : 1.3) * Math.max(1, height / PERSON),
  };
}

export const enemyBasics: Readonly<Record<number, EnemyBasics>> = Object.freeze(
  Object.fromEntries(FOES.map((foe) => [foe.id, Object.freeze(basicsOf(foe))])),
);
