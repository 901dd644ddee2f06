/**
 * Playing a giant: narrow doors are closed, some strangers refuse to talk, and mountain giants judge the
 * player.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE, isHumanFoe } from '../../core/codes/foes';
import { isTown } from '../../core/codes/places';
import { chanceOf } from '../../core/random';
import { savedForm, section } from '../../core/saveSection';
import { moment } from '../../core/schema';
import { isHouse } from '../../life/towns/residents';
import {
  fightBeside,
  type GiantStanding,
  payBlood,
  rankAmongGiants,
  slayKin,
} from '../../rules/law/giantLaw';
import { nameOf } from '../../rules/tableNames';
import type { Foe } from '../../scenes/foes/foe';
import type { StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const REFUSAL_TEXTS = 4;
/** Fraction of strangers who refuse to talk to a giant. */
const REFUSING_FRACTION = 0.5;
/** Seconds after which a guard attacks a giant with a drawn weapon, and the range in metres. */
const [GUARD_PATIENCE_S, GUARD_RANGE_M] = [8, 14];
const CHECK_INTERVAL_S = 1;
const MEETING_RANGE_M = 24;

const SAVED = savedForm('giants', {
  honour: v.optional(v.number(), 0),
  debt: v.optional(v.number(), 0),
  honouredOn: v.optional(moment('days'), -1),
});

/** In the arena giants fight as agreed, and nobody holds their death against the winner. */
const isOpponent = ({ owner }: Foe): boolean => owner === 'arena';

export class GiantLife {
  #standing: GiantStanding = { honour: 0, debt: 0 };
  /** Giants whom the player has already met. */
  readonly #met = new WeakSet<Foe>();
  /**
   * Day of the last honour for meeting kin: only one per day, so that it cannot be earned by walking in and
   * out.
   */
  #honouredOn = -1;
  #drawnFor = 0;
  #untilCheck = 0;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { events, played, doors, talk } = world;
    doors.admits.answer('giant', ({ building: { data } }) =>
      this.#isGiant && isHouse(data) ? { why: t('giant.door.barred') } : null,
    );
    talk.begins.answer('giant', (person) => (this.#isGiant && this.#refusesToTalk(person) ? true : null));
    this.#undo = [
      events.foeDied.on((foe, byPlayer) => {
        if (this.#isGiant && byPlayer) this.#slain(foe);
      }),
      played.on((seconds) => {
        this.#untilCheck -= seconds;
        if (this.#untilCheck > 0 || !this.#isGiant) return;
        this.#untilCheck = CHECK_INTERVAL_S;
        this.#meetKin();
        this.#checkDrawnWeapon();
      }),
    ];
  }

  get #isGiant(): boolean {
    return this.world.player.race === 'giant';
  }

  // --- Townspeople

  /** People who know the player, or who work for them, do not mind. */
  #refusesToTalk({ who, scene }: StandingPerson): boolean {
    if (!who || !scene.location || scene.mode !== 'exterior') return false;
    if (this.world.living.standing(scene.location, who) !== null) return false;
    const day = Math.floor(this.world.minutes() / 1440);
    const roll = chanceOf(who.seed + day * 31);
    if (roll >= REFUSING_FRACTION) return false;
    hudText(t(`giant.shooed.${Math.floor((roll / REFUSING_FRACTION) * REFUSAL_TEXTS)}`));
    return true;
  }

  #checkDrawnWeapon(): void {
    const { world, fights } = this;
    const { controller, body, combat } = world;
    const inTown = isTown(world.townHere()?.plan.location.mapTableData.locationType);
    // In a battle, guards do not take a drawn weapon for a threat.
    const isThreat = fights.weapon.arm.drawn && !combat.inBattle();
    const guard =
      controller.mode === 'exterior' && inTown && isThreat
        ? controller.scene.stage.creatures.near(body.pos, GUARD_RANGE_M).find(({ takesArms }) => takesArms)
        : undefined;
    this.#drawnFor = guard ? this.#drawnFor + CHECK_INTERVAL_S : 0;
    if (!guard || this.#drawnFor < GUARD_PATIENCE_S) return;
    this.#drawnFor = 0;
    hudText(t('giant.town.draws', { name: nameOf('foe', 'Knight') }));
    void fights.provoke(guard);
  }

  // --- Other giants

  #meetKin(): void {
    const { pos } = this.world.body;
    for (const foe of this.fights.stage?.foes ?? []) {
      const { ai, entity, feet, dead } = foe;
      const away = Math.hypot(feet[0] - pos[0], feet[2] - pos[2]);
      if (dead || entity.careerIndex !== FOE.Giant || away > MEETING_RANGE_M || this.#met.has(foe)) continue;
      this.#met.add(foe);
      if (foe.quest || isOpponent(foe) || rankAmongGiants(this.#standing) === 'outcast') continue;
      const today = Math.floor(this.world.clock.ownMinutes / MINUTES_PER_DAY);
      if (today !== this.#honouredOn) {
        this.#honouredOn = today;
        this.#change((standing) => {
          standing.honour++;
        });
      }
      const isClan = fightBeside(this.#standing);
      // Calmed, it would not fight for the player, either.
      ai.calmed = !isClan;
      if (isClan) ai.ourSide = true;
      ai.dropFighter(this.fights.player);
      hudText(t(isClan ? 'giant.kin.meetClan' : 'giant.kin.meetKin'));
    }
  }

  #slain(foe: Foe): void {
    const { careerIndex } = foe.entity;
    if (careerIndex === FOE.Giant) {
      if (isOpponent(foe)) return;
      hudText(t('giant.kin.kinslayer'));
      this.#change(slayKin);
    } else if (isHumanFoe(careerIndex)) {
      this.#change((standing) => {
        if (payBlood(standing)) hudText(t('giant.kin.vengeance'));
      });
    }
  }

  #change(deed: (standing: GiantStanding) => void): void {
    const before = rankAmongGiants(this.#standing);
    deed(this.#standing);
    const rank = rankAmongGiants(this.#standing);
    if (rank !== before) hudText(t('giant.kin.rankNow', { rank: t(`giant.kin.rank.${rank}`) }));
  }

  /** Rank among giants, for the character sheet. */
  lines(): readonly Holding[] {
    if (!this.#isGiant) return [];
    const note = t(`giant.kin.rank.${rankAmongGiants(this.#standing)}`);
    return [{ label: t('giant.kin.faction'), note }];
  }

  readonly section = section(SAVED, {
    write: () => ({ ...this.#standing, honouredOn: this.#honouredOn }),
    load: ({ honouredOn, ...standing }) => {
      this.#honouredOn = honouredOn;
      this.#standing = standing;
    },
  });

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
