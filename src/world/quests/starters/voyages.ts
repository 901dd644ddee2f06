/** Pirates attack one voyage in four. After the fight on deck the ship continues to its destination. */

import * as v from 'valibot';
import type { LocationRecord } from '../../../assets/records';
import { savedForm, section } from '../../../core/saveSection';
import { type MapPixel, mapIdOf, pixelOf, type Vec3 } from '../../../core/units';
import { nameOfMapId } from '../../../land/places/placeNames';
import type { QuestEngine } from '../../../quests/machine/engine';
import { isActive } from '../../../systems/settings/modSettings';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { inMiddle, isPort, journeyEnd } from '../../landings';
import { decksIn } from '../../towns/holdings';
import type { Uses } from '../../uses';
import type { WorldUpdates } from '../worldUpdates';

const ONE_IN = 4;
const RAID = 'VUR_SHIP_SMALLRAID';
const GREAT_RAID = 'VUR_SHIP_ATTACK_PIRATE';
export const PIRATE_RAIDS: readonly string[] = [RAID, GREAT_RAID];
/** Task of the larger raid that is set once the pirates have left the ship. A day later they may attack on land. */
const WITHDRAWN = '_retreat';
/** Quests that prepare the deck for a fight and restore it. */
const [DRESSED, TIDY] = ['VUR_SHIP_RAID', 'VUR_SHIP_BASE'] as const;
/** Minimum level for the larger raid. */
const LARGE_RAID_LEVEL = 10;
/** Metres around the deck that still count as on board, for players who fall into the water. */
const ABOARD_RANGE_M = 40;

const SAVED = savedForm('voyage', v.optional(v.pipe(v.number(), v.integer()), 0));

export class Voyages {
  /** Map id of the destination while a raid interrupts a voyage. 0 if there is none. */
  #boundFor = 0;

  constructor(
    private readonly world: Uses<
      | 'body'
      | 'controller'
      | 'data'
      | 'drawn'
      | 'journeys'
      | 'moveTo'
      | 'player'
      | 'sea'
      | 'streamer'
      | 'townOn'
      | 'until'
      | 'untilVisible'
    >,
    private readonly engine: QuestEngine,
    private readonly updates: Pick<WorldUpdates, 'aboard'>,
  ) {
    world.sea.waylaid.answer('quest', (to) => this.#tryRaid(to));
    world.sea.raidByQuest.answer('quest', () => {
      if (!isActive('veroRudedShips')) return false;
      this.#endRaids();
      return engine.startQuest(this.#raid()) !== null;
    });
    world.sea.endQuestRaid.answer('quest', () => this.#endRaids());
    // The ship lies in a harbour, but couriers, robbers and horses must not come aboard.
    world.sea.afloat.answer('voyage', () => (this.#boundFor !== 0 && this.#isAboard()) || null);
  }

  #raid(): string {
    return this.world.player.level >= LARGE_RAID_LEVEL && this.engine.host.random() < 0.5 ? GREAT_RAID : RAID;
  }

  /** Returns whether pirates have attacked and the player is on deck. */
  async #tryRaid(to: MapPixel): Promise<boolean> {
    const { engine, world } = this;
    const { random } = engine.host;
    if (!isActive('veroRudedShips') || random() * ONE_IN >= 1) return false;
    const quest = this.#raid();
    // The fight takes place in the harbour nearest to the destination.
    const roads = this.#harbourNear(to);
    if (!roads || !engine.library.definition(quest)) return false;
    this.#giveUp();
    this.updates.aboard = roads;
    engine.startQuest(DRESSED);
    let deck: Vec3 | null = null;
    await world.moveTo(inMiddle(roads.mapPixel), async () => {
      await world.until(() => world.townOn(roads.mapPixel)?.isWhole ?? true);
      const decks = decksIn(world, roads.mapPixel);
      deck = decks[Math.floor(Math.random() * decks.length)] ?? null;
      if (deck) world.body.place(deck);
    });
    if (!deck) {
      engine.startQuest(TIDY);
      return false;
    }
    // The quest starts with a message, so the deck must be visible first.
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

  #isAboard(): boolean {
    const { controller, streamer } = this.world;
    const harbour = this.updates.aboard?.mapPixel;
    if (!harbour) return false;
    const decks = decksIn(this.world, harbour);
    const { x, y } = streamer.current;
    if (decks.length === 0) return harbour.x === x && harbour.y === y;
    const [east, , north] = controller.outsidePosition;
    return decks.some((deck) => Math.hypot(deck[0] - east, deck[2] - north) < ABOARD_RANGE_M);
  }

  /** Ends the raid. Players who are still on board arrive at the destination. */
  goOn(): void {
    const place = this.#boundFor;
    if (place === 0) return;
    this.#boundFor = 0;
    const { engine, world } = this;
    // Time that passes on a journey can end the raid while the player is leaving for another place.
    void world
      .untilVisible()
      .then(() => this.#land(place))
      .catch((error: unknown) => console.warn('[quest] moving the player to the destination failed:', error))
      .then(() => engine.startQuest(TIDY));
  }

  async #land(place: number): Promise<void> {
    const { world } = this;
    if (!this.#isAboard()) return;
    await world.moveTo(journeyEnd(world, pixelOf(place), true));
    // The move may come minutes after the fight, while the player searches the dead.
    const port = nameOfMapId(world.data.maps, place);
    hudText(port ? t('sea.goAshore', { port }) : t('sea.ashore'));
  }

  /**
   * Once per game minute: the raid ends if the player has left the ship, or if its quests were switched off before the
   * game was loaded.
   */
  update(): void {
    const { engine, world } = this;
    const isRaided = PIRATE_RAIDS.some((key) => engine.running(key));
    const isOnShip = this.#boundFor === 0 ? world.sea.isAtOwnBoat() : isRaided && this.#isAboard();
    if (isOnShip || engine.running(GREAT_RAID)?.isSet(WITHDRAWN)) return;
    this.#endRaids();
    this.goOn();
  }

  #endRaids(): void {
    const { engine } = this;
    for (const key of PIRATE_RAIDS) {
      const raid = engine.running(key);
      if (!raid) continue;
      for (const { kind, symbol } of raid.resources.values())
        if (kind === 'Foe') engine.host.removeFoes(raid.ref(symbol));
      engine.tearDown(raid, false);
    }
  }

  /** Ends a raid whose ship the player has left for another voyage. */
  #giveUp(): void {
    if (this.#boundFor !== 0) this.engine.startQuest(TIDY);
    this.#boundFor = 0;
    this.#endRaids();
  }

  ended(quest: string | undefined): void {
    if (quest && PIRATE_RAIDS.includes(quest)) this.goOn();
  }

  readonly section = section(SAVED, {
    write: () => this.#boundFor,
    load: (boundFor) => {
      this.#boundFor = boundFor;
    },
  });
}
