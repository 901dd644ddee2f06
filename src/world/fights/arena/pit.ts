/** A sentence in the arena: days in the cells, a fight every noon, and the consequences of an escape. */

import { MINUTES_PER_DAY } from '../../../core/clock';
import { isHumanFoe } from '../../../core/codes/foes';
import { flatDistance } from '../../../core/maths/points';
import { rollBetween } from '../../../core/random';
import { nameOfRegion } from '../../../land/places/placeNames';
import { BAND_NAMES } from '../../../life/roads/hideouts';
import { TIERS } from '../../../rules/arena/ladder';
import { lendPitArms, lendPitClothes, takeBackLent } from '../../../rules/arena/lentGear';
import {
  beginTerm,
  callMinutesLeft,
  countMissedCall,
  dayOfTerm,
  daysLeft,
  endTerm,
  isDayOff,
  isServed,
  minutesUntilCall,
  PENALTY_DAYS,
  type PitTerm,
  skipPastCall,
} from '../../../rules/arena/pit';
import { type DoorLock, needsMoreSkill, workLock } from '../../../rules/character/locks';
import { drawName } from '../../../rules/character/names';
import { recordRelease, standingIn } from '../../../rules/law/law';
import { nameOf } from '../../../rules/tableNames';
import type { Foe } from '../../../scenes/foes/foe';
import type { InnerScene } from '../../../scenes/innerScene';
import { buzz } from '../../../systems/input/haptics';
import { withMore } from '../../../text/compose';
import { t } from '../../../text/textManager';
import type { CompassMark } from '../../../ui/hud/compass';
import { hudText, messageBox } from '../../../ui/notify';
import { mayInterrupt } from '../../mayInterrupt';
import type { FoeCall } from '../../subjects/combat';
import type { Duty } from '../../subjects/hud';
import type { WorldRuntime } from '../../worldRuntime';
import type { Fights } from '../fights';
import { type ArenaHouse, OWN_SIDE } from './arenaHouse';
import type { Keepers } from './keepers';
import type { Sand } from './sand';

const [DAWN, DUSK] = [6, 20];
/** Metres from the marker on the sand within which the player has answered the call. */
const ANSWERED_M = 3;
/** Game minutes before the end of a call at which the player is called by name. */
const LAST_CALL = 30;
const NOON = 12;
/** Seconds in which the player sees the cell before they are asked what to do. */
const CHOICE_AFTER_S = 2;
/** Lock level of the exit. */
const GATE_LOCK = 14;
/** Seconds outside after which the escape is noticed. */
const ESCAPE_AFTER_S = 3;

export class Pit {
  term: PitTerm | null = null;
  /** The cells are open. */
  #open = true;
  #posted = false;
  /** Day of the sentence whose call, or whose lack of one, has been announced. */
  #announced = 0;
  /** Day on which the player was called by name. */
  #named = 0;
  /** Seconds until the player is asked what to do; Infinity if there is nothing to ask. */
  #untilChoice = Number.POSITIVE_INFINITY;
  /** Names of opponents, who are sentenced, too. */
  readonly #condemned = new WeakMap<Foe, FoeCall>();
  /** What a newcomer must know, shown with the first question in the cell. */
  #intro: readonly string[] = [];
  #secondsOutside = 0;
  /** The player is on the way to the cells. Until then, an earlier sentence neither ends nor returns its items. */
  #isTakenIn = false;
  /** Replaced every night, so that a failed attempt can be repeated. */
  #gate: DoorLock = { currentLockValue: GATE_LOCK };

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly house: ArenaHouse,
    private readonly sand: Sand,
    private readonly keepers: Keepers,
  ) {
    world.combat.foeCall.answer('arena', (foe) => this.#condemned.get(foe) ?? null);
    world.combat.isFed.answer('arena', () => this.holds || null);
    world.hud.duty.answer('arena', () => (this.holds && this.term ? this.#duty(this.term) : null));
    world.hud.compassMarks.answer('arena', () => this.#wayToSand());
    world.doors.tryBarredWay.answer('arena', (why) => this.#tryGate(why));
  }

  /** The player is in the arena because of a sentence. */
  get holds(): boolean {
    return this.term !== null && !this.term.fled && this.house.scene !== null;
  }

  /** Days that a player who has fled did not serve. */
  get daysOwed(): number {
    return this.term ? daysLeft(this.term, this.#now) : 0;
  }

  get #now(): number {
    return this.world.clock.ownMinutes;
  }

  /** By the same clock as the calls: in a shared world the sun follows another one. */
  get #hour(): number {
    return (this.#now % MINUTES_PER_DAY) / 60;
  }

  /** The cells are open, and guards bar the way out. */
  get #isDay(): boolean {
    return this.#hour >= DAWN && this.#hour < DUSK;
  }

  /** Game minutes until the next call, 0 during one. Infinity if no call will come. */
  get wakesIn(): number {
    const minutes = this.term && this.holds ? minutesUntilCall(this.term, this.#now) : null;
    return minutes ?? Number.POSITIVE_INFINITY;
  }

  /** Compass mark of the sand during a call. */
  #wayToSand(): readonly CompassMark[] {
    const { scene } = this.house;
    if (
      !scene ||
      !this.term ||
      !this.holds ||
      this.sand.busy ||
      callMinutesLeft(this.term, this.#now) === null
    )
      return [];
    const [x, , z] = this.house.mark(scene, OWN_SIDE).position;
    return [{ xz: [x, z], mark: 'goal', a: 1 }];
  }

  /** The task on the quest tracker during a sentence. */
  #duty(term: PitTerm): Duty {
    const { wins, need, days } = term;
    const timeLeft = callMinutesLeft(term, this.#now);
    // After the last day, a sleeping prisoner is released only when they wake.
    const day = Math.min(days, dayOfTerm(term, this.#now));
    const step = this.sand.busy ? 'fight' : timeLeft === null ? 'rest' : 'called';
    return {
      name: t('arena.card'),
      task: t(`arena.card.${step}`, { day, term: days, wins, need }),
      timeLeft: this.sand.busy ? null : timeLeft,
      to: null,
    };
  }

  /** Starts a sentence or extends the current one. The player's items are taken and held until its end. */
  async sentence(days: number): Promise<boolean> {
    const { player, data, streamer } = this.world;
    if (this.term && this.holds) {
      this.term.days += days;
      return true;
    }
    const region = data.maps.getRegionIndex(streamer.current.x, streamer.current.y) ?? -1;
    this.#isTakenIn = true;
    try {
      if (!(await this.house.enter((scene) => this.house.cell(scene)))) return false;
    } finally {
      this.#isTakenIn = false;
    }
    takeBackLent(player, 'all');
    const owed = this.term?.held ?? [];
    this.term = beginTerm(player, days, this.#now, region);
    this.term.held.push(...owed);
    this.#announced = 0;
    this.#named = 0;
    this.#intro = [
      t('arena.pit.sentenced', { days, region: nameOfRegion(data.maps.getRegion(region)) }),
      t('arena.pit.rule', { need: this.term.need }),
      t(this.#isDay ? 'arena.pit.cellOpen' : 'arena.pit.cell'),
    ];
    this.#untilChoice = CHOICE_AFTER_S;
    return true;
  }

  /** In the cell: the player waits for the next fight, goes there, or looks for a way out. */
  async #choose(): Promise<void> {
    this.#untilChoice = Number.POSITIVE_INFINITY;
    const { term } = this;
    if (!term || this.sand.busy) return;
    const called = callMinutesLeft(term, this.#now);
    const buttons = [
      called === null ? t('arena.pit.await') : t('arena.pit.goToSand', { min: Math.ceil(called) }),
      t('arena.pit.escape'),
    ];
    const { wins, need, days } = term;
    const status = t('arena.pit.status', { day: dayOfTerm(term, this.#now), term: days, wins, need });
    const text = [...this.#intro, status].join('\n\n');
    this.#intro = [];
    const chosen = await messageBox(text, { title: t('arena.pit.title'), buttons });
    const { scene } = this.house;
    if (!scene || !this.holds || this.sand.busy) return;
    if (chosen === 1) hudText(t(this.#isDay ? 'arena.pit.escapeByDay' : 'arena.pit.escapeHint'));
    else if (chosen === 0 && called !== null)
      this.world.body.place([...this.house.mark(scene, OWN_SIDE).position]);
    else if (chosen === 0) {
      // Infinity if the sentence ends before the next call.
      const hours = Math.ceil(this.wakesIn / 60);
      this.world.homes.lieDown(...(Number.isFinite(hours) ? [hours] : []));
    }
  }

  update(seconds: number): void {
    const { term } = this;
    const { scene } = this.house;
    if (!term || this.#isTakenIn) return;
    if (term.fled) this.#settle(term);
    else if (scene) this.#serve(term, scene, seconds);
    else this.#noticeEscape(term, seconds);
  }

  /** Barred by guards during the day. At night the lock can be picked; failing wakes the guards, if any are alive. */
  #tryGate(why: string): string | null {
    const { player } = this.world;
    const isGuarded = this.keepers.areThere;
    if (!this.holds || (this.#open && isGuarded) || this.sand.busy) return why;
    if (needsMoreSkill(player, this.#gate)) return t('arena.pit.exitBeyond');
    buzz('lock');
    if (workLock(player, this.#gate, { by: 'picks' })) {
      hudText(t('arena.pit.exitPicked'));
      return null;
    }
    if (!isGuarded) return t('arena.pit.nobodyHears');
    this.keepers.shutIn();
    return t('arena.pit.guardsWake');
  }

  /** An escape is a crime, and the player's items stay with the court. */
  #noticeEscape(term: PitTerm, seconds: number): void {
    this.#secondsOutside += seconds;
    if (this.#secondsOutside < ESCAPE_AFTER_S) return;
    this.#secondsOutside = 0;
    term.fled = true;
    this.world.events.crime.emit('Escape', term.region);
    hudText(t('arena.pit.escaped', { region: nameOfRegion(this.world.data.maps.getRegion(term.region)) }));
    hudText(t('arena.stillHeld'));
  }

  /** The items are returned once there are no charges left. */
  #settle(term: PitTerm): void {
    const { player } = this.world;
    if (standingIn(player, term.region).charges.length > 0) return;
    this.term = null;
    endTerm(player, term);
    hudText(t('arena.pit.returned'));
  }

  #serve(term: PitTerm, scene: InnerScene, seconds: number): void {
    const { world, keepers } = this;
    this.#secondsOutside = 0;
    if (keepers.update(this.sand.busy)) this.#untilChoice = CHOICE_AFTER_S;
    this.#untilChoice -= seconds;
    if (this.#untilChoice <= 0 && mayInterrupt(world)) void this.#choose();
    if (this.sand.busy || keepers.leading) return;
    if (!this.#posted) {
      this.#posted = true;
      skipPastCall(term, this.#now);
      // Lent clothes are not saved, so they may be missing after loading.
      if (!world.player.items.some(({ lent }) => lent)) lendPitClothes(world.player);
      void keepers.stand(scene);
    }
    if (term.fights) {
      void this.#fight(scene, term);
      return;
    }
    if (isServed(term, this.#now)) {
      this.#release(term);
      return;
    }
    if (countMissedCall(term, this.#now)) {
      hudText(t('arena.pit.fetched', { days: PENALTY_DAYS }));
      void this.#fight(scene, term);
      return;
    }
    // Also during a call: a convict who has slept until then is still locked in.
    this.#keepHours(term);
    const left = callMinutesLeft(term, this.#now);
    if (left !== null) this.#call(scene, term, left);
  }

  #call(scene: InnerScene, term: PitTerm, left: number): void {
    const day = dayOfTerm(term, this.#now);
    if (this.#announced !== day) {
      this.#announced = day;
      hudText(t('arena.pit.call'));
      this.#untilChoice = 0;
    } else if (left <= LAST_CALL && this.#named !== day) {
      this.#named = day;
      hudText(t('arena.pit.summoned'));
    }
    const { position } = this.house.mark(scene, OWN_SIDE);
    if (flatDistance(position, this.world.body.pos) < ANSWERED_M) void this.#fight(scene, term);
  }

  /** Opens the cells by day and closes them at night. */
  #keepHours(term: PitTerm): void {
    const day = dayOfTerm(term, this.#now);
    if (isDayOff(day) && this.#hour >= NOON && this.#announced !== day) {
      this.#announced = day;
      hudText(t('arena.pit.noBout'));
    }
    const open = this.#isDay;
    if (open === this.#open) return;
    this.#open = open;
    const waitsForCall = term.calledOn !== dayOfTerm(term, this.#now);
    const isNew = this.#intro.length > 0;
    if (open) hudText(t(waitsForCall ? 'arena.pit.hallOpen' : 'arena.pit.dayOpen'));
    else if (!isNew) hudText(t('arena.pit.nightShut'));
    if (open) {
      const { days, wins, need } = term;
      hudText(t('arena.pit.status', { day: dayOfTerm(term, this.#now), term: days, wins, need }));
    }
    if (open) this.keepers.letOut();
    else {
      this.#gate = { currentLockValue: GATE_LOCK };
      this.keepers.shutIn();
    }
  }

  async #fight(scene: InnerScene, term: PitTerm): Promise<void> {
    const { player, body, control } = this.world;
    const day = dayOfTerm(term, this.#now);
    // The question about this call would otherwise open after the bout.
    this.#untilChoice = Number.POSITIVE_INFINITY;
    term.calledOn = day;
    term.fights = true;
    lendPitArms(player);
    hudText(t('arena.pit.armed'));
    const { position, yaw } = this.house.mark(scene, OWN_SIDE);
    body.place([...position]);
    control.face(yaw);
    const { foes } = TIERS[Math.min(TIERS.length - 1, Math.floor(player.level / 4))]!;
    const over = () => {
      term.fights = false;
      takeBackLent(player, 'arms');
    };
    const ended = (won: boolean) => {
      over();
      if (!won) return;
      // Further wins change nothing, and would read "3 of 2".
      term.wins = Math.min(term.need, term.wins + 1);
      hudText(t('arena.pit.won', { wins: term.wins, need: term.need }));
    };
    const condemned = {
      defied: () => {
        term.days += PENALTY_DAYS;
        hudText(t('arena.pit.defied', { days: PENALTY_DAYS }));
        hudText(t('arena.pit.keepers'));
        this.keepers.shutIn();
      },
      drawn: () => {
        over();
        hudText(t('arena.pit.drawn'));
      },
    };
    const foe = await this.sand.begin(foes[day % foes.length]!, player.level, ended, condemned);
    if (foe) hudText(t('arena.ladder.begins', { name: this.#billing(foe) }));
    else over();
  }

  /** How the house announces an opponent. People are sentenced as the player is, some of them with their band. */
  #billing(foe: Foe): string {
    const { careerIndex, gender, name } = foe.entity;
    if (!isHumanFoe(careerIndex)) return nameOf('foe', name);
    const random = this.fights.stage?.random ?? Math.random;
    const who = drawName('breton', gender, random);
    this.#condemned.set(foe, { name: who, about: t('arena.pit.label') });
    if (random() < 0.5) return withMore(who, t('arena.condemned'));
    return t('arena.condemnedBilling', {
      who,
      band: t(`band.name.${rollBetween(random, 0, BAND_NAMES - 1)}`),
    });
  }

  #release(term: PitTerm): void {
    this.term = null;
    const free = endTerm(this.world.player, term);
    recordRelease(this.world.player, term.region, this.#now);
    hudText(t(free ? 'arena.pit.free' : 'arena.pit.served'));
    hudText(t('arena.pit.returned'));
    // Sentences end at midnight, and a door stays as it was left: by day, the next convict would be locked in.
    this.keepers.letOut();
    void this.world.controller.leave();
  }

  /** Called when the player has left the arena. */
  leave(): void {
    this.#posted = false;
    this.#open = true;
  }
}
