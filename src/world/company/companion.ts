/** A companion of the player: appearance, fighting style and health. */

import { FOE } from '../../core/codes/foes';
import { PERSON_LOOKS, type PersonLook } from '../../core/codes/people';
import { foeArchive } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import { seededRandom } from '../../core/random';
import type { MutableVec3 } from '../../core/units';
import type { Person } from '../../life/towns/resident';
import { heal, restoreMagicka } from '../../rules/character/vitals';
import type { Entity } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import type { Foe } from '../../scenes/foes/foe';
import type { Thing } from '../../scenes/things';
import { t } from '../../text/textManager';
import type { PartyMember } from '../../ui/hud/partyPanel';
import { messageBox } from '../../ui/notify';

export interface Fellow extends Person {
  /** Stable id, also used in saves. */
  readonly id: string;
  readonly seed: number;
  /** Id of the foe that they were: they look and fight like it. Without it, their look decides how they fight. */
  readonly fights?: number;
  /** Where they were asked to join. Others appear behind the player. */
  readonly beginsAt?: () => MutableVec3;
  /** Needed by the main quest: recovers without help when knocked down. */
  readonly isEssential?: boolean;
  /** Only their face is shown: a ghost, or somebody who speaks from afar. */
  readonly isVision?: boolean;
  /** Whether their figure stays in the scene after they leave the party. Otherwise it is removed at once. */
  readonly staysBehind?: () => boolean;
  /** Called when the player talks to them. */
  speak(): void;
}

/** Looks of people who can fight. All others keep out of fights, and foes ignore them. */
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
/** Small talk, which changes every seven minutes. */
export const smallTalk = (minutes: number): string => t(`company.word.${Math.floor(minutes / 7) % WORDS}`);

/** Shows small talk with the choice to part from the companion. Resolves to true if the player does. */
export async function askToPart(name: string, farewell: string, minutes: number): Promise<boolean> {
  const buttons = [farewell, t('company.goOn')];
  return (await messageBox(smallTalk(minutes), { title: name, buttons, destroys: true })) === 0;
}

/** Health fraction after being helped up, and the fraction regained per hour without fights. */
const REVIVED_HEALTH = 0.25;
const HEALING_PER_HOUR = 0.12;

export class Companion implements PartyMember {
  readonly kind = 'resident';
  readonly face = 0;
  readonly residentFace: number;
  entity: Entity;
  readonly isArmed: boolean;
  /** Game minute at which they were knocked down. Null if they are up. */
  down: number | null = null;
  foe: Foe | null = null;
  thing: Thing | null = null;
  isLoading = false;
  /** Where they appear the first time. Null: behind the player. */
  beginsAt: (() => MutableVec3) | null;
  /** Seconds since they were last near the player. */
  behind = 0;

  constructor(
    readonly who: Fellow,
    public level: number,
  ) {
    this.beginsAt = who.beginsAt ?? null;
    this.residentFace = PERSON_LOOKS.indexOf(who.look);
    this.isArmed = this.#fightsAs !== undefined;
    this.entity = this.#createEntity();
  }

  get #fightsAs(): number | undefined {
    return this.who.fights ?? fightsAs(this.who.look);
  }

  #createEntity(): Entity {
    const { name, gender, seed } = this.who;
    const entity = createFoe(this.#fightsAs ?? FOE.Thief, this.isArmed ? this.level : 1, seededRandom(seed));
    return Object.assign(entity, { name, gender });
  }

  /** Raises them to the player's level. Call while they have no figure, as it would keep the old entity. */
  growTo(level: number): void {
    if (level <= this.level) return;
    const { health } = this;
    this.level = level;
    this.entity = this.#createEntity();
    this.health = health;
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

  get figure(): number | undefined {
    const { fights } = this.who;
    return fights === undefined ? undefined : foeArchive(fights);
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
    this.health = REVIVED_HEALTH;
  }

  heal(minutes: number): void {
    const { entity } = this;
    // Not by `health`, which rounds up: called several times a second, it would heal a point each time.
    if (this.down === null) heal(entity, (minutes / 60) * HEALING_PER_HOUR * entity.maxHealth);
    // All spell points return within an hour.
    restoreMagicka(entity, (minutes / 60) * entity.maxMagicka);
  }
}
