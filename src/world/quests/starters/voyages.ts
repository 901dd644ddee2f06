/** One voyage in four is fought for on a deck, and ends where it was bound for all the same. */

import * as v from 'valibot';
import type { LocationRecord } from '../../../assets/records';
import { savedForm, section } from '../../../core/saveSection';
import { type MapPixel, mapIdOf, pixelOf, type Vec3 } from '../../../core/units';
import type { QuestEngine } from '../../../quests/machine/engine';
import { modEnabled } from '../../../systems/settings/modSettings';
import { inMiddle, isPort, onQuay } from '../../landings';
import { deckIn } from '../../towns/holdings';
import type { WorldRuntime } from '../../worldRuntime';
import type { WorldUpdates } from '../worldUpdates';

const ONE_IN = 4;
const RAID = 'VUR_SHIP_SMALLRAID';
const GREAT_RAID = 'VUR_SHIP_ATTACK_PIRATE';
/** They clear the deck for a fight, and tidy it up again. */
const [DRESSED, TIDY] = ['VUR_SHIP_RAID', 'VUR_SHIP_BASE'] as const;
/** Level from which the great ones have heard of one. */
const KNOWN = 10;

const SAVED = savedForm('voyage', v.optional(v.pipe(v.number(), v.integer()), 0));

export class Voyages {
  /** The map number of the place that the ship goes on to when the deck is clear; 0 ashore. */
  #boundFor = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly engine: QuestEngine,
    private readonly updates: WorldUpdates,
  ) {
    world.sea.waylaid.answer('quest', (to) => this.#raided(to));
    world.sea.raidByQuest.answer('quest', () => {
      if (!modEnabled('veroRudedShips')) return false;
      engine.startQuest(this.#raid());
      return true;
    });
  }

  #raid(): string {
    return this.world.player.level >= KNOWN && this.engine.host.random() < 0.5 ? GREAT_RAID : RAID;
  }

  /** Whether pirates came, and the player stands on deck. */
  async #raided(to: MapPixel): Promise<boolean> {
    const { engine, world } = this;
    const { random } = engine.host;
    if (!modEnabled('veroRudedShips') || random() * ONE_IN >= 1) return false;
    const quest = this.#raid();
    // The ship runs for the nearest roads, and is caught there.
    const roads = this.#harbourNear(to);
    if (!roads || !engine.library.definition(quest)) return false;
    this.updates.aboard = roads;
    engine.startQuest(DRESSED);
    let deck: Vec3 | null = null;
    await world.moveTo(inMiddle(roads.mapPixel), async () => {
      deck = await deckIn(world, roads.mapPixel);
      if (deck) world.body.place(deck);
    });
    if (!deck) {
      engine.startQuest(TIDY);
      return false;
    }
    // One sees where one is before anybody speaks.
    await new Promise<void>((done) => {
      const stop = world.drawn.on(() => {
        stop();
        done();
      });
    });
    this.#boundFor = mapIdOf(to);
    engine.startQuest(quest);
    return true;
  }

  #harbourNear({ x, y }: MapPixel): LocationRecord | undefined {
    const { maps } = this.world.data;
    const region = maps.getRegionIndex(x, y) ?? -1;
    const away = ({ mapPixel }: LocationRecord) => Math.hypot(mapPixel.x - x, mapPixel.y - y);
    return (maps.getRegion(region)?.mapTable ?? [])
      .flatMap((_, place) => {
        const location = maps.getLocation(region, place);
        return location && isPort(location) ? [location] : [];
      })
      .sort((a, b) => away(a) - away(b))[0];
  }

  /** The deck is clear, or nobody is left who would care. */
  goOn(): void {
    const place = this.#boundFor;
    this.#boundFor = 0;
    if (place === 0) return;
    const { engine, world } = this;
    void world.moveTo(onQuay(world.data, pixelOf(place))).then(() => engine.startQuest(TIDY));
  }

  ended(quest: string | undefined): void {
    if (quest === RAID || quest === GREAT_RAID) this.goOn();
  }

  readonly section = section(SAVED, {
    write: () => this.#boundFor,
    load: (boundFor) => {
      this.#boundFor = boundFor;
    },
  });
}
