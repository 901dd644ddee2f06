/**
 * Raids on the town that the player is in. The watch fights, people flee, and each fallen raider counts for
 * all players.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { isTown } from '../../core/codes/places';
import { SOUND } from '../../core/codes/sounds';
import { Emitter } from '../../core/emitter';
import { clamp } from '../../core/maths/scalar';
import { lwRng, pickOf } from '../../core/maths/seed';
import { pick, type RandomSource } from '../../core/random';
import { refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { nameOfPlace } from '../../land/places/placeNames';
import { RAIDERS, type Raid, type RaidEntry, raidCalled, raidOn } from '../../life/events/raidingParties';
import { createRaider } from '../../rules/foes/encounters';
import { changeSocialReputation } from '../../rules/guilds/factions';
import { changeLegalReputation } from '../../rules/law/law';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import { IN_A_HURRY } from '../../rules/travel/journey';
import type { Foe } from '../../scenes/foes/foe';
import { CHEST_RECORD } from '../../scenes/foes/itemPiles';
import type { Creature } from '../../scenes/people/creatures';
import { isActive } from '../../systems/settings/modSettings';
import { t, tAny } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Supplies } from '../crafts/boards';
import type { Fights } from '../fights/fights';
import type { Duty } from '../subjects/hud';
import { planFromHere } from '../travel/journeyTime';
import type { WorldRuntime } from '../worldRuntime';
import { type OpenFires, SMOKE } from './openFires';

/** Real seconds between checks. */
const CHECK_INTERVAL_S = 1.2;
/**
 * Raiders around the player at a time; their number grows with the player's level. Then the guards who help,
 * and the least level of the player for a raid.
 */
const MIN_RAIDERS = 2;
const MAX_RAIDERS = 6;
const GUARDS = 3;
const MIN_LEVEL = 2;
/** Metres around a raider in which people run for their doors. */
const FEAR_DISTANCE = 90;
/** Number of houses that burn: MIN_FIRES, and one in HOUSES_PER_FIRE. Then metres from the ground to their smoke. */
const MIN_FIRES = 2;
const HOUSES_PER_FIRE = 12;
const ROOF_HEIGHT = 5;
/** Metres from the player to the bell. */
const BELL_DISTANCE = 65;
const SPOILS_ASIDE_M = 0.8;
/** Real seconds between strokes of the bell. */
const BELL_INTERVAL_S = 4.8;
/** Real seconds after which players who have come to the town later get the count. */
const RETELL_INTERVAL_S = 10;
/** Map pixels within which people talk about a raid. */
const RUMOUR_DISTANCE = 10;
/** Days for which people speak of a raid on their town. */
const AFTERMATH_DAYS = 7;
/** Gold for freeing a town, and gold per level of the player; then the gain in reputation. */
const REWARD = 60;
const REWARD_PER_LEVEL = 25;
const REWARD_REPUTATION = 6;

/** Keyed by raid: raiders beaten, or null once the town is free. */
const SAVED = savedForm('raids', book(v.nullable(v.number()), 1000));

export class Raids {
  /** Raiders beaten by this player, per raid; null once the town is free. */
  readonly #beaten = new Map<string, number | null>();
  /** The latest count of each other player, keyed by their name in the session. */
  readonly #byOthers = new Map<string, RaidEntry>();
  /** Fires after each raider that this player has beaten, and once the town is free. */
  readonly counted = new Emitter<[raid: RaidEntry]>();
  /** The current raid, and the last one that the player was in. */
  #raid: Raid | null = null;
  #latest: Raid | null = null;
  #loading = false;
  #putOut: (() => void) | null = null;
  #untilStroke = 0;
  #left = 0;
  #untilTold = 0;
  /** Minute from which an event called in the shared world has every town raided. */
  #calledAt: number | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly fires: OpenFires,
    private readonly supplies: Pick<Supplies, 'moreGuards'>,
  ) {
    const { hud, played, talk, events } = world;
    talk.rumour.answer('raids', (random) => this.#rumour(random));
    hud.duty.answer('raid', () => this.#duty());
    world.combat.clearsStreets.answer('raids', () => this.#raid !== null);
    this.#undo = [
      played.on((seconds) => this.#update(seconds)),
      // Spared raiders were counted already.
      events.foeDied.on((foe, isByPlayer) => foe.stance !== 'leaves' && this.#onFoeBeaten(foe, isByPlayer)),
      events.foeSpared.on((foe) => this.#onFoeBeaten(foe, true)),
    ];
  }

  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#beaten),
    load: (beaten) => {
      refill(this.#beaten, Object.entries(beaten));
      this.#raid = null;
    },
  });

  // --- The current raid

  /** Whether raids are on. The setting does not apply in the shared world. */
  #isEnabled(): boolean {
    return this.world.sharesLand || isActive('worldEventsRaidingParties');
  }

  /** Beginners get no raids of their own, but may help others in theirs. */
  get #isSpared(): boolean {
    return this.world.player.level < MIN_LEVEL && this.#calledAt === null;
  }

  #isFoughtByOthers({ key }: Raid): boolean {
    return [...this.#byOthers.values()].some((entry) => entry.key === key);
  }

  /** The raid on the current town, while it lasts and the town is not free. */
  #currentRaid(): Raid | null {
    const { world } = this;
    const town = world.location()?.mapTableData;
    if (!town || !isTown(town.locationType) || !this.#isEnabled()) return null;
    const { worldMinutes: minutes, worldPace } = world.clock;
    const raid =
      this.#calledAt === null
        ? raidOn(town.mapId, minutes, worldPace)
        : raidCalled(town.mapId, this.#calledAt, worldPace);
    if (!raid || minutes < raid.begins || minutes >= raid.ends) return null;
    if (this.#isSpared && !this.#isFoughtByOthers(raid)) return null;
    return this.#beaten.get(raid.key) === null ? null : raid;
  }

  #update(seconds: number): void {
    this.#updateAlarm(seconds);
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    this.#untilTold -= CHECK_INTERVAL_S;
    if (this.#untilTold <= 0) this.resendCount();
    const raid = this.#currentRaid();
    if (raid?.key !== this.#raid?.key) {
      if (raid) this.#begin(raid);
      else this.#end();
    }
    const { stage, isPeopled } = this.fights;
    // After loading a game or leaving a house, the raiders of the save come first. Others would be too many.
    if (!raid || !stage || !isPeopled || this.world.controller.mode !== 'exterior') return;
    const raiders = this.#raiders();
    this.#scarePeople(raiders);
    const most = clamp(MIN_RAIDERS + Math.floor(this.world.player.level / 3), MIN_RAIDERS, MAX_RAIDERS);
    const toCome = this.#raidersLeft(raid);
    // Does not count raiders who have surrendered or were calmed.
    const fighting = raiders.filter(({ isHostile }) => isHostile).length;
    if (!this.#isSpared && fighting < Math.min(most, toCome)) void this.#addRaider(raid);
    void this.fights.rally(GUARDS + this.supplies.moreGuards());
  }

  #begin(raid: Raid): void {
    // Other players may have freed the town already.
    if (!this.#beaten.has(raid.key)) this.#beaten.set(raid.key, this.#raidersLeft(raid) > 0 ? 0 : null);
    if (this.#beaten.get(raid.key) === null) return;
    this.#raid = raid;
    this.#latest = raid;
    hudText(t(`raid.begins.${raid.kind}`, { town: nameOfPlace(this.world.location()) }));
    hudText(t('raid.bells'));
  }

  /** Roofs of the houses that burn, the same for all players. Empty until the town is loaded. */
  #burningRoofs({ key }: Raid): readonly Vec3[] {
    const { corner, plan } = this.world.townHere() ?? {};
    if (!corner || !plan) return [];
    const roofs = plan.blocks.flatMap(({ block, x, z }) =>
      block.buildings.map(
        ({ position }): Vec3 => [
          corner[0] + x + position[0],
          corner[1] + ROOF_HEIGHT,
          corner[2] + z + position[2],
        ],
      ),
    );
    const random = lwRng('burning', key);
    const fires = MIN_FIRES + Math.floor(roofs.length / HOUSES_PER_FIRE);
    return [...new Set(Array.from({ length: fires }, () => pickOf(random, roofs)))];
  }

  /** Smoke over the roofs and the bell, while the raid lasts. */
  #updateAlarm(seconds: number): void {
    const { controller, body } = this.world;
    if (!this.#raid || this.#beaten.get(this.#raid.key) === null || controller.mode !== 'exterior') {
      this.#putOut?.();
      this.#putOut = null;
      return;
    }
    const [x, y, z] = body.pos;
    if (!this.#putOut) {
      const roofs = this.#burningRoofs(this.#raid);
      if (roofs.length > 0) this.#putOut = this.fires.light(SMOKE, roofs);
    }
    this.#untilStroke -= seconds;
    if (this.#untilStroke > 0) return;
    this.#untilStroke = BELL_INTERVAL_S;
    this.world.playAt(SOUND.BellTower, [x, y + 25, z + BELL_DISTANCE], 0.8, 400);
  }

  /** The raid is over or was turned off, or the player has left the town, where the raiders stay. */
  #end(): void {
    const raid = this.#raid;
    this.#raid = null;
    if (!raid || this.#beaten.get(raid.key) === null) return;
    if (this.#isEnabled() && this.world.clock.worldMinutes < raid.ends) return;
    hudText(t('raid.over'));
    this.#sendRaidersAway();
  }

  #raiders(): readonly Foe[] {
    return (this.fights.stage?.foes ?? []).filter(({ owner, dead }) => !dead && owner === 'raid');
  }

  #sendRaidersAway(): void {
    for (const foe of this.#raiders()) foe.leaveForGood(this.fights.player);
    // The player may be in a house.
    this.fights.removeAbsentFoes(({ owner }) => owner === 'raid');
  }

  async #addRaider({ kind, key }: Raid): Promise<void> {
    const { stage } = this.fights;
    if (this.#loading || !stage) return;
    this.#loading = true;
    try {
      const id = pick(stage.random, RAIDERS[kind]);
      await stage.prepare([id]);
      // The town may have been freed while textures loaded.
      const isWanted = !stage.life.over && this.#currentRaid()?.key === key;
      const spot = isWanted ? this.fights.findHiddenSpot() : null;
      if (!spot) return;
      const [x, , z] = this.world.body.pos;
      const yaw = Math.atan2(x - spot[0], z - spot[2]);
      const entity = createRaider(id, this.world.player.level, stage.random);
      const foe = stage.add(entity, { feet: spot, yaw, owner: 'raid' });
      foe.ai.struckBy(this.fights.player, 0, stage);
    } finally {
      this.#loading = false;
    }
  }

  #scarePeople(raiders: readonly Foe[]): void {
    for (const creature of this.world.controller.scene.stage.creatures.all) {
      const { feet, living, dead } = creature;
      if (!living || dead) continue;
      const isNear = raiders.some(
        (foe) => Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]) < FEAR_DISTANCE,
      );
      if (isNear) creature.struck?.(false);
    }
  }

  /** Starts raids on all towns at this minute; null ends them. */
  setCalledAt(at: number | null): void {
    if (at === this.#calledAt) return;
    this.#calledAt = at;
    this.#sendRaidersAway();
  }

  // --- Counting the raiders beaten

  #onFoeBeaten({ owner, ai, feet }: Foe, isByPlayer: boolean): void {
    const raid = this.#raid;
    // If another player's game moves a raider, that game counts it.
    if (!raid || owner !== 'raid' || ai.seat !== null || this.#beaten.get(raid.key) === null) return;
    if (isByPlayer) this.#thank(feet);
    const n = (this.#beaten.get(raid.key) ?? 0) + 1;
    this.#beaten.set(raid.key, n);
    this.counted.emit(this.#entryOf(raid, n));
    this.#checkProgress(raid);
    if (this.#beaten.get(raid.key) === null) this.#leaveSpoils(feet);
  }

  /** What the raiders took from the houses lies beside the last of them. */
  #leaveSpoils([x, y, z]: Vec3): void {
    const { stage } = this.fights;
    if (!stage) return;
    const items = rollLoot('spoils', findFor(this.world.player), stage.random);
    stage.piles.seedPile(items, [x + SPOILS_ASIDE_M, y, z], {
      label: 'combat.spoils',
      record: CHEST_RECORD,
      noStore: true,
    });
  }

  /** The resident next to a raider who was beaten owes the player their life. */
  #thank([x, , z]: Vec3): void {
    const away = ({ feet }: Creature) => Math.hypot(feet[0] - x, feet[2] - z);
    const [saved] = this.world.controller.scene.stage.creatures.all
      .filter((creature) => creature.living && !creature.dead && away(creature) < FEAR_DISTANCE)
      .sort((a, b) => away(a) - away(b));
    if (saved?.living) saved.living.town.noteDeed('rescue', saved.living.res);
  }

  #entryOf({ key, begins }: Raid, n: number): RaidEntry {
    const { worldMinutes, worldPace } = this.world.clock;
    return { key, n, age: Math.round(((worldMinutes - begins) * 60_000) / worldPace) };
  }

  /** Sends the current count again, for players who have come since. */
  resendCount(): void {
    this.#untilTold = RETELL_INTERVAL_S;
    const raid = this.#latest;
    if (!raid || this.world.clock.worldMinutes >= raid.ends) return;
    const beaten = this.#beaten.get(raid.key);
    if (beaten !== 0) this.counted.emit(this.#entryOf(raid, beaten ?? raid.strength));
  }

  /** Applies another player's count. All raiders beaten in the town are added up. */
  applyCount(from: string, entry: RaidEntry): void {
    const known = this.#byOthers.get(from);
    if (known?.key === entry.key && entry.n <= known.n) return;
    this.#byOthers.set(from, entry);
    const raid = this.#raid;
    if (entry.key !== raid?.key) return;
    if (known?.key !== raid.key && entry.n >= raid.strength && this.#beaten.get(raid.key) === 0) {
      // It was over before the player came.
      this.#beaten.set(raid.key, null);
      this.#sendRaidersAway();
      hudText(t('raid.won'));
    } else this.#checkProgress(raid);
  }

  #raidersLeft({ key, strength }: Raid): number {
    let left = strength - (this.#beaten.get(key) ?? 0);
    for (const entry of this.#byOthers.values()) if (entry.key === key) left -= entry.n;
    return left;
  }

  #checkProgress(raid: Raid): void {
    if (this.#beaten.get(raid.key) === null) return;
    const left = this.#raidersLeft(raid);
    if (left <= 0) this.#freeTown(raid);
    else if (left % 5 === 0) hudText(t('raid.left', { left }));
  }

  #freeTown(raid: Raid): void {
    this.#beaten.set(raid.key, null);
    // Players who came during the raid may not know all that others had beaten before.
    this.counted.emit(this.#entryOf(raid, raid.strength));
    this.#sendRaidersAway();
    const { player, streamer, data } = this.world;
    const gold = REWARD + REWARD_PER_LEVEL * player.level;
    player.gold += gold;
    changeSocialReputation(player, 'commoners', REWARD_REPUTATION);
    const { x, y } = streamer.current;
    changeLegalReputation(player, data.maps.getRegionIndex(x, y) ?? -1, REWARD_REPUTATION);
    hudText(t('raid.free', { town: nameOfPlace(this.world.location()), gold }));
    this.world.events.townFreed.emit();
  }

  /** Quest hint during a raid. */
  #duty(): Duty | null {
    const raid = this.#raid;
    if (!raid || this.#beaten.get(raid.key) === null) return null;
    const task = t('raid.card.task', { left: this.#raidersLeft(raid) });
    return {
      name: t('raid.card', { town: nameOfPlace(this.world.location()) }),
      task,
      timeLeft: null,
      to: null,
    };
  }

  /** The last raid on the town that the player is in, as long as people speak of it. */
  #aftermath(random: RandomSource): string | null {
    const town = this.world.location()?.mapTableData;
    if (!town || !isTown(town.locationType)) return null;
    const { worldMinutes, worldPace } = this.world.clock;
    for (let days = 0; days < AFTERMATH_DAYS; days++) {
      const raid = raidOn(town.mapId, worldMinutes - days * MINUTES_PER_DAY, worldPace);
      if (!raid || worldMinutes < raid.ends) continue;
      return tAny(this.#beaten.get(raid.key) === null ? 'raid.after.freed' : 'raid.after', random, { days });
    }
    return null;
  }

  /** A rumour about a raid today on a town near by, or the last one here. */
  #rumour(random: RandomSource): string | null {
    if (!this.#isEnabled() || this.#isSpared) return null;
    const { world } = this;
    const { clock, streamer, data } = world;
    const { x, y } = streamer.current;
    for (let py = y - RUMOUR_DISTANCE; py <= y + RUMOUR_DISTANCE; py++) {
      for (let px = x - RUMOUR_DISTANCE; px <= x + RUMOUR_DISTANCE; px++) {
        const at = data.maps.locationAt(px, py);
        const town = at && data.maps.getLocation(at.region, at.location);
        if (!town || !isTown(town.mapTableData.locationType)) continue;
        const raid = raidOn(town.mapTableData.mapId, clock.worldMinutes, clock.worldPace);
        if (!raid || this.#beaten.get(raid.key) === null) continue;
        // A raid that the player could not reach in time is no news.
        const way = world.sharesLand ? 0 : planFromHere(world, { x: px, y: py }, IN_A_HURRY).minutes;
        if (clock.worldMinutes + way >= raid.ends) continue;
        const hour = Math.floor((raid.begins % 1440) / 60);
        const [far, here] =
          clock.worldMinutes < raid.begins
            ? (['rumour', 'rumourHere'] as const)
            : (['rumourNow', 'rumourNowHere'] as const);
        return tAny(`raid.${px === x && py === y ? here : far}`, random, { town: nameOfPlace(town), hour });
      }
    }
    return this.#aftermath(random);
  }

  end(): void {
    this.#putOut?.();
    for (const undo of this.#undo) undo();
  }
}
