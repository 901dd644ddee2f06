/** Raids on the town that the player is in: the watch fights, the people run, and every blow counts. */

import { GAME_SECONDS_PER_SECOND } from '../../core/clock';
import { LOCATION } from '../../core/codes/places';
import { SOUND } from '../../core/codes/sounds';
import { Emitter } from '../../core/emitter';
import { clamp } from '../../core/maths/scalar';
import { pick } from '../../core/random';
import { isRecord, type SaveSection } from '../../core/saveSection';
import { RAIDERS, type Raid, type RaidEntry, raidOn } from '../../life/events/raidingParties';
import { createFoe } from '../../rules/foes/createFoe';
import { changeLegalReputation } from '../../rules/law/law';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const TOWNS: readonly number[] = [LOCATION.City, LOCATION.Hamlet, LOCATION.Village];
const RAIDER_KEY = 'raid:';
/** Real seconds between two looks around. */
const EVERY = 1.2;
/** Raiders in the streets around the player at a time: more for whoever can bear more. */
const FEWEST = 2;
const MOST = 6;
const GUARDS = 3;
/** Nobody sets upon a town for the sake of whoever has just crawled out of a cellar. */
const LEAST_LEVEL = 2;
/** Metres around a raider in which people run for their doors. */
const FEAR = 22;
/** Map pixels around in which one hears of a raid. */
const HEARD = 10;
/** What a town gives for its freedom, with each level of whoever won it. */
const REWARD = 60;
const REWARD_PER_LEVEL = 25;
const THANKS = 6;

export class Raids {
  /** How many have been beaten in each raid; null once the town is free. */
  readonly #beaten = new Map<string, number | null>();
  /** How many others say that they have beaten, by their name in the session. */
  readonly #byOthers = new Map<string, RaidEntry>();
  /** Told after each one that falls to the player's side. */
  readonly counted = new Emitter<[raid: RaidEntry]>();
  /** The raid that the player is in. */
  #raid: Raid | null = null;
  #come = 0;
  #coming = false;
  #left = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { hooks, played } = world;
    const { rumour } = hooks;
    hooks.rumour = () => this.#rumour() ?? rumour();
    this.#undo = [
      played.on((seconds) => this.#update(seconds)),
      hooks.foeDied.on((foe) => this.#fallen(foe)),
    ];
  }

  get section(): SaveSection {
    return {
      key: 'raids',
      write: () => Object.fromEntries(this.#beaten),
      load: (raw) => {
        this.#beaten.clear();
        this.#raid = null;
        if (!isRecord(raw)) return;
        for (const [key, beaten] of Object.entries(raw)) {
          if (typeof beaten === 'number' || beaten === null) this.#beaten.set(key, beaten);
        }
      },
    };
  }

  // --- When there is one

  /** The raid on the town at hand, while it lasts and the town is not free. */
  #here(): Raid | null {
    const { world } = this;
    const town = world.location()?.mapTableData;
    if (!town || !TOWNS.includes(town.locationType) || world.player.level < LEAST_LEVEL) return null;
    const minutes = world.clock.skyMinutes;
    const raid = raidOn(town.mapId, minutes);
    if (!raid || minutes < raid.begins || minutes >= raid.ends) return null;
    return this.#beaten.get(raid.key) === null ? null : raid;
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    const raid = this.#here();
    if (raid?.key !== this.#raid?.key) {
      if (raid) this.#begin(raid);
      else this.#end();
    }
    const { stage } = this.fights;
    if (!raid || !stage || this.world.controller.mode !== 'exterior') return;
    const raiders = this.#raiders();
    this.#frighten(raiders);
    const most = clamp(FEWEST + Math.floor(this.world.player.level / 3), FEWEST, MOST);
    const toCome = this.#leftOf(raid);
    if (raiders.length < Math.min(most, toCome)) void this.#send(raid);
    void this.fights.rally(GUARDS);
  }

  #begin(raid: Raid): void {
    this.#raid = raid;
    this.#byOthers.clear();
    if (!this.#beaten.has(raid.key)) this.#beaten.set(raid.key, 0);
    this.world.playAt(SOUND.Halt, this.world.body.eye);
    hudText(t(`raid.begins.${raid.kind}`, { town: this.world.location()?.name ?? '' }));
  }

  /** The player has left them to it, or their time is up. */
  #end(): void {
    const raid = this.#raid;
    this.#raid = null;
    if (!raid || this.world.clock.skyMinutes < raid.ends || this.#beaten.get(raid.key) === null) return;
    hudText(t('raid.over'));
    this.#withdraw();
  }

  #raiders(): readonly Foe[] {
    return (this.fights.stage?.foes ?? []).filter(({ key, dead }) => !dead && key.startsWith(RAIDER_KEY));
  }

  #withdraw(): void {
    for (const { ai } of this.#raiders()) ai.leave(this.fights.player);
  }

  async #send({ kind }: Raid): Promise<void> {
    const { stage } = this.fights;
    if (this.#coming || !stage) return;
    this.#coming = true;
    try {
      const id = pick(stage.random, RAIDERS[kind]);
      await stage.prepare([id]);
      const spot = stage.closed ? null : this.fights.cornerNear();
      if (!spot) return;
      const [x, , z] = this.world.body.pos;
      const yaw = Math.atan2(x - spot[0], z - spot[2]);
      const entity = createFoe(id, this.world.player.level, stage.random);
      const foe = stage.add(entity, spot, yaw, `${RAIDER_KEY}${this.#come++}_${stage.foes.length}`);
      foe.ai.struckBy(this.fights.player, 0, stage);
    } finally {
      this.#coming = false;
    }
  }

  #frighten(raiders: readonly Foe[]): void {
    for (const creature of this.world.controller.scene.stage.creatures.all) {
      const { feet, living, dead } = creature;
      if (!living || dead) continue;
      const isNear = raiders.some((foe) => Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]) < FEAR);
      if (isNear) creature.struck?.(false);
    }
  }

  // --- How it ends

  #fallen({ key }: Foe): void {
    const raid = this.#raid;
    if (!raid || !key.startsWith(RAIDER_KEY) || this.#beaten.get(raid.key) === null) return;
    const n = (this.#beaten.get(raid.key) ?? 0) + 1;
    this.#beaten.set(raid.key, n);
    const minutes = this.world.clock.skyMinutes - raid.begins;
    this.counted.emit({ key: raid.key, n, age: Math.round((minutes * 60_000) / GAME_SECONDS_PER_SECOND) });
    this.#count(raid);
  }

  /** Others fight the same raiders elsewhere in the town, and theirs count for all. */
  hear(from: string, raids: readonly RaidEntry[]): void {
    for (const entry of raids) {
      if (entry.key !== this.#raid?.key || entry.n <= (this.#byOthers.get(from)?.n ?? 0)) continue;
      this.#byOthers.set(from, entry);
      this.#count(this.#raid);
    }
  }

  #leftOf({ key, strength }: Raid): number {
    let left = strength - (this.#beaten.get(key) ?? 0);
    for (const entry of this.#byOthers.values()) if (entry.key === key) left -= entry.n;
    return left;
  }

  #count(raid: Raid): void {
    if (this.#beaten.get(raid.key) === null) return;
    const left = this.#leftOf(raid);
    if (left <= 0) this.#free(raid);
    else if (left % 5 === 0) hudText(t('raid.left', { left }));
  }

  #free(raid: Raid): void {
    this.#beaten.set(raid.key, null);
    this.#withdraw();
    const { player, streamer, data } = this.world;
    const gold = REWARD + REWARD_PER_LEVEL * player.level;
    player.gold += gold;
    const commoners = clamp((player.reputation?.commoners ?? 0) + THANKS, -100, 100);
    player.reputation = { ...player.reputation, commoners };
    const { x, y } = streamer.current;
    changeLegalReputation(player, data.maps.getRegionIndex(x, y) ?? -1, THANKS);
    hudText(t('raid.free', { town: this.world.location()?.name ?? '', gold }));
  }

  /** People fear for a town that is raided today, and say when. */
  #rumour(): string | null {
    const { clock, streamer, data, player } = this.world;
    if (player.level < LEAST_LEVEL) return null;
    const { x, y } = streamer.current;
    for (let py = y - HEARD; py <= y + HEARD; py++) {
      for (let px = x - HEARD; px <= x + HEARD; px++) {
        const at = data.maps.locationAt(px, py);
        const town = at && data.maps.getLocation(at.region, at.location);
        if (!town || !TOWNS.includes(town.mapTableData.locationType)) continue;
        const raid = raidOn(town.mapTableData.mapId, clock.skyMinutes);
        if (!raid || clock.skyMinutes >= raid.ends || this.#beaten.get(raid.key) === null) continue;
        const hour = Math.floor((raid.begins % 1440) / 60);
        return clock.skyMinutes < raid.begins
          ? t('raid.rumour', { town: town.name, hour })
          : t('raid.rumourNow', { town: town.name });
      }
    }
    return null;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
