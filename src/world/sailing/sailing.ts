/** Boats of the player's own: joins the fleet, the helm and the harbours to the world, and keeps them in saves. */

import { isRecord, type Json, type SaveSection } from '../../core/saveSection';
import type { MutableVec3, Vec3 } from '../../core/units';
import { modEnabled, readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/characterSheet';
import { WindDial } from '../../ui/hud/windDial';
import { dateText } from '../../ui/journal/dates';
import type { Holdings } from '../towns/holdings';
import type { WorldRuntime } from '../worldRuntime';
import { type Boat, Fleet, hullName } from './fleet';
import { Helm, MOD } from './helm';
import { keepBankShip, returnHired, sellBoats } from './shipyard';
import { Traffic } from './traffic';

/** Where the player was on a boat when the game was saved; without a point they held the helm. */
interface Aboard {
  readonly uid: number;
  readonly at: Vec3 | null;
}

/** Seconds between two looks at what was lent. */
const LOOKS_EVERY = 2;

export class Sailing {
  readonly fleet: Fleet;
  readonly helm: Helm;
  readonly #traffic: Traffic;
  readonly #dial: WindDial;
  /** Waits for the boat to be there. */
  #comesBack: Aboard | null = null;
  #sinceLook = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly holdings: Holdings,
    stage: HTMLElement,
  ) {
    this.fleet = new Fleet(world);
    this.helm = new Helm(world, this.fleet);
    this.#traffic = new Traffic(world, this.fleet, this.helm);
    this.#dial = new WindDial(stage);
    this.fleet.board = (boat) => this.helm.take(boat);
    sellBoats(world, this.fleet);
    this.#undo = [world.played.on((seconds) => this.#pass(seconds)), world.drawn.on(() => this.#showDial())];
  }

  #pass(seconds: number): void {
    if (this.#comesBack) this.#goBackAboard(this.#comesBack);
    this.#sinceLook += seconds;
    if (this.#sinceLook < LOOKS_EVERY) return;
    this.#sinceLook = 0;
    returnHired(this.world, this.fleet);
    keepBankShip(this.world, this.fleet, this.holdings);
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
    this.#dial.show({
      wind: wind.yaw - motion.yaw,
      strength: wind.speed,
      trim: hull.sailing > 0 && wish.sails ? motion.trim : null,
      speed: motion.speed,
    });
  }

  // --- The character sheet

  lines(): readonly Holding[] {
    if (!modEnabled(MOD)) return [];
    // A ship that lies in the harbour of the bank's books stands there already.
    const { mapPixel } = this.holdings.ship;
    const isKnown = (boat: Boat) => {
      const { x, y } = this.fleet.pixelOf(boat);
      return boat.banked && x === mapPixel?.x && y === mapPixel.y;
    };
    const boats = this.fleet.boats.filter((boat) => !isKnown(boat));
    return boats.map((boat) => ({
      label: t(boat.due === null ? 'sea.yours' : 'sea.hired', { boat: hullName(boat.hull) }),
      value: this.#whereabouts(boat),
      ...(boat.due === null ? {} : { note: t('sea.hiredUntil', { when: dateText(boat.due) }) }),
    }));
  }

  /** The nearest place that has a name. */
  #whereabouts(boat: Boat): string {
    const { data, streamer } = this.world;
    const { x, y } = this.fleet.pixelOf(boat);
    if (x === streamer.current.x && y === streamer.current.y) return t('sea.liesHere');
    const found = data.maps.locationAt(x, y);
    const region = data.maps.getRegionIndex(x, y);
    const place = found
      ? data.maps.getLocation(found.region, found.location)?.name
      : region !== null && data.maps.getRegion(region)?.name;
    return place ? t('sea.lies', { place }) : t('sea.liesOut');
  }

  // --- Saves

  get section(): SaveSection {
    const { key, timeStamps, write, load } = this.fleet.section;
    return {
      key,
      ...(timeStamps ? { timeStamps } : {}),
      write: () => ({ ...(write() as { readonly [key: string]: Json }), aboard: this.#aboard() }),
      load: (raw) => {
        this.helm.letGo();
        this.#traffic.clear();
        load(raw);
        this.#comesBack = isRecord(raw) ? readAboard(raw['aboard']) : null;
        this.helm.waits = this.#comesBack !== null;
      },
    };
  }

  #aboard(): Json {
    if (this.#comesBack) return { ...this.#comesBack };
    const { fleet, world } = this;
    if (this.helm.boat) return { uid: this.helm.boat.uid, at: null };
    const boat = fleet.underfoot();
    if (!boat) return null;
    const at = fleet.at(boat);
    const [x, y, z] = [0, 1, 2].map((axis) => world.body.pos[axis]! - at[axis]!) as MutableVec3;
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    return { uid: boat.uid, at: [x * cos - z * sin, y, x * sin + z * cos] };
  }

  /** As soon as she floats again; before that nobody falls into the water. */
  #goBackAboard({ uid, at }: Aboard): void {
    const { fleet, helm, world } = this;
    const boat = fleet.boats.find((one) => one.uid === uid);
    if (boat && !fleet.isUp(boat) && !fleet.isMissing(boat)) return;
    this.#comesBack = null;
    helm.waits = false;
    if (!boat || world.controller.mode !== 'exterior') return;
    const { yaw, pitch } = world.control.camera;
    if (at) {
      const deck = fleet.pointOf(boat, at, [0, 0, 0]);
      world.body.place([deck[0], deck[1] + 0.05, deck[2]]);
    } else helm.take(boat);
    world.control.camera.yaw = yaw;
    world.control.camera.pitch = pitch;
  }

  end(): void {
    this.#traffic.end();
    this.helm.end();
    this.fleet.end();
    this.#dial.end();
    for (const undo of this.#undo) undo();
  }
}

function readAboard(raw: Json | undefined): Aboard | null {
  if (!isRecord(raw) || typeof raw['uid'] !== 'number') return null;
  const at = Array.isArray(raw['at']) ? (raw['at'] as readonly Json[]) : null;
  const isPoint = at?.length === 3 && at.every((part) => typeof part === 'number' && Math.abs(part) < 100);
  return { uid: raw['uid'], at: isPoint ? (at as unknown as Vec3) : null };
}
