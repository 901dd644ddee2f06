/**
 * The player's boats: connects fleet, helm, harbours, ships and fights at sea to the world, and saves them.
 */

import * as v from 'valibot';
import { type SaveSection, savedForm, section } from '../../core/saveSection';
import { list, text, within } from '../../core/schema';
import { type MapPixel, mapPixelOrigin, metresFromUnits, type Vec3 } from '../../core/units';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { hasDeed } from '../../life/sea/hulls';
import { SEA_SHIPS } from '../../life/sea/ships';
import type { SceneNode } from '../../render/models/prefabs';
import { readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { WindDial } from '../../ui/hud/windDial';
import { dateText } from '../../ui/journal/dates';
import { hudText } from '../../ui/notify';
import type { Company } from '../company/company';
import type { Fights } from '../fights/fights';
import { type Destination, onQuay } from '../landings';
import type { Duty } from '../subjects/hud';
import type { Halt } from '../subjects/sea';
import type { WorldRuntime } from '../worldRuntime';
import { ambushOn } from './ambush';
import type { Berth, Boat, BoatVerb } from './boat';
import { boatLabel, hullName } from './boatNames';
import { pressBoatVerb } from './boatVerbs';
import { BOARDING_REACH } from './boatView';
import { CoastWaves } from './coastWaves';
import { keepDeckGoods, returnToDeck, stowDeck } from './deckGoods';
import { Fleet, MAX_BOATS } from './fleet';
import { HarbourFerry } from './harbour/ferry';
import { Harbour } from './harbour/harbour';
import { PrivateerDesk } from './harbour/privateerDesk';
import { type Port, SeaPorts } from './harbour/seaPorts';
import { askForWages, moorExpected, returnHired } from './harbour/shipyard';
import { Helm, UNDER_WAY } from './helm';
import { HelmPanel } from './helmPanel';
import { Navigation } from './navigation';
import { Packing } from './packing';
import { boatOf, SAVED_BOAT, writeBoat } from './savedBoat';
import { SeaMarks } from './seaMarks';
import { MOD } from './seaMod';
import { SeaSerpents } from './seaSerpents';
import { ShipBook } from './shipBook';
import { Boarding } from './ships/boarding';
import { GunDeck } from './ships/gunDeck';
import { Prizes } from './ships/prizes';
import type { SeaShip } from './ships/seaShip';
import { ShipWorld } from './ships/shipWorld';
import { SAVED_CRATE } from './ships/wrecks';
import { ShoreParty } from './shoreParty';

/** Where the player was on a boat when the game was saved. `at` is null if they held the helm. */
interface Aboard {
  readonly uid: number;
  readonly at: Vec3 | null;
  readonly underWay?: Helm['underWay'];
}

const DECK = within(-100, 100);
const SAVED = savedForm('boats', {
  boats: list(SAVED_BOAT, MAX_BOATS),
  aboard: v.nullable(
    v.object({
      uid: v.number(),
      at: v.nullable(v.tuple([DECK, DECK, DECK])),
      underWay: v.exactOptional(UNDER_WAY),
    }),
  ),
  crates: list(SAVED_CRATE, 100),
  convoy: v.nullable(v.object({ port: v.number(), ships: list(text(60), SEA_SHIPS.length) })),
});

/** Whether the player's current mode is to use things or to take them. */
type Hand = 'use' | 'steal';

/** A boat counts as moored within this many metres of the quay and below this speed in m/s. */
const [MOORED_DISTANCE, MOORED_SPEED] = [320, 0.4];
/** Metres within which an escorted ship counts as arrived with the player. */
const ESCORT_DISTANCE = 600;
/** Metres from the side of a boat within which a player in the water still counts as with her. */
const SWIM_RANGE = 40;
/** Seconds that the player waits for their boat to load after a save; then they are set free. */
const BOAT_LOAD_TIMEOUT_S = 30;
/** Seconds between checks of moored, hired and fought-on boats. */
const CHECK_INTERVAL_S = 2;

export class Sailing {
  readonly fleet: Fleet;
  readonly helm: Helm;
  readonly desk: PrivateerDesk;
  readonly harbour: Harbour;
  readonly ships: ShipWorld;
  readonly boarding: Boarding;
  readonly serpents: SeaSerpents;
  readonly #guns: GunDeck;
  readonly #packing: Packing;
  readonly #ashore: ShoreParty;
  readonly navigation: Navigation;
  readonly book: ShipBook;
  readonly #dial: WindDial;
  readonly #panel: HelmPanel;
  readonly #ferry: HarbourFerry;
  readonly #waves: CoastWaves;
  readonly #marks: SeaMarks;
  /** From a save: the player returns to this boat once she is in the scene. */
  #returning: Aboard | null = null;
  #waited = 0;
  /** True while the other actors on her deck are still being restored from a save. */
  #isRestoring = false;
  #sinceLook = 0;
  /** After a journey by map: the port, and the escorted ships that arrive there with the player. */
  #convoy: { readonly port: number; readonly ships: readonly string[] } | null = null;
  /** The ship whose crew boards the player's boat in a quest. */
  #raider: SeaShip | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    company: Company,
    stage: HTMLElement,
  ) {
    this.fleet = new Fleet(world);
    this.#ferry = new HarbourFerry(world, this.fleet, () => this.helm.release());
    this.helm = new Helm(world, this.fleet, this.#ferry);
    this.#dial = new WindDial(stage);
    this.#panel = new HelmPanel(stage);
    this.#waves = new CoastWaves(world, this.fleet);
    this.helm.carry = (boat, seconds) => this.#waves.carry(boat, seconds);
    world.sea.sailsTo.answer('sailing', (harbour) => this.#canSailTo(harbour));
    world.sea.sail.answer('sailing', (harbour) => this.#sailTo(harbour));
    world.sea.boatAt.answer('sailing', (pixel) => this.#boatAt(pixel));
    world.sea.aboard.answer('sailing', () => {
      const boat = this.fleet.playersBoat();
      return boat?.within === '' ? boat.uid : null;
    });
    world.sea.afloat.answer(
      'deck',
      () => (this.fleet.steered ?? this.fleet.underfoot())?.within === '' || null,
    );
    world.sea.wayAboard.answer('sailing', (uid) => this.#wayAboard(uid));
    world.journeys.luggage.answer('sailing', (to) => {
      const boat = this.fleet.playersBoat();
      return boat && [{ name: boatLabel(boat, this.fleet.boats), comes: to !== null && this.#canSailTo(to) }];
    });
    world.sea.ownsShip.answer('fleet', () => this.fleet.boats.some(({ hull }) => hasDeed(hull)));
    const ports = new SeaPorts(world.data.maps);
    void ports.preload();
    this.desk = new PrivateerDesk(world, this.fleet, ports);
    this.#packing = new Packing(world, this.fleet, this.desk.ports);
    this.fleet.onUse = (boat, verb, root) => this.#useBoat(boat, verb, root);
    this.fleet.isAwaited = ({ uid }) => this.#returning?.uid === uid;
    this.harbour = new Harbour(world, this.fleet, this.desk, this.#ferry);
    this.ships = new ShipWorld(world, this.fleet, this.helm, this.desk);
    this.#marks = new SeaMarks(world, this.fleet, this.ships.ships);
    this.boarding = new Boarding(world, fights, this.fleet, this.ships);
    this.serpents = new SeaSerpents(world, fights, this.fleet, this.ships.guns, () =>
      this.helm.resetTimeStep(),
    );
    new Prizes(world, this.fleet, this.ships, this.boarding, this.desk, (from, own) =>
      this.#comeBackFrom(from, own),
    );
    this.#guns = new GunDeck(world, this.fleet, this.helm, this.ships, this.boarding, stage);
    this.navigation = new Navigation(world, this.fleet, this.ships, this.desk);
    this.#ashore = new ShoreParty(world, company, this.fleet);
    this.book = new ShipBook(
      world,
      this.helm,
      this.desk,
      this.ships,
      this.#ashore,
      () => void this.navigation.openSeaChart(),
    );
    world.hud.duty.answer('voyage', () => this.#voyage());
    world.hud.promised.answer('sea', () =>
      this.desk.open.map(({ title, timeLeft }) => ({ name: t('sea.card'), task: title, timeLeft, to: null })),
    );
    world.sea.footing.answer('sailing', () => this.#returning === null && !this.boarding.awaited);
    this.ships.boards = (ship) => this.#onBoarded(ship);
    world.sea.isAtOwnBoat.answer('sailing', () =>
      this.fleet.boats.some((boat) => this.fleet.distanceTo(boat) < boat.hull.length / 2 + SWIM_RANGE),
    );
    this.ships.taken = (ship) => this.#onTaken(ship);
    this.ships.lost = (boat) => this.#onBoatLost(boat);
    this.#undo = [
      keepDeckGoods(fights, this.fleet),
      world.played.on((seconds) => this.#update(seconds)),
      world.drawn.on(() => {
        this.#showDial();
        this.#showPanel();
      }),
      // In fast time, the morning sun would kill a vampire within seconds.
      fights.struck.on((lost) => {
        if (lost > 0) this.helm.resetTimeStep();
      }),
    ];
  }

  /** Game minute up to which crews have asked for their wages; null before the first check. */
  #crewsAskedAt: number | null = null;

  #update(seconds: number): void {
    if (this.#returning) this.#goBackAboard(this.#returning, seconds);
    this.book.update();
    this.#sinceLook += seconds;
    if (this.#sinceLook < CHECK_INTERVAL_S) return;
    this.#sinceLook = 0;
    returnHired(this.world, this.fleet);
    this.#crewsAskedAt = askForWages(this.world, this.fleet, this.#crewsAskedAt);
    this.#ashore.update();
    moorExpected(this.world, this.fleet);
    this.#completeContracts();
    const deck = this.fleet.underfoot();
    if (deck && this.fights.stage) returnToDeck(this.fights.stage, this.fleet, deck);
    const aboard = this.fleet.playersBoat();
    if (aboard?.within === '') this.navigation.update(aboard);
    if (!this.boarding.on && !this.#returning && !this.#isRestoring) {
      if (aboard && this.#isFoughtOn(aboard)) this.fleet.holdStill(aboard);
      else this.fleet.heldStill.clear();
    }
    const waits = aboard ? null : this.desk.boatsHere.find((boat) => this.desk.voyageOf(boat));
    this.#marks.waiting = waits ?? null;
  }

  /** Quest hint for the voyage with the nearest deadline. */
  #voyage(): Duty | null {
    const { fleet, desk, world } = this;
    const aboard = fleet.playersBoat();
    const boat = aboard ?? this.#marks.waiting;
    const voyage = boat && world.controller.mode === 'exterior' ? desk.voyageOf(boat) : null;
    if (!voyage) return null;
    const { contract, to, left } = voyage;
    const duty = { name: t('sea.card'), timeLeft: left, to: null };
    if (!aboard) {
      const isOffQuay = this.#ferry.passage(boat!) !== null;
      return {
        ...duty,
        task: t(isOffQuay ? 'sea.card.rowed' : 'sea.card.board', { boat: hullName(boat!.hull) }),
      };
    }
    // The player has to take the helm again after a fight on deck.
    if (!this.helm.boat && !this.boarding.on)
      return { ...duty, task: t('sea.card.helm', { boat: hullName(aboard.hull) }) };
    const port = to && world.data.maps.placeOn(to.pixel.x, to.pixel.y);
    return { ...duty, task: desk.titleOf(contract), to: port };
  }

  /** The player uses a part of their boat. */
  #useBoat(boat: Boat, verb: BoatVerb, root: SceneNode): void {
    const { world, helm } = this;
    // The helm is barred while there is a fight on deck, and while another feature bars leaving (for example
    // with wounded companions).
    const isFoughtOn = this.#isFoughtOn(boat);
    const why = isFoughtOn ? t('sea.fight.first') : world.doors.barredIn.first();
    const isBarred = why !== null && boat !== helm.boat;
    // Those who fell overboard in a fight climb back on deck.
    if (isFoughtOn && verb === 'helm' && this.fleet.underfoot() !== boat) {
      this.fleet.climbAboard(boat);
      return;
    }
    pressBoatVerb<BoatVerb, SceneNode, (boat: Boat, hand: Hand) => void, Boat, Hand>({
      distance: this.fleet.distanceTo(boat),
      reach: boat.hull.length / 2 + boat.hull.beam + BOARDING_REACH,
      rows: [{ id: 'helm', ...(isBarred && { disabled: true, why }) }, { id: 'chest' }],
      verb,
      boxes: { helm: { part: root.name }, chest: { part: 'chest', mode: 'use' } },
      at: world.body.pos,
      models: { helm: this.activateBoat, chest: this.#openChest },
      hit: boat,
      mode: world.hands.takesThings() ? 'steal' : 'use',
      say: hudText,
      posOf: ({ position }) => position,
      aimed: ({ part }) => [root, ...root.children].find(({ name }) => name === part) ?? null,
      activate: (model, hit, _, __, mode) => model(hit, mode),
    });
  }

  readonly #openChest = (boat: Boat): void => this.book.openChest(boat);

  /** Takes the helm or leaves it. In the mode for taking things, the boat is packed instead. */
  readonly activateBoat = (boat: Boat, mode: Hand): void => {
    const { fleet, helm } = this;
    if (mode === 'steal') {
      this.#packing.pack(boat);
      return;
    }
    if (boat !== helm.boat) fleet.leaves.emit(boat);
    helm.take(boat);
  };

  /** Brings the player and the loot back to their own boat before another ship sails away or sinks. */
  #comeBackFrom(deck: Boat, own: Boat): void {
    const { fights, fleet, helm } = this;
    if (fights.stage) stowDeck(fights.stage, fleet, deck, own.chest);
    if (fleet.underfoot() === deck) helm.take(own);
  }

  /** Whether a hostile actor is on her deck. */
  #isFoughtOn(boat: Boat): boolean {
    const { stage } = this.fights;
    return stage?.foes.some(({ isHostile, feet }) => isHostile && this.fleet.isOver(boat, feet)) ?? false;
  }

  /**
   * A pirate ship has come alongside: anchors the player's boat and begins the fight, unless a quest has its
   * own raid.
   */
  #onBoarded(ship: SeaShip): void {
    const { world, helm, fleet } = this;
    const own = fleet.playersBoat();
    if (!own || this.boarding.on || world.combat.isPlayerDown()) return;
    hudText(t('sea.hail.boards'));
    helm.anchor();
    if (world.sea.raidByQuest()) this.#raider = ship;
    else this.boarding.begin('defend', ship, own);
  }

  /** Another crew has taken a ship, so her people leave the player's deck. */
  #onTaken(ship: SeaShip): void {
    this.boarding.shipTakenByOthers(ship);
    if (ship !== this.#raider) return;
    this.#raider = null;
    this.world.sea.endQuestRaid();
    hudText(t('sea.fight.taken', { name: ship.record.name }));
  }

  /**
   * Where raiders appear on the player's deck: first along the rail beside their ship, then anywhere. Null if
   * the player is not on deck.
   */
  raidSpots(): readonly Vec3[] | null {
    const { fleet, helm } = this;
    const deck = fleet.playersBoat();
    if (!deck || helm.boat) return null;
    const raider = this.#raider && this.ships.shipOf(this.#raider.boat);
    const [side] = raider ? fleet.pointOn(deck, [...fleet.at(raider.boat)]) : [1];
    const places = [...fleet.deckOf(deck)].sort((a, b) => (b[0] - a[0]) * Math.sign(side || 1));
    return places.map((place) => fleet.deckPoint(deck, place));
  }

  /** The player's boat sinks. If they are aboard, they get a small boat beside her. */
  #onBoatLost(boat: Boat): void {
    const { fleet, helm } = this;
    const isAboard = fleet.playersBoat() === boat;
    if (isAboard) helm.release();
    fleet.abandon(boat);
    hudText(t('sea.lost', { boat: hullName(boat.hull) }));
    if (isAboard) this.serpents.leave();
    const small = fleet.smallest;
    if (!isAboard || boat.hull === small) return;
    const { yaw } = boat.motion;
    const aside = boat.hull.beam + small.beam + 2;
    const places = [aside, -aside].map((away) => ({
      x: boat.x + Math.cos(yaw) * away,
      z: boat.z - Math.sin(yaw) * away,
      yaw,
    }));
    // On one side there may be a quay or the shore.
    const isFree = ({ x, z }: Berth) => fleet.obstacle(small, x, z, yaw) === null;
    this.takeToBoat(places.find(isFree) ?? places[0]!, boat.due);
  }

  /** Adds a small boat and puts the player at her oars once she is in the scene. */
  takeToBoat(place: Berth, due: number | null): void {
    const { uid } = this.fleet.add(this.fleet.smallest, place, due);
    this.#returning = { uid, at: null };
    this.helm.isWaiting = true;
  }

  /** Completes contracts that end in this port if a boat of the player's lies still off its quay. */
  #completeContracts(): void {
    const { boat } = this.helm;
    const boats = boat ? [boat] : this.desk.boatsHere;
    const moored = boats.filter(({ motion }) => Math.abs(motion.speed) < MOORED_SPEED);
    const port = moored.length > 0 ? this.#portAt() : null;
    if (!port) return;
    const along = port.key === this.#convoy?.port ? this.#convoy.ships : [];
    if (along.length > 0) this.#convoy = null;
    this.desk.completeContractsAt(
      moored,
      port,
      (name) => along.includes(name) || this.ships.isNear(name, ESCORT_DISTANCE),
    );
  }

  /** The port whose quay is near the player. */
  #portAt(): Port | null {
    const { world, desk } = this;
    // The water off the quay may belong to the next map pixel.
    const port = desk.ports.near(world.streamer.current, 1);
    if (!port || world.controller.mode !== 'exterior') return null;
    const { outside } = onQuay(world.data, port.pixel);
    const corner = world.streamer.pixelTranslation(port.pixel.x, port.pixel.y);
    const [x, , z] = world.body.pos;
    return Math.hypot(corner[0] + outside[0] - x, corner[2] + outside[2] - z) < MOORED_DISTANCE ? port : null;
  }

  #showDial(): void {
    const { boat, wish } = this.helm;
    const isShown = boat !== null && readModSetting(MOD, 'WindDirectionWidget.Enable', true);
    if (!isShown) {
      this.#dial.hide();
      return;
    }
    const { wind } = this.fleet;
    const { motion, hull } = boat;
    this.#dial.resize(
      readModSetting(MOD, 'WindDirectionWidget.Scale', 1),
      readModSetting(MOD, 'WindDirectionWidget.ScalingMode', 'screenHeight'),
    );
    this.#dial.place(
      readModSetting(MOD, 'WindDirectionWidget.Position', 'lowerLeft'),
      readModSetting(MOD, 'WindDirectionWidget.Color', 'bone'),
    );
    this.#dial.show({
      wind: wind.yaw - motion.yaw,
      strength: wind.speed,
      trim: hull.sailing > 0 && wish.sails ? motion.trim : null,
      speed: motion.speed,
    });
  }

  #showPanel(): void {
    const { boat } = this.helm;
    if (boat) {
      const { pace, leaveKey } = this.helm;
      this.#panel.show({ port: this.desk.voyageOf(boat)?.to ?? null, at: [boat.x, boat.z], pace, leaveKey });
    } else this.#panel.hide();
  }

  // --- Long journeys

  #canSailTo(harbour: MapPixel): boolean {
    const boat = this.fleet.playersBoat();
    return boat?.within === '' && this.desk.ports.at(harbour) !== null;
  }

  #sailTo(harbour: MapPixel): Halt | null {
    const { fleet, helm } = this;
    const boat = fleet.playersBoat();
    if (!boat) return null;
    const halt = ambushOn(this.world, this.desk, boat, harbour);
    helm.release();
    if (!halt) {
      fleet.sendOn(boat, harbour);
      const port = this.desk.ports.at(harbour);
      this.#convoy = port && { port: port.key, ships: this.desk.escorted };
    } else fleet.putOn(boat, halt.at);
    return halt && { ...this.#destinationAboard(boat, null), share: halt.share };
  }

  /** The way back to a boat that was left at sea: the player arrives on her deck. */
  #boatAt({ x, y }: MapPixel): Destination | null {
    const { fleet } = this;
    const boat = fleet.boats.find((one) => {
      const pixel = fleet.pixelOf(one);
      return one.within === '' && !one.expected && pixel.x === x && pixel.y === y;
    });
    return boat ? this.#destinationAboard(boat, boat.hull.deck) : null;
  }

  /** To her deck, or to the quay of the harbour that she was sent to. */
  #wayAboard(uid: number): Destination | null {
    const boat = this.fleet.boats.find((one) => one.uid === uid && one.within === '');
    if (!boat) return null;
    if (boat.expected) return { landing: onQuay(this.world.data, this.fleet.pixelOf(boat)) };
    return this.#destinationAboard(boat, boat.hull.deck);
  }

  /** The player arrives at this place on deck, or at the helm. */
  #destinationAboard(boat: Boat, at: Vec3 | null): Destination {
    const pixel = this.fleet.pixelOf(boat);
    const corner = mapPixelOrigin(pixel.x, pixel.y);
    const outside: Vec3 = [boat.x - metresFromUnits(corner.x), 0, boat.z - metresFromUnits(corner.z)];
    return {
      landing: { pixel, outside, yaw: boat.motion.yaw, exactly: true },
      onward: async () => {
        this.#returning = { uid: boat.uid, at };
        this.helm.isWaiting = true;
      },
    };
  }

  // --- The character sheet

  lines(): readonly Holding[] {
    return this.fleet.boats.map((boat) => {
      const label = boatLabel(boat, this.fleet.boats);
      const where = this.#whereabouts(boat);
      const passage = this.#ferry.passage(boat);
      if (passage) {
        const act = () => this.#ferry.row(boat);
        return { label, note: where, value: t(`holdings.${passage.to}`), act };
      }
      const note = boat.due === null ? {} : { note: t('sea.hiredUntil', { when: dateText(boat.due) }) };
      return { label, value: where, ...note };
    });
  }

  /** The nearest place with a name, as text. */
  #whereabouts(boat: Boat): string {
    const { data, streamer } = this.world;
    if (boat.within !== '') return t('sea.liesUnder');
    const { x, y } = this.fleet.pixelOf(boat);
    if (!boat.expected && x === streamer.current.x && y === streamer.current.y) return t('sea.liesHere');
    const region = data.maps.getRegion(data.maps.getRegionIndex(x, y) ?? -1);
    const place = nameOfPlace(data.maps.placeOn(x, y)) || nameOfRegion(region);
    return place ? t('sea.lies', { place }) : t('sea.liesOut');
  }

  // --- Saves

  get sections(): readonly SaveSection[] {
    const { desk, harbour, ships, boarding, serpents, navigation } = this;
    return [
      this.#boats,
      ...[desk, harbour, ships, boarding, serpents, navigation, this.#ashore].map(({ section }) => section),
    ];
  }

  readonly #boats = section(SAVED, {
    write: () => ({
      boats: this.fleet.boats.map(writeBoat),
      aboard: this.#aboard(),
      crates: this.ships.wrecks.crates,
      convoy: this.#convoy,
    }),
    load: ({ boats, aboard, crates, convoy }) => {
      this.helm.release();
      this.#convoy = convoy;
      this.fleet.load(boats.map(boatOf));
      this.#returning = aboard;
      this.helm.isWaiting = aboard !== null;
      // Waves must not move the deck before the actors on it are restored.
      const deck = aboard?.at && this.fleet.byUid(aboard.uid);
      if (deck) this.fleet.heldStill.add(deck);
      this.ships.wrecks.clear();
      for (const crate of crates) this.ships.wrecks.float(crate);
    },
  });

  #aboard(): Aboard | null {
    if (this.#returning) return this.#returning;
    const { fleet, world } = this;
    const { boat: steered, underWay } = this.helm;
    if (steered) return { uid: steered.uid, at: null, underWay };
    const boat = fleet.underfoot();
    // Decks of other players' boats are unknown when the save is loaded: `SharedSea` has them.
    if (!boat || !(fleet.boats.includes(boat) || this.ships.shipOf(boat))) return null;
    return { uid: boat.uid, at: fleet.pointOn(boat, world.control.sitter.standingPlace) };
  }

  /** Returns the player to their boat once she is in the scene. Until then their body does not move. */
  #goBackAboard({ uid, at, underWay }: Aboard, seconds: number): void {
    const { fleet, helm, world } = this;
    const boat = fleet.byUid(uid);
    this.#waited += seconds;
    if (boat && !fleet.isInScene(boat) && !fleet.isMissing(boat) && this.#waited < BOAT_LOAD_TIMEOUT_S)
      return;
    this.#returning = null;
    this.#waited = 0;
    helm.isWaiting = false;
    if (boat?.within !== fleet.waters.rooms) return;
    const { yaw, pitch } = world.control.camera;
    if (at) {
      fleet.solidify(boat);
      const deck = fleet.deckPoint(boat, at);
      deck[1] += 0.05;
      world.body.place(deck);
      this.#isRestoring = true;
      void this.fights.peopled.then(() => {
        this.#isRestoring = false;
      });
    } else helm.take(boat, underWay);
    world.control.camera.yaw = yaw;
    world.control.camera.pitch = pitch;
  }

  end(): void {
    this.#guns.end();
    this.boarding.end();
    this.serpents.end();
    this.ships.end();
    this.desk.end();
    this.helm.end();
    this.fleet.end();
    this.#dial.end();
    this.#panel.end();
    this.#waves.end();
    for (const undo of this.#undo) undo();
  }
}
