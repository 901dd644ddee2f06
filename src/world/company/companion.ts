/** Somebody who goes with the player: who they are, how they fight, and how they are. */

import { FOE } from '../../core/codes/foes';
import { PERSON_LOOKS, type PersonLook } from '../../core/codes/people';
import { clamp } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { MutableVec3 } from '../../core/units';
import type { Person } from '../../life/towns/resident';
import type { Entity } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import type { Foe } from '../../scenes/foes/foe';
import type { Thing } from '../../scenes/things';
import { t } from '../../text/textManager';
import type { PartyMember } from '../../ui/hud/partyPanel';
import { messageBox } from '../../ui/notify';

export interface Fellow extends Person {
  /** The same for as long as they go along, and in saves. */
  readonly id: string;
  readonly seed: number;
  /** How they fight, by the number of a foe; left out for what their looks tell. */
  readonly fights?: number;
  /** Where they stood when they were asked; others come up from behind. */
  readonly beginsAt?: () => MutableVec3;
  /** The great story needs them: they get up again by themselves. */
  readonly endures?: boolean;
  /** The player speaks to them. */
  speak(): void;
}

/** Whoever is dressed for it knows how to fight; everybody else keeps out of it, and is left alone. */
const FIGHTERS: readonly (readonly [looks: RegExp, foe: number])[] = [
  [/^(knight|guard)/, FOE.Knight],
  [/^fighter/, FOE.Warrior],
  [/^(mage|witch)/, FOE.Mage],
  [/^priest/, FOE.Healer],
  [/^thief/, FOE.Thief],
  [/^assassin/, FOE.Assassin],
  [/^bard/, FOE.Bard],
  [/^sailor/, FOE.Barbarian],
];
export const fightsAs = (look: PersonLook): number | undefined =>
  FIGHTERS.find(([looks]) => looks.test(look))?.[1];

const WORDS = 6;
/** What anybody says who has walked behind the player for a while. */
export const wordOnTheWay = (minutes: number): string => t(`company.word.${Math.floor(minutes / 7) % WORDS}`);

/** A word on the way, after which the player can part from them; true when they do. */
export async function partsFrom(name: string, farewell: string, minutes: number): Promise<boolean> {
  const buttons = [farewell, t('company.goOn')];
  return (await messageBox(wordOnTheWay(minutes), { title: name, buttons, destroys: true })) === 0;
}

/** Share of their health with which the wounded get up, and what a quiet hour gives back. */
const UP_WITH = 0.25;
const HEALS_AN_HOUR = 0.12;

export class Companion implements PartyMember {
  readonly kind = 'resident';
  readonly face = 0;
  readonly residentFace: number;
  readonly entity: Entity;
  readonly isArmed: boolean;
  /** The game minute at which they fell; null for whoever is on their feet. */
  down: number | null = null;
  foe: Foe | null = null;
  thing: Thing | null = null;
  coming = false;
  /** They come from there once, and from behind the player ever after. */
  beginsAt: (() => MutableVec3) | null;
  /** Seconds since they were last near. */
  behind = 0;

  constructor(
    readonly who: Fellow,
    readonly level: number,
  ) {
    this.beginsAt = who.beginsAt ?? null;
    this.residentFace = PERSON_LOOKS.indexOf(who.look);
    const foe = who.fights ?? fightsAs(who.look);
    this.isArmed = foe !== undefined;
    this.entity = createFoe(foe ?? FOE.Thief, this.isArmed ? level : 1, seededRandom(who.seed));
    this.entity.name = who.name;
    this.entity.gender = who.gender;
  }

  get id(): string {
    return this.who.id;
  }

  get name(): string {
    return this.who.name;
  }

  get race() {
    return this.who.race;
  }

  get gender() {
    return this.who.gender;
  }

  get coat(): number {
    return this.who.coat;
  }

  get health(): number {
    return clamp(this.entity.health / this.entity.maxHealth, 0, 1);
  }

  set health(share: number) {
    this.entity.health = Math.ceil(clamp(share, 0, 1) * this.entity.maxHealth);
  }

  get note(): string {
    return this.down === null ? '' : t('company.down');
  }

  getUp(): void {
    this.down = null;
    this.health = UP_WITH;
  }

  heal(minutes: number): void {
    if (this.down === null && this.health < 1) this.health += (minutes / 60) * HEALS_AN_HOUR;
  }
}
