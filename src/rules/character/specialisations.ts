/** Seven specialisations for characters who have mastered two schools of magic. The choice is permanent. */

import specialisationsSource from '../../../data/tables/specialisations.csv?raw';
import { oneOf, readTable, text } from '../../core/table';
import { labelled } from '../../text/compose';
import { listText, t, translate } from '../../text/textManager';
import { type Entity, SKILLS, type Skill } from '../entity';
import { foeKind } from '../foes/foeTable';
import { SLOT } from '../items/equipSlots';
import { weaponKind } from '../items/weapons';
import { isAffected } from './attributes';
import { isMastered, skillName } from './skills';
import { heal, restoreMagicka } from './vitals';

export const SPECIALISATION_IDS = [
  'battlemage',
  'shadowcaster',
  'bloodmage',
  'elementalist',
  'lightbringer',
  'necromancer',
  'soulbinder',
] as const;
export type SpecialisationId = (typeof SPECIALISATION_IDS)[number];

export interface Specialisation {
  readonly name: string;
  readonly schools: readonly [Skill, Skill];
}

export const SPECIALISATIONS: Readonly<Record<SpecialisationId, Specialisation>> = Object.freeze(
  Object.fromEntries(
    readTable('specialisations', specialisationsSource, {
      id: oneOf(SPECIALISATION_IDS),
      name: text,
      a: oneOf(SKILLS),
      b: oneOf(SKILLS),
    }).map(({ id, name, a, b }) => [id, Object.freeze({ name, schools: [a, b] as const })]),
  ) as unknown as Record<SpecialisationId, Specialisation>,
);

/** Name in the player's language. */
export const specialisationName = (id: SpecialisationId): string =>
  translate(`specialisation.${id}.name`, SPECIALISATIONS[id].name);

/** Description in the player's language, with figures. */
export function specialisationAbout(id: SpecialisationId): string {
  const { spellsteel, unseenStrike, sanguine, conflux, dawnsWard, deathsDue, soulWell } =
    SPECIALISATION_PERKS;
  const figures = {
    battlemage: spellsteel,
    shadowcaster: unseenStrike,
    bloodmage: sanguine,
    elementalist: { ...conflux, most: conflux.pct * MAX_STACKS },
    lightbringer: dawnsWard,
    necromancer: deathsDue,
    soulbinder: soulWell,
  }[id];
  return t(`schools.about.${id}`, figures);
}

/** Percentages. */
export const SPECIALISATION_PERKS = Object.freeze({
  spellsteel: { pct: 20 },
  unseenStrike: { pct: 30 },
  sanguine: { most: 40 },
  conflux: { pct: 8 },
  dawnsWard: { pct: 30 },
  deathsDue: { health: 10, magicka: 10 },
  soulWell: { magicka: 10, trapped: 30 },
});

const MAX_STACKS = 4;
/** Game minutes: about 40 seconds of real time. */
const STACK_MINUTES = 8;

/** Counts a spell of an elementalist: another element than the last adds a stack, the same one adds none. */
export function gatherConflux(caster: Entity, element: number, now: number): void {
  if (caster.specialisation !== 'elementalist') return;
  const last = caster.conflux;
  const live = last !== undefined && now < last.confluxUntil;
  const stacks = live ? Math.min(MAX_STACKS, last.conflux + (element === last.element ? 0 : 1)) : 0;
  caster.conflux = { conflux: stacks, confluxUntil: now + STACK_MINUTES, element };
}

const holdsBlade = ({ equip }: Entity) =>
  [SLOT.RightHand, SLOT.LeftHand].some((hand) => weaponKind(equip.slots[hand]) !== undefined);
const isUnseen = (caster: Entity) =>
  isAffected(caster, 'invisibility') || isAffected(caster, 'chameleon') || isAffected(caster, 'shadow');
/** Missing health in percent. */
const bloodLost = (caster: Entity) => (1 - caster.health / Math.max(1, caster.maxHealth)) * 100;

/** Percent that the caster's specialisation adds to a spell against a target. */
export function specialisationBonusPct(caster: Entity, target: Entity | null): number {
  const perks = SPECIALISATION_PERKS;
  switch (caster.specialisation) {
    case 'battlemage':
      return holdsBlade(caster) ? perks.spellsteel.pct : 0;
    case 'shadowcaster':
      return isUnseen(caster) ? perks.unseenStrike.pct : 0;
    case 'bloodmage':
      return Math.min(perks.sanguine.most, bloodLost(caster));
    case 'elementalist':
      return perks.conflux.pct * (caster.conflux?.conflux ?? 0);
    case 'lightbringer':
      return target && ['undead', 'daedra'].includes(foeKind(target)) ? perks.dawnsWard.pct : 0;
    default:
      return 0;
  }
}

/** What the player regains when a foe dies. Harmless animals give nothing. */
export function specialisationKillRestore(player: Entity, foe: Entity | null | undefined): void {
  if (!foe || foe.isPlayer || (foeKind(foe) === 'animal' && foe.level < 2)) return;
  const { deathsDue, soulWell } = SPECIALISATION_PERKS;
  if (player.specialisation === 'necromancer') {
    heal(player, (player.maxHealth * deathsDue.health) / 100);
    restoreMagicka(player, (player.maxMagicka * deathsDue.magicka) / 100);
  } else if (player.specialisation === 'soulbinder') {
    const trapped = foe.activeEffects.some(({ kind, ended, by }) => kind === 'soulTrap' && !ended && !by);
    restoreMagicka(player, (player.maxMagicka * (trapped ? soulWell.trapped : soulWell.magicka)) / 100);
  }
}

const isSpecialisation = (id: string | undefined): id is SpecialisationId =>
  SPECIALISATION_IDS.some((known) => known === id);

/** Name and description of the chosen specialisation; empty without one. */
export const specialisationLine = ({ specialisation: id }: Pick<Entity, 'specialisation'>): string =>
  isSpecialisation(id) ? labelled(specialisationName(id), specialisationAbout(id)) : '';

/** Why a specialisation cannot be chosen; null if it can. */
export function specialisationRefusal(character: Entity, id: string): string | null {
  if (!isSpecialisation(id)) return t('schools.refuse.none');
  const chosen = character.specialisation;
  if (isSpecialisation(chosen)) {
    return t('schools.refuse.already', {
      name: specialisationName(chosen),
    });
  }
  if (!character.masterSkills?.on) return t('schools.refuse.off');
  const { schools } = SPECIALISATIONS[id];
  if (schools.every((school) => isMastered(character, school))) return null;
  const [a, b] = schools.map(skillName);
  return t('schools.refuse.schools', { a: a ?? '', b: b ?? '' });
}

/** Chooses a specialisation permanently. Returns the reason if that is not possible, otherwise null. */
export function chooseSpecialisation(character: Entity, id: string): string | null {
  const refusal = specialisationRefusal(character, id);
  if (refusal === null) character.specialisation = id;
  return refusal;
}

/** The message that specialisations have become available. */
export function specialisationOpenLines(open: readonly Pick<Specialisation, 'name'>[]): string[] {
  return [
    t('schools.open.title'),
    '',
    t('schools.open.count', { n: open.length }),
    listText(open.map(({ name }) => name)),
    '',
    t('schools.open.where'),
  ];
}
