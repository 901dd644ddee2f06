/** Guards and court: crimes that were seen, arrests, and sentences. */

import { GAME_SECONDS_PER_SECOND, MINUTES_PER_DAY } from '../../core/clock';
import { lookOfPicture, PEOPLE } from '../../core/codes/people';
import { BUILDING, isTown } from '../../core/codes/places';
import { SOUND } from '../../core/codes/sounds';
import { PEOPLE_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import { ISLANDS, nameOfRegionNumber } from '../../land/places/placeNames';
import { uncoated } from '../../life/towns/coats';
import { getOutOfPractice } from '../../rules/character/practise';
import { skillName } from '../../rules/character/skills';
import { heal, restoreFatigue, restoreMagicka } from '../../rules/character/vitals';
import {
  banishedFor,
  believedChance,
  buyPardon,
  charge,
  crimeName,
  endBanishments,
  GRACE_HOURS,
  hasPromised,
  hearCourt,
  isWanted,
  legalWord,
  mayChallenge,
  PROVEN_CRIMES,
  pardonPrice,
  promiseToLeave,
  recordChallenge,
  recordRelease,
  sentenceAfter,
  sentenceFor,
  settle,
  silenceWitness,
  standingIn,
  type Verdict,
} from '../../rules/law/law';
import { endLastingDamage } from '../../rules/magic/activeEffects';
import { racialSuppressCrime } from '../../rules/magic/lycanthropy';
import { pay } from '../../rules/shops/services';
import type { Creature } from '../../scenes/people/creatures';
import { saveGame } from '../../systems/saves/saveGame';
import { withNote } from '../../text/compose';
import { listText, t } from '../../text/textManager';
import type { LawLine } from '../../ui/character/sheetHost';
import { showCutscene } from '../../ui/journal/cutscene';
import { hudText, messageBox } from '../../ui/notify';
import type { PlayerLife } from '../character/playerLife';
import type { Company } from '../company/company';
import { type Arena, revive } from '../fights/arena/arena';
import type { Fights } from '../fights/fights';
import { beforeBuilding, beforeTown } from '../landings';
import { mayInterrupt } from '../mayInterrupt';
import { passSheltered } from '../travel/journeyTime';
import type { WorldRuntime } from '../worldRuntime';
import { isHunted } from './nightWatch';
import { hasSight, isDeathSeen, isVisible } from './onlookers';

/**
 * Seconds that a guard must see a wanted player before stopping them, and the greatest distance in metres.
 */
const NOTICE_DELAY_S = 3;
const HALT_DISTANCE = 16;
const HUNTERS = 2;
/** Seconds without a guard who sees the player, after which they have escaped. */
const LOST_AFTER_S = 6;
/** Game minutes for which guards who were called wait for the player in the street. */
const CALLED_MINUTES = 60;
/** Least days of a sentence after a defeat by the watch. */
const DEFEAT_DAYS = 4;
/** Seconds between checks for guards near the player. */
const CHECK_INTERVAL_S = 1;

const portrait = (look: (typeof PEOPLE)[number]) => ({
  archive: PEOPLE_ARCHIVE,
  record: PEOPLE.indexOf(look),
});

/** Shows a scene in court. Returns the index of the choice, or -1 if the player has died or leaves the game. */
const inCourt = (
  said: string,
  choices: readonly string[],
  mustChoose = choices.length > 1,
): Promise<number> =>
  showCutscene({
    title: t('law.court'),
    rows: [said],
    picture: portrait('nobleWoman'),
    choices,
    mustChoose,
  });

/** How a sentence ended. In the pit it has only begun. */
type Served = 'paid' | 'pit' | 'cell';

export class Law {
  #noticed = 0;
  #sinceLook = 0;
  #busy = false;
  /** Seconds for which no guard has seen the player whom they hunt; null without a hunt. */
  #hunted: number | null = null;
  /** Game minute until which called guards wait. */
  #calledUntil = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly arena: Arena,
    private readonly company: Pick<Company, 'helpAllUp'>,
  ) {
    const { events } = world;
    world.talk.begins.answer('law', ({ flat, position }) => {
      const look = lookOfPicture(uncoated(flat.archive).archive, flat.record);
      if (!look?.startsWith('guard') || !this.#isSought || world.combat.inBattle()) return null;
      this.#halt(position);
      return true;
    });
    // In the shared world, their friends' journeys go on during the trial.
    world.doors.barredIn.answer('law', () => (this.#busy ? t('law.halt') : null));
    world.combat.savedFromDeath.answer('law', () => {
      if (fights.lastStruckBy?.owner !== 'watch') return null;
      this.#busy = true;
      void this.#seize().finally(() => {
        this.#busy = false;
      });
      return true;
    });
    // Others who fight as knights may have come for the player.
    world.combat.foeCall.answer('law', ({ owner }) =>
      owner === 'watch' || owner === 'keeper' ? { name: t('law.guard'), about: '' } : null,
    );
    this.#undo = [
      events.crime.on((crime, region = this.#region) => this.#charge(crime, region)),
      events.foeStruck.on((fighter) => {
        const foe = fights.stage?.foes.find(({ ai }) => ai === fighter);
        // Of all guards, only those who help the player are not saved. Hitting others is self-defence: they attack first.
        const hasHelped = foe?.owner === 'watch' && !foe.saved;
        // Only the first blow counts.
        const isCharged = standingIn(world.player, this.#region).charges.length > 0;
        if (hasHelped && !foe.dead && !isCharged) this.#charge('Assault', this.#region);
      }),
      events.foeDied.on(({ owner, feet }, byPlayer) => {
        if (!byPlayer || owner !== 'watch') return;
        // The guard himself has reported the blow that began the fight.
        if (isDeathSeen(world, feet, fights.stage?.foes)) this.#charge('Murder', this.#region);
        else silenceWitness(world.player, this.#region, 'Assault');
      }),
      events.watchCalled.on(() => {
        this.#calledUntil = world.clock.ownMinutes + CALLED_MINUTES;
      }),
      // They wait in this town only.
      world.departing.on(() => {
        this.#calledUntil = 0;
      }),
      world.played.on((seconds) => this.#update(seconds)),
    ];
  }

  get #region(): number {
    const { x, y } = this.world.streamer.current;
    return this.world.data.maps.getRegionIndex(x, y) ?? ISLANDS;
  }

  #regionName(region: number): string {
    return nameOfRegionNumber(this.world.data.maps, region);
  }

  #charge(crime: string, region: number): void {
    const { player } = this.world;
    const isProven = PROVEN_CRIMES.includes(crime);
    // Nobody recognises the beast, but the court knows who is missing from a cell or owes a bank.
    if ((racialSuppressCrime(player) && !isProven) || !charge(player, region, crime)) return;
    // The code that reports the others also notifies the player.
    if (!isProven) hudText(t('law.seen', { crime: crimeName(crime) }));
  }

  #update(passed: number): void {
    this.#sinceLook += passed;
    if (this.#sinceLook < CHECK_INTERVAL_S) return;
    const seconds = this.#sinceLook;
    this.#sinceLook = 0;
    this.#updateHunt(seconds);
    const { world } = this;
    for (const region of endBanishments(world.player, world.clock.ownMinutes))
      hudText(t('law.readmitted', { region: this.#regionName(region) }));
    const isSought =
      this.#isSought &&
      isVisible(world.player) &&
      mayChallenge(world.player, this.#region, world.clock.ownMinutes);
    const isAwaited = world.clock.ownMinutes < this.#calledUntil;
    const guardAt = isSought ? (this.#guardNear()?.feet ?? (isAwaited ? world.body.pos : null)) : null;
    this.#noticed = guardAt ? this.#noticed + seconds : 0;
    if (!guardAt) return;
    if (this.#noticed >= NOTICE_DELAY_S && mayInterrupt(world)) this.#halt(guardAt);
  }

  /** Whether guards in the street stop the player. */
  get #isSought(): boolean {
    const { player, clock, controller } = this.world;
    const type = this.world.townHere()?.plan.location.mapTableData.locationType;
    return (
      controller.mode === 'exterior' &&
      isTown(type) &&
      !this.#busy &&
      // The watch waits until a beast is a person again.
      !racialSuppressCrime(player) &&
      isWanted(player, this.#region, clock.ownMinutes)
    );
  }

  #halt(guardAt: Vec3): void {
    const { world } = this;
    this.#noticed = 0;
    recordChallenge(world.player, this.#region, world.clock.ownMinutes);
    this.#busy = true;
    this.#calledUntil = 0;
    world.playAt(SOUND.Halt, guardAt);
    void this.#arrest().finally(() => {
      this.#busy = false;
    });
  }

  /** A guard near the player with a clear line of sight. */
  #guardNear(): Creature | null {
    const { body, controller } = this.world;
    const { creatures, collider } = controller.scene.stage;
    const guards = creatures.near(body.pos, HALT_DISTANCE).filter(({ takesArms }) => takesArms);
    return guards.find(({ feet }) => hasSight(collider, body.eye, feet)) ?? null;
  }

  /** A guard stops the player. */
  async #arrest(): Promise<void> {
    const { player, clock } = this.world;
    const region = this.#region;
    const title = t('law.halt');
    if (standingIn(player, region).charges.length > 0) {
      const known = { crimes: this.#chargesIn(region), region: this.#regionName(region) };
      const buttons = [t('law.resist'), t('law.run'), t('law.come')];
      const question = { title, buttons, destroys: true, mustChoose: true };
      const answer = buttons[await messageBox(t('law.wanted', known), question)];
      // The box also closes when the player dies, is moved elsewhere or leaves the game. That must not lead to a trial.
      if (answer === undefined) return;
      if (answer === t('law.resist')) this.#resist(region);
      else if (answer === t('law.run')) this.#escape(region);
      else await this.#court(region);
      return;
    }
    const now = clock.ownMinutes;
    const gold = pardonPrice(player, region, now);
    const days = banishedFor(player, region, now);
    // A player who has promised to leave and is still here must go to court.
    const isLiar = hasPromised(player, region);
    const goes = isLiar ? t('law.come') : withNote(t('law.leave'), t('rest.takes', { n: GRACE_HOURS }));
    const text = t(isLiar ? 'law.promised' : 'law.banished', { region: this.#regionName(region), days });
    const pardon = player.gold >= gold ? [t('law.pardon', { gold })] : [];
    const buttons = [...pardon, t('law.resist'), t('law.run'), goes];
    const destroys = player.gold < gold;
    const answer = buttons[await messageBox(text, { title, buttons, destroys, mustChoose: true })];
    if (answer === undefined) return;
    if (answer === t('law.resist')) this.#resist(region);
    else if (answer === t('law.run')) this.#escape(region);
    else if (answer !== goes) {
      if (buyPardon(player, region, now)) hudText(t('law.readmitted', { region: this.#regionName(region) }));
    } else if (!isLiar) promiseToLeave(player, region, now);
    else {
      this.#charge('Trespassing', region);
      await this.#court(region);
    }
  }

  /** Entries for the character sheet: standing with the law in each region, the current one first. */
  lines(): readonly LawLine[] {
    const { player, clock } = this.world;
    const here = this.#region;
    const known = Object.keys(player.legal ?? {}).map(Number);
    // On the open sea there is no law.
    const first = here !== ISLANDS || known.includes(here) ? [here] : [];
    return [...first, ...known.filter((region) => region !== here)].map((region) => {
      const { reputation, charges } = standingIn(player, region);
      const days = banishedFor(player, region, clock.ownMinutes);
      const notes = [
        ...(charges.length > 0 ? [t('pause.law.known', { gold: sentenceFor(player, region).gold })] : []),
        ...(days > 0 ? [this.#penance(region, days)] : []),
      ];
      return { region: this.#regionName(region), word: t(`law.word.${legalWord(reputation)}`), notes };
    });
  }

  /**
   * The time of a banishment and the price of a pardon. In the shared world also the hours of play that it
   * takes.
   */
  #penance(region: number, days: number): string {
    const gold = pardonPrice(this.world.player, region, this.world.clock.ownMinutes);
    if (!saveGame.usesExternalStore) return t('pause.law.banishedDays', { days, gold });
    const hours = Math.ceil((days * 24) / GAME_SECONDS_PER_SECOND);
    return t('pause.law.banishedDaysReal', { days, gold, real: t('rest.takes', { n: hours }) });
  }

  #chargesIn(region: number): string {
    const { charges } = standingIn(this.world.player, region);
    return listText([...new Set(charges)].map(crimeName));
  }

  #resist(region: number): void {
    const { arm } = this.fights.weapon;
    if (!arm.drawn) arm.toggle();
    this.#escape(region);
  }

  /** The watch hunts the player. */
  #escape(region: number): void {
    this.#charge('Resisting', region);
    void this.fights.hunt(HUNTERS).then(() => {
      this.#hunted = 0;
    });
  }

  /** Tells the player when no guard is after them any more. */
  #updateHunt(seconds: number): void {
    const { enemiesNearby } = this.fights;
    // A hunt from before the game was loaded goes on.
    if (enemiesNearby && isHunted(this.fights)) this.#hunted = 0;
    if (this.#hunted === null) return;
    this.#hunted = enemiesNearby ? 0 : this.#hunted + seconds;
    if (this.#hunted < LOST_AFTER_S) return;
    this.#hunted = null;
    // If the player is in a house, they do not wait outside.
    this.fights.removeAbsentFoes(({ owner }) => owner === 'watch');
    const { player, clock } = this.world;
    // Guards who fought a beast, or died unseen, have told nobody whom to look for.
    if (isWanted(player, this.#region, clock.ownMinutes)) hudText(t('law.escaped'));
  }

  /** The watch has beaten the player. There is no trial: the sentence is the pit, or a cell in towns without an arena. */
  async #seize(): Promise<void> {
    const { player, clock } = this.world;
    const region = this.#region;
    revive(player);
    const verdict = hearCourt(player, region, 'guilty', clock.ownMinutes, Math.random);
    const days = Math.max(DEFEAT_DAYS, verdict.days) + this.arena.daysOwed;
    this.#disarm();
    const isInPit = this.arena.isHere && (await this.arena.sentence(days));
    if (!isInPit) await this.#sitOut(days);
    await this.#dismiss(region, verdict, isInPit ? 'pit' : 'cell');
  }

  /** The watch has the player, and hunts them no longer. It does not let their wounded companions die. */
  #disarm(): void {
    this.#hunted = null;
    this.world.events.arrested.emit();
    this.company.helpAllUp();
    this.fights.dismissWatch();
    this.fights.weapon.arm.sheathe();
  }

  async #court(region: number): Promise<void> {
    const { player, clock } = this.world;
    this.#disarm();
    const { gold, days } = sentenceFor(player, region);
    const told = { region: this.#regionName(region), crimes: this.#chargesIn(region), gold, days };
    const chance = believedChance(player, region);
    const admitted = t('trade.price', { gold: sentenceAfter(player, region, 'guilty').gold });
    const buttons = [withNote(t('law.guilty'), admitted), t('law.notGuilty', { chance })];
    const answer = await inCourt(t('law.charges', told), buttons);
    if (answer < 0) return;
    const plea = answer === 0 ? 'guilty' : 'notGuilty';
    const verdict = hearCourt(player, region, plea, clock.ownMinutes, Math.random);
    if (verdict.kind === 'free') {
      await inCourt(t('law.free'), [t('law.go')]);
      return;
    }
    const served = await this.#serve(verdict);
    if (served) await this.#dismiss(region, verdict, served);
  }

  /** The player has died or left the game, which closes the scene in the cell, too. */
  get #isGone(): boolean {
    return this.world.life.over || this.world.combat.isPlayerDown();
  }

  /** After the sentence: the player may be banished, and comes out of the cell if they were in one. */
  async #dismiss(region: number, verdict: Verdict, served: Served): Promise<void> {
    if (this.#isGone) return;
    const { player, clock } = this.world;
    settle(player, region, verdict, clock.ownMinutes);
    if (verdict.banished) {
      const gone = { region: this.#regionName(region), days: banishedFor(player, region, clock.ownMinutes) };
      // The days in the pit are still to come.
      if (served === 'pit') hudText(t('law.banishedFromPit', gone));
      else await inCourt(t('law.banished', gone), [t('law.go')]);
    }
    if (served !== 'cell' || this.#isGone) return;
    const { data, streamer } = this.world;
    const court = [data, streamer.current] as const;
    await this.world.moveTo(
      verdict.banished ? beforeTown(...court) : beforeBuilding(...court, BUILDING.Palace),
    );
  }

  /** The player pays or serves their sentence. Null if they have died or leave the game first. */
  async #serve({ gold, days }: Verdict): Promise<Served | null> {
    const { player } = this.world;
    const inCell = t('law.cell', { days });
    const inPit = t('law.pit', { days });
    const buttons = [
      ...(player.gold >= gold ? [t('law.pay', { gold })] : []),
      ...(this.arena.isHere ? [inPit] : []),
      inCell,
    ];
    const answer = buttons[await inCourt(t('law.sentence', { gold, days }), buttons, true)];
    // The charges stay, so the watch comes for them again.
    if (answer === undefined) return null;
    if (answer === inPit && (await this.arena.sentence(days))) return 'pit';
    if (answer !== inCell && answer !== inPit && pay(player, gold)) return 'paid';
    await this.#sitOut(days);
    return 'cell';
  }

  async #sitOut(days: number): Promise<void> {
    const { player, clock } = this.world;
    // Those who came along poisoned must not die in the cell. In the shared world, time passes during the scene.
    endLastingDamage(player);
    heal(player, player.maxHealth);
    restoreFatigue(player, player.maxFatigue);
    restoreMagicka(player, player.maxMagicka);
    const rusty = getOutOfPractice(player, days).map(skillName);
    const rows = [
      t('law.inCell'),
      ...(rusty.length > 0 ? [t('law.rusty', { skills: rusty })] : []),
      t('law.released', { days }),
    ];
    await showCutscene({
      title: t('law.inCellTitle'),
      rows,
      picture: portrait('guardMan'),
      choices: [t('law.go')],
    });
    if (this.#isGone) return;
    // The player has eaten and slept in the cell.
    passSheltered(this.world, this.life, days * MINUTES_PER_DAY, true);
    recordRelease(player, this.#region, clock.ownMinutes);
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
