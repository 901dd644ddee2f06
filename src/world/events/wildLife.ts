/** Who lives in the camps, ruins and dens of the wild, and what lies there to be taken. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { pick, seededRandom } from '../../core/random';
import { isRecord, type SaveSection } from '../../core/saveSection';
import { folkOf } from '../../life/roads/hideouts';
import { createFoe } from '../../rules/foes/createFoe';
import { rollLoot } from '../../rules/loot/lootTables';
import { WILD_KEY, type WildStage } from '../../scenes/exterior/wildStage';
import type { FightStage } from '../../scenes/foes/fightStage';
import { t } from '../../text/textManager';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { bandOfCamp } from './hideoutCamps';

/** Metres from a site at which its people are there, and at which they are forgotten again. */
const NEAR = 120;
const FAR = 480;
/** Real seconds between two looks around. */
const EVERY = 0.8;
/** Days until others have moved into a place that was cleared. */
const EMPTY_DAYS = 30;
/** A band is as large as its visitor can bear: so many, and one more for every other level. */
const SMALLEST_BAND = 2;

export class WildLife {
  /** Game minute at which each site was cleared, by its key. */
  readonly #cleared = new Map<string, number>();
  readonly #coming = new Set<string>();
  /** Things that lay in the piles of each site at first. */
  readonly #laid = new Map<string, number>();
  #left = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    world.played.on((seconds) => this.#update(seconds));
  }

  get section(): SaveSection {
    return {
      key: 'wildLife',
      timeStamps: ['*'],
      write: () => Object.fromEntries(this.#cleared),
      load: (raw) => {
        this.#cleared.clear();
        this.#laid.clear();
        if (!isRecord(raw)) return;
        for (const [key, minute] of Object.entries(raw)) {
          if (typeof minute === 'number') this.#cleared.set(key, minute);
        }
      },
    };
  }

  #update(seconds: number): void {
    this.#left -= seconds;
    const { stage } = this.fights;
    const { controller, streamer, body } = this.world;
    if (this.#left > 0 || !stage || controller.mode !== 'exterior') return;
    this.#left = EVERY;
    this.#forget(stage);
    for (const { wild } of streamer.loaded.values()) {
      if (!wild?.isWhole || wild.posts.length === 0) continue;
      const [x, , z] = wild.toScene(wild.posts[0]!.position);
      const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
      if (away < NEAR) void this.#settle(wild, stage);
      else if (away > FAR) this.#leave(wild.key, stage);
    }
  }

  /** The player has gone where nothing of a site stands any more: by ship, by magic, or on foot. */
  #forget(stage: FightStage): void {
    const { loaded } = this.world.streamer;
    const keys = new Set([
      ...stage.foes.map(({ key }) => key),
      ...[...stage.piles.all].map(({ key }) => key),
    ]);
    for (const key of keys) {
      if (!key.startsWith(WILD_KEY)) continue;
      const [site = ''] = key.split('/');
      if (!loaded.has(site.slice(WILD_KEY.length))) this.#leave(site, stage);
    }
  }

  async #settle(wild: WildStage, stage: FightStage): Promise<void> {
    const { key, posts } = wild;
    const { player, clock } = this.world;
    if (this.#coming.has(key) || belongings(key, stage).length > 0) return;
    const cleared = this.#cleared.get(key);
    if (cleared !== undefined && clock.minutes - cleared < EMPTY_DAYS * MINUTES_PER_DAY) return;
    this.#cleared.delete(key);
    this.#coming.add(key);
    const random = seededRandom(Math.floor(clock.minutes) + key.length);
    const band = SMALLEST_BAND + Math.floor(player.level / 2);
    const holders = bandOfCamp(this.world, wild);
    const folk = holders && folkOf(holders);
    const foes = posts
      .filter(({ kind }) => kind === 'foe')
      .map((post) => ({
        ...post,
        id: Number(pick<string | number>(random, folk ?? post.who)),
        dice: random(),
      }))
      .sort((a, b) => a.dice - b.dice)
      .slice(0, band);
    await stage.prepare(foes.map(({ id }) => id));
    this.#coming.delete(key);
    if (stage.closed) return;
    for (const [index, { id, position }] of foes.entries()) {
      const entity = createFoe(id, player.level, random);
      stage.add(entity, wild.toScene(position), random() * Math.PI * 2, `${key}/foe${index}`);
    }
    let laid = 0;
    for (const [index, { kind, who, position, record }] of posts.entries()) {
      if (kind !== 'loot') continue;
      const items = rollLoot(pick(random, who), { level: player.level }, random);
      laid += items.length;
      stage.piles.seedPile(items, wild.toScene(position), {
        key: `${key}/pile${index}`,
        owner: key,
        label: record === 1 ? t('combat.chest') : null,
        radius: 0.5,
        height: 0.8,
        noStore: true,
      });
    }
    this.#laid.set(key, laid);
  }

  /** Far from the player nobody is there; whoever was robbed or slain stays so for a while. */
  #leave(key: string, stage: FightStage): void {
    const foes = stage.foes.filter((foe) => foe.key.startsWith(`${key}/`));
    const piles = stage.piles.ofOwner(key);
    if (foes.length + piles.length === 0) return;
    const left = piles.reduce((sum, { items }) => sum + items.length, 0);
    if (foes.some(({ dead }) => dead) || left !== this.#laid.get(key)) {
      this.#cleared.set(key, this.world.clock.minutes);
    }
    for (const foe of foes) stage.remove(foe);
    for (const pile of piles) stage.piles.removePile(pile);
  }
}

function belongings(key: string, stage: FightStage): readonly unknown[] {
  return [...stage.foes.filter((foe) => foe.key.startsWith(`${key}/`)), ...stage.piles.ofOwner(key)];
}
