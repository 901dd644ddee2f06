/** People and loot of camps, ruins and dens in the wilderness. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { pick, seededRandom } from '../../core/random';
import { refill, savedForm, section } from '../../core/saveSection';
import { book, list, moment, whole } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { type Band, folkOf } from '../../life/roads/hideouts';
import { createRaider } from '../../rules/foes/encounters';
import { containerName } from '../../rules/items/containerFlats';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList, countAll } from '../../rules/items/stacks';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import { WILD_KEY, type WildStage } from '../../scenes/exterior/wildStage';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { CHEST_RECORD, type PileWishes } from '../../scenes/foes/itemPiles';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { bandOfCamp, type HideoutCamps } from './hideoutCamps';
import { SiteWays } from './siteWays';

/** Distances in metres at which a site is filled, and beyond which it is emptied. */
const ADD_DISTANCE = 120;
const REMOVE_DISTANCE = 480;
/** Real seconds between checks. */
const CHECK_INTERVAL_S = 0.8;
/** Days until a robbed site is inhabited again. */
const EMPTY_DAYS = 30;
/** Replaces the number of items if the survivors of a robbed site are back, or if a foe there was spared. */
const ROBBED = -1;
/** People in a camp at level 0. One more is added for every two levels of the player. */
const MIN_BAND = 2;
/** Metres from a band's other loot to the chest with what it took from travellers. */
const SPOILS_ASIDE_M = 1.2;
/** Additional people in a fort. */
const GARRISON = 5;

/** Keyed by site. In world time, as bands change with it. */
const CLEARED = savedForm('wildLife', book(moment('worldMinutes'), 1000));
const LAID = savedForm('wildLoot', book(v.number(), 1000));
const SURVIVORS = savedForm('wildFolk', book(list(whole(0, 999), 40), 200));

export class WildLife {
  /** World minute at which each site was robbed. */
  readonly #cleared = new Map<string, number>();
  readonly #loading = new Set<string>();
  /** Number of items in each site's piles at first. */
  readonly #itemCounts = new Map<string, number>();
  /** Kinds of the people who were alive when the player left a robbed site. They are there at the next visit. */
  readonly #survivors = new Map<string, readonly number[]>();
  readonly #ways: SiteWays;
  #left = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly camps: Pick<HideoutCamps, 'bandKeys'>,
  ) {
    this.#ways = new SiteWays(world, fights.navigation);
    world.played.on((seconds) => this.#update(seconds));
    // They leave for good, without a body.
    world.events.foeSpared.on(({ owner, site }) => {
      if (owner === 'camp' && this.#itemCounts.has(site)) this.#itemCounts.set(site, ROBBED);
    });
  }

  readonly sections = [
    section(CLEARED, {
      write: () => Object.fromEntries(this.#cleared),
      load: (cleared) => refill(this.#cleared, Object.entries(cleared)),
    }),
    section(LAID, {
      write: () => Object.fromEntries(this.#itemCounts),
      load: (laid) => refill(this.#itemCounts, Object.entries(laid)),
    }),
    section(SURVIVORS, {
      write: () => Object.fromEntries(this.#survivors),
      load: (survivors) => refill(this.#survivors, Object.entries(survivors)),
    }),
  ];

  #update(seconds: number): void {
    this.#left -= seconds;
    const { stage, isPeopled } = this.fights;
    const { controller, streamer, body } = this.world;
    if (this.#left > 0 || !stage || !isPeopled || controller.mode !== 'exterior') return;
    this.#left = CHECK_INTERVAL_S;
    this.#leaveUnloaded(stage);
    let nearest: WildStage | null = null;
    let least = ADD_DISTANCE;
    for (const { wild } of streamer.loaded.values()) {
      if (!wild?.isWhole || wild.posts.length === 0) continue;
      const [x, , z] = wild.toScene(wild.posts[0]!.position);
      const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
      if (away < least && wild.posts.some(({ kind }) => kind === 'foe')) {
        nearest = wild;
        least = away;
      }
      if (away < ADD_DISTANCE) void this.#fillSite(wild, stage);
      else if (away > REMOVE_DISTANCE) this.#emptySite(wild.key, stage);
    }
    stage.ways = this.#ways.of(nearest);
  }

  /** Empties sites whose land is no longer loaded, for example after fast travel, and sites that were switched off. */
  #leaveUnloaded(stage: FightStage): void {
    const { loaded, current } = this.world.streamer;
    const sites = new Set([
      ...this.#itemCounts.keys(),
      ...stage.foes.filter(({ owner }) => owner === 'camp').map(({ site }) => site),
      ...[...stage.piles.all].map(({ owner }) => owner).filter((owner) => owner.startsWith(WILD_KEY)),
    ]);
    for (const site of sites) {
      const key = site.slice(WILD_KEY.length);
      const [x = 0, y = 0] = key.split(',').map(Number);
      const pixel = loaded.get(key);
      // After loading a game, the land beside the player's comes a little later.
      const isGone = Math.max(Math.abs(x - current.x), Math.abs(y - current.y)) > 1;
      if (pixel ? pixel.ground?.wild === null : isGone) this.#emptySite(site, stage);
    }
  }

  async #fillSite(wild: WildStage, stage: FightStage): Promise<void> {
    const { key, posts } = wild;
    const { player, clock } = this.world;
    const holders = bandOfCamp(this.world, wild);
    const [people, piles] = [peopleAt(key, stage), stage.piles.ofOwner(key)];
    // The people may be those of another player's game, and the loot still missing here.
    const isLaid = this.#itemCounts.has(key) || piles.length > 0;
    const isHeld = !this.#cleared.has(key) && isLaid && people.length + piles.length > 0;
    if (this.#loading.has(key) || isHeld) return;
    // Nobody is left here, and the player has taken everything.
    if (this.#itemCounts.has(key)) this.#emptySite(key, stage);
    const survivors = this.#isEmpty(wild, holders) ? (this.#survivors.get(key) ?? []) : null;
    if (survivors?.length === 0) return;
    // New inhabitants take what was left.
    if (!survivors) for (const pile of piles) stage.piles.removePile(pile);
    this.#cleared.delete(key);
    this.#survivors.delete(key);
    this.#loading.add(key);
    const random = seededRandom(Math.floor(clock.ownMinutes) + key.length);
    const band = MIN_BAND + (isFort(wild) ? GARRISON : 0) + Math.floor(player.level / 2);
    const folk = holders && folkOf(holders);
    const foes = posts
      .filter(({ kind }) => kind === 'foe' && this.world.wildsAreHeld)
      .map((post) => ({
        ...post,
        id: Number(pick<string | number>(random, folk ?? post.who)),
        dice: random(),
      }))
      .sort((a, b) => a.dice - b.dice)
      .slice(0, survivors?.length ?? band)
      // The leader is never a thrall: giants also keep orcs.
      .map((foe, index) => ({
        ...foe,
        id: survivors?.[index] ?? (index === 0 ? folk?.[0] : null) ?? foe.id,
      }));
    await stage.prepare(foes.map(({ id }) => id)).finally(() => this.#loading.delete(key));
    if (stage.life.over) return;
    const there = peopleAt(key, stage);
    const living = there.filter(({ dead }) => !dead);
    // A friend may have beaten them before the player came.
    const isBeaten = holders !== null && this.camps.bandKeys.looted.has(holders.key);
    if (there.length === 0 && !isBeaten && !this.world.combat.isPeopledByOthers.first(key)) {
      for (const { id, position } of foes) {
        const entity = createRaider(id, player.level, random);
        const yaw = random() * Math.PI * 2;
        living.push(stage.add(entity, { feet: wild.toScene(position), yaw, owner: 'camp', site: key }));
      }
    }
    if (survivors) {
      this.#itemCounts.set(key, ROBBED);
      return;
    }
    let laid = 0;
    const lay = (items: ItemRecord[], position: Vec3, name: string, wishes: PileWishes) => {
      laid += countAll(items);
      const pile = stage.piles.seedPile(items, wild.toScene(position), {
        key: `${key}/${name}`,
        owner: key,
        radius: 0.5,
        height: 0.8,
        noStore: true,
        ...wishes,
      });
      this.world.events.laid.emit(pile);
    };
    const find = findFor(player);
    const hoards = posts.filter(({ kind }) => kind === 'loot');
    for (const [index, { who, position, record }] of hoards.entries()) {
      const items = rollLoot(pick(random, who), find, random);
      const label = containerName({ archive: LOOT_ARCHIVE, record });
      // A band keeps only its chests in the camp, and carries the rest.
      if (record === CHEST_RECORD) lay(items, position, `pile${index}`, { label });
      else if (!holders) lay(items, position, `pile${index}`, { label, record });
      else if (living.length > 0) {
        const { loot } = pick(random, living);
        for (const item of items) addItemToList(loot, item);
      }
    }
    const [beside] = hoards;
    if (holders && beside) {
      const [x, y, z] = beside.position;
      const wanted: Vec3 = [x + SPOILS_ASIDE_M, y, z];
      const spoils = rollLoot(isFort(wild) ? 'hoard' : 'spoils', find, random);
      // A tent or a table may be there.
      const spot = wild.roomNear(wanted) ?? wanted;
      lay(spoils, spot, 'spoils', { label: 'combat.spoils', record: CHEST_RECORD });
    }
    this.#itemCounts.set(key, laid);
  }

  /**
   * Whether nobody lives at a robbed site. A camp stays empty until the band that fell there would have moved
   * on.
   */
  #isEmpty(wild: WildStage, holders: Band | null): boolean {
    const cleared = this.#cleared.get(wild.key);
    if (cleared === undefined) return false;
    const minutes = this.world.clock.worldMinutes - cleared;
    const isRecent = minutes < EMPTY_DAYS * MINUTES_PER_DAY;
    if (!holders) return isRecent;
    const isSameBand = bandOfCamp(this.world, wild, minutes)?.key === holders.key;
    return isSameBand && (isRecent || this.camps.bandKeys.looted.has(holders.key));
  }

  /**
   * Removes people and loot when the player is far away. If something was taken, or somebody died or was spared, the
   * site counts as robbed: it keeps the remaining loot and the living people.
   */
  #emptySite(key: string, stage: FightStage): void {
    if (this.#cleared.has(key)) return;
    const foes = peopleAt(key, stage);
    const piles = stage.piles.ofOwner(key);
    const laid = this.#itemCounts.get(key);
    // People of another player's game, where this player has not been.
    if (laid === undefined && piles.length === 0 && foes.every(({ ai }) => ai.isPuppet)) {
      for (const foe of foes) if (foe.dead) stage.remove(foe);
      return;
    }
    const left = piles.reduce((sum, { items }) => sum + countAll(items), 0);
    const isRobbed = foes.some(({ dead }) => dead) || (laid !== undefined && left !== laid);
    this.#itemCounts.delete(key);
    for (const foe of foes) stage.remove(foe);
    if (isRobbed) {
      const now = this.world.clock.worldMinutes;
      this.#cleared.set(key, now);
      for (const site of this.#survivors.keys())
        if (now - (this.#cleared.get(site) ?? 0) > EMPTY_DAYS * MINUTES_PER_DAY) this.#survivors.delete(site);
      const living = foes.filter(({ dead }) => !dead).map(({ entity }) => entity.careerIndex);
      if (living.length > 0) this.#survivors.set(key, living);
    }
    for (const pile of piles) if (!isRobbed || pile.items.length === 0) stage.piles.removePile(pile);
  }
}

const isFort = ({ site }: WildStage): boolean => site.layoutName.startsWith('WOX_BanditFort_');

const peopleAt = (key: string, stage: FightStage): Foe[] => stage.foes.filter(({ site }) => site === key);
