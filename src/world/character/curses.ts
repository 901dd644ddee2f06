/** Lycanthropy and vampirism in play: transformation, hunger, and damage from sunlight. */

import { enemyBasics } from '../../combat/foes/enemyBasics';
import { flatDistance } from '../../core/maths/points';
import type { Living } from '../../life/towns/livingTown';
import { isDead } from '../../rules/character/vitals';
import { effectType } from '../../rules/magic/effects';
import {
  frightenRoar,
  isTransformedLycanthrope,
  liveLycanthropy,
  lycanthropeAttackVoice,
  lycanthropeMoveSound,
  morphSelf,
  updateSatiation,
} from '../../rules/magic/lycanthropy';
import { feed, liveVampirism, standInSun } from '../../rules/magic/vampirism';
import type { Creature } from '../../scenes/people/creatures';
import { t, tAny } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { hasSight } from '../towns/onlookers';
import type { WorldRuntime } from '../worldRuntime';
import { isCalledByMoon, shapechangeRefusal } from './fullMoon';
import { talkRefusal } from './refusals';
import { isInShade } from './shade';

const SHAPECHANGE = effectType('shapechange');
/** Daylight (0 to 1) above which sunlight hurts, and the cloud cover above which it does not. */
const BURNING_DAYLIGHT = 0.6;
const SAFE_CLOUD_COVER = 0.95;
/** Game minutes in one step from which it was sleep or a journey. */
const LONG_STEP_MINUTES = 5;
/** Game minutes, two and a half of real time, for which the sun only warns those who have come to the shared world. */
const SPARED_MINUTES = 30;
/** Seconds between two warnings. */
const WARNING_INTERVAL_S = 12;
/** Metres within which people see the player change. */
const WITNESS_RANGE_M = 20;
/** Those who remember it. Others only run. */
const MAX_WITNESSES = 3;
/** Metres within which foes may flee from the roar. */
const ROAR_RANGE_M = 20;

export class Curses {
  readonly #undo: (() => void)[];
  #untilGrowl = 0;
  #untilWarning = 0;
  /** Game minutes in sunlight that have not caused damage yet. */
  #inSun = 0;
  #minutes: number | null = null;
  /** Game minute up to which the sun does no harm. */
  #sparedUntil = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { controller, events, talk } = world;
    talk.begins.answer('curse', () => {
      const refusal = talkRefusal(world.player);
      if (refusal) hudText(refusal);
      return refusal === null ? null : true;
    });
    this.#undo = [
      events.spellCast.on(({ effects }) => {
        if (!effects.some(({ type }) => type === SHAPECHANGE)) return;
        if (liveLycanthropy(world.player)) this.#change();
        else hudText(t('life.beast.none'));
      }),
      events.foeDied.on(({ entity }, byPlayer) => {
        if (byPlayer && entity.affinity === 'Human') this.#satisfyHunger();
      }),
      events.personSlain.on(() => this.#satisfyHunger()),
      controller.entered.on(() => {
        if (isTransformedLycanthrope(world.player)) this.#startle(this.#witnesses());
      }),
      world.played.on((seconds) => this.#update(seconds)),
      world.playedFrame.on((seconds) => this.#growl(seconds)),
    ];
  }

  #change(byMoon = false): void {
    const { player, clock } = this.world;
    const refusal = byMoon ? null : shapechangeRefusal(this.world);
    if (refusal) hudText(refusal);
    if (refusal || !morphSelf(player, clock.ownMinutes, byMoon)) return;
    const isOut = isTransformedLycanthrope(player);
    hudText(t(!isOut ? 'life.beast.in' : byMoon ? 'life.beast.calledOut' : 'life.beast.out'));
    const witnesses = this.#witnesses();
    for (const { town, res } of witnesses.slice(0, MAX_WITNESSES)) town.noteDeed('beast', res);
    if (isOut) this.#startle(witnesses);
    this.#roar();
  }

  /** Says how people take the sight of the beast. */
  #startle(witnesses: readonly Living[]): void {
    if (witnesses.length === 0) return;
    const isOutdoors = this.world.controller.mode === 'exterior';
    hudText(tAny(isOutdoors ? 'life.beast.seenOutdoors' : 'life.beast.seenInside', Math.random));
  }

  /** People of the town who see the player change, the nearest first. */
  #witnesses(): readonly Living[] {
    const { body, controller } = this.world;
    const { creatures, collider } = controller.scene.stage;
    const away = ({ feet }: Creature) => flatDistance(feet, body.pos);
    return creatures.all
      .filter((one) => !one.dead && !one.isAsleep && away(one) < WITNESS_RANGE_M)
      .filter(({ feet }) => hasSight(collider, body.eye, feet))
      .sort((a, b) => away(a) - away(b))
      .flatMap(({ living }) => living ?? []);
  }

  /** Foes nearby may flee when the player roars. */
  #roar(): void {
    const { world, fights } = this;
    const voice = lycanthropeAttackVoice(world.player);
    if (voice === null) return;
    world.playAt(voice, world.body.eye);
    const near = (fights.stage?.fighters ?? []).filter(
      (foe) =>
        !foe.ourSide &&
        !fights.holdsStill(foe) &&
        !enemyBasics[foe.entity.careerIndex]?.fearless &&
        flatDistance(foe.feet, fights.player.feet) < ROAR_RANGE_M,
    );
    const afraid = frightenRoar(
      world.player,
      near.map(({ entity }) => entity),
      Math.random,
    );
    for (const foe of near) if (afraid.includes(foe.entity)) foe.panic(fights.player);
  }

  #satisfyHunger(): void {
    const { player, clock } = this.world;
    if (isTransformedLycanthrope(player)) {
      updateSatiation(player, clock.ownMinutes);
      hudText(tAny('life.beast.fed', Math.random));
    }
    if (liveVampirism(player)) {
      feed(player, clock.ownMinutes);
      hudText(t('life.vampire.fed'));
    }
  }

  #update(seconds: number): void {
    const { player, clock, sharesLand } = this.world;
    // Its sun may have risen while they were away, or is not that of the world from which they come.
    if (this.#minutes === null && sharesLand) this.#sparedUntil = clock.ownMinutes + SPARED_MINUTES;
    const minutes = clock.ownMinutes - (this.#minutes ?? clock.ownMinutes);
    this.#minutes = clock.ownMinutes;
    if (isDead(player)) return;
    if (isCalledByMoon(this.world)) this.#change(true);
    // Longer steps are sleep or a journey: the player is assumed to have been under cover.
    const isShort = minutes > 0 && minutes < LONG_STEP_MINUTES;
    if (isShort && liveVampirism(player)) this.#applySunlight(seconds, minutes);
  }

  #growl(seconds: number): void {
    const { world } = this;
    this.#untilGrowl -= seconds;
    if (this.#untilGrowl > 0 || isDead(world.player)) return;
    const next = lycanthropeMoveSound(world.player, Math.random);
    this.#untilGrowl = next?.seconds ?? 1;
    if (next) world.playAt(next.sound, world.body.eye, 0.5);
  }

  #applySunlight(seconds: number, minutes: number): void {
    const { world, fights } = this;
    const { player, controller, clock, sky } = world;
    this.#untilWarning -= seconds;
    const { cloudCover } = sky.environment.air;
    if (
      controller.mode !== 'exterior' ||
      world.daylight() < BURNING_DAYLIGHT ||
      cloudCover > SAFE_CLOUD_COVER
    )
      return;
    this.#inSun += minutes;
    if (this.#inSun < 1) return;
    if (isInShade(world)) {
      this.#inSun = 0;
      return;
    }
    const before = player.health;
    if (clock.ownMinutes > this.#sparedUntil) standInSun(player, this.#inSun);
    this.#inSun = 0;
    fights.playerStruck(before - player.health, null, 'sun');
    if (this.#untilWarning > 0) return;
    this.#untilWarning = WARNING_INTERVAL_S;
    hudText(t('life.vampire.sun'));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
