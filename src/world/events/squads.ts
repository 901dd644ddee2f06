/**
 * How a band fights together: its leader calls moves, members are healed, and it flees when the leader dies.
 */

import { FIRST_HUMAN_FOE, FOE } from '../../core/codes/foes';
import { flatDistance } from '../../core/maths/points';
import { isAffected } from '../../rules/character/attributes';
import { heal } from '../../rules/character/vitals';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import type { HideoutCamps } from './hideoutCamps';

/** Real seconds between checks, between two calls, and between two healing spells. */
const CHECK_INTERVAL_S = 1;
const CALL_INTERVAL_S = 18;
const HEAL_INTERVAL_S = 12;
/**
 * Least members for calls, least members to surround the player, and metres from the player within which
 * members count.
 */
const MIN_BAND = 3;
const MIN_RING = 4;
const BAND_DISTANCE = 30;
/** Least distance from the player in metres to drink a potion, and to call for bows. */
const POTION_DISTANCE = 4;
const BOW_DISTANCE = 9;
/**
 * Fraction of health below which a member counts as wounded, and the fractions that a potion and a spell
 * restore.
 */
const WOUNDED_HEALTH = 0.5;
const POTION_HEALTH = 0.3;
const SPELL_HEALTH = 0.25;
/** Chance per check that a wounded member drinks their potion. */
const POTION_CHANCE = 0.1;
const HEALERS: readonly number[] = [FOE.OrcShaman, FOE.Healer];

const isWounded = ({ entity }: Foe) => entity.health < entity.maxHealth * WOUNDED_HEALTH;
const isHealer = ({ entity }: Foe) => HEALERS.includes(entity.careerIndex);

export class Squads {
  #left = 0;
  #sinceCall = 0;
  #called = '';
  #sinceSpell = HEAL_INTERVAL_S;
  /** Members who have drunk their only potion. */
  readonly #usedPotion = new WeakSet<Foe>();
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'events' | 'played' | 'player'>,
    private readonly fights: Fights,
    private readonly camps: HideoutCamps,
  ) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.events.foeDied.on((foe) => this.#onFoeDied(foe)),
    ];
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0 || !this.fights.enhanced) return;
    this.#left = CHECK_INTERVAL_S;
    this.#sinceCall += CHECK_INTERVAL_S;
    this.#sinceSpell += CHECK_INTERVAL_S;
    const { pos } = this.world.body;
    const band = (this.fights.stage?.foes ?? []).filter(
      ({ dead, owner, feet, ai }) =>
        !dead &&
        (owner === 'camp' || owner === 'raid') &&
        ai.target?.entity.isPlayer === true &&
        !isAffected(ai.entity, 'paralyze') &&
        flatDistance(feet, pos) < BAND_DISTANCE,
    );
    if (band.length === 0) return;
    this.#healWounded(band);
    if (band.length < MIN_BAND || this.#sinceCall < CALL_INTERVAL_S) return;
    this.#sinceCall = 0;
    const move = this.#chooseCall(band);
    // The same call is not repeated.
    if (move === this.#called) return;
    this.#called = move;
    const leader = band.find((foe) => this.camps.folk.at(foe.site)[0] === foe) ?? band[0]!;
    const line = t(`lw.squad.${move}`);
    hudText(t('lw.squad.says', { who: this.#name(leader), line }));
  }

  #chooseCall(band: readonly Foe[]): 'bows' | 'heal' | 'press' | 'surround' | 'flank' {
    const { player, body } = this.world;
    const isFar = band.every(({ feet }) => flatDistance(feet, body.pos) > BOW_DISTANCE);
    if (isFar && band.some(({ ai }) => ai.attack.bow)) return 'bows';
    if (band.some(isHealer) && band.some(isWounded)) return 'heal';
    if (player.health < player.maxHealth * WOUNDED_HEALTH) return 'press';
    return band.length >= MIN_RING ? 'surround' : 'flank';
  }

  #healWounded(band: readonly Foe[]): void {
    const wounded = band.find(isWounded);
    const healer = band.find((foe) => isHealer(foe) && foe !== wounded);
    if (wounded && healer && this.#sinceSpell >= HEAL_INTERVAL_S) {
      this.#sinceSpell = 0;
      heal(wounded.entity, wounded.entity.maxHealth * SPELL_HEALTH);
      hudText(t('lw.squad.heals', { who: this.#name(healer), whom: this.#name(wounded) }));
      return;
    }
    const thirsty = band.find(
      (foe) =>
        isWounded(foe) &&
        foe.entity.careerIndex >= FIRST_HUMAN_FOE &&
        !this.#usedPotion.has(foe) &&
        flatDistance(foe.feet, this.world.body.pos) > POTION_DISTANCE,
    );
    if (!thirsty || Math.random() >= POTION_CHANCE) return;
    this.#usedPotion.add(thirsty);
    heal(thirsty.entity, thirsty.entity.maxHealth * POTION_HEALTH);
    hudText(t('lw.raider.drinks', { name: this.#name(thirsty) }));
  }

  #name = ({ entity }: Foe): string => this.fights.foeName(entity);

  /** The rest of a band panics when its leader dies. */
  #onFoeDied(dead: Foe): void {
    const band = dead.owner === 'camp' ? this.camps.bandOfSite(dead.site) : null;
    const all = this.camps.folk.at(dead.site);
    const left = all.filter(({ isHostile }) => isHostile);
    if (!band || band.giants || all[0] !== dead || all.length < MIN_BAND || left.length === 0) return;
    for (const { ai } of left) ai.panic(this.fights.player);
    hudText(t('lw.squad.breaks', { who: this.#name(dead), band: this.camps.nameOf(band) }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
