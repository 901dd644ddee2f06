/**
 * The player's choices after a ship has surrendered: take her cargo, take the ship, sink her or let her go.
 */

import { GOODS, piecesIn, stow, weightOf } from '../../../life/sea/goods';
import { readSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { hudText, messageBox } from '../../../ui/notify';
import { yesNo } from '../../../ui/parts/messageBox';
import { pickFromList } from '../../../ui/parts/pickFromList';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';
import type { PrivateerDesk } from '../harbour/privateerDesk';
import { doShipsFight } from '../seaMod';
import type { Boarding, FightKind } from './boarding';
import type { SeaShip } from './seaShip';
import type { ShipWorld } from './shipWorld';

/** Crew that sails a prize home, as a fraction of the crew that she needs; at least 2. */
const PRIZE_CREW_FRACTION = 0.25;
/** Greatest gap in metres between two hulls at which people can cross. */
const ALONGSIDE = 16;
/** Gold left by beaten pirates, per level of the player: at least `least`, plus up to `more`. */
const PLUNDER = { least: 25, more: 30 } as const;

export class Prizes {
  constructor(
    private readonly world: Uses<'clock' | 'mayLeave' | 'player'>,
    private readonly fleet: Fleet,
    private readonly ships: ShipWorld,
    private readonly boarding: Boarding,
    private readonly desk: PrivateerDesk,
    /** Brings the player and all loot from the other ship back to their own boat. */
    private readonly comeBack: (from: Boat, own: Boat) => void,
  ) {
    ships.used = (ship) => this.#use(ship);
    boarding.won = (ship, own, kind) => this.#won(ship, own, kind);
  }

  #use(ship: SeaShip): void {
    const { fleet, boarding } = this;
    const { record, mood, boat } = ship;
    if (boarding.on) return;
    const gap = ({ x, z, hull }: Boat) => Math.hypot(x - boat.x, z - boat.z) - hull.beam - boat.hull.beam;
    // On the other ship's deck, the player's boat beside her is meant.
    const own = fleet.playersBoat() ?? (fleet.underfoot() && fleet.boats.find((one) => gap(one) < ALONGSIDE));
    const hail = () => hudText(t('sea.ship.hail', { name: record.name, captain: record.captain }));
    if (!own || gap(own) > ALONGSIDE) hail();
    else if (mood === 'struck') this.#askWhatToDo(ship, own);
    else if (doShipsFight()) void this.#askToBoard(ship, own);
    else hail();
  }

  async #askToBoard(ship: SeaShip, own: Boat): Promise<void> {
    const { name } = ship.record;
    if (own.crew === 0) hudText(t('sea.board.alone'));
    const answer = await messageBox(t('sea.board.ask', { name }), { buttons: yesNo() });
    if (answer !== 0 || this.boarding.on || !this.fleet.isInScene(ship.boat)) return;
    if (ship.flag) this.desk.recordHarm(ship.flag, 'attacked');
    ship.provokedAt = this.world.clock.ownMinutes;
    this.boarding.begin('board', ship, own);
  }

  #won(ship: SeaShip, own: Boat, kind: FightKind): void {
    if (kind === 'board') {
      ship.mood = 'struck';
      this.#askWhatToDo(ship, own);
      return;
    }
    ship.mood = 'done';
    if (!readSetting('Naval', 'RaidPrize')) return;
    const { player } = this.world;
    const gold = player.level * Math.round(PLUNDER.least + Math.random() * PLUNDER.more);
    player.gold += gold;
    hudText(t('sea.fight.plunder', { gold }));
  }

  /** Asks the player what to do with a ship that has surrendered. */
  #askWhatToDo(ship: SeaShip, own: Boat): void {
    if (!this.world.mayLeave()) return;
    const needed = Math.max(2, Math.ceil(ship.boat.hull.needs * PRIZE_CREW_FRACTION));
    const choices = [
      { label: t('sea.prize.cargo'), act: () => this.#takeCargo(ship, own) },
      ...(own.crew >= needed
        ? [{ label: t('sea.prize.take', { needed }), act: () => this.#takeShip(ship, own, needed) }]
        : []),
      { label: t('sea.prize.sink'), act: () => this.#scuttle(ship, own) },
      { label: t('sea.prize.free'), act: () => this.#letGo(ship, own) },
    ];
    pickFromList(
      choices.map(({ label }) => label),
      (index) => {
        // In the shared world, she may have sunk meanwhile.
        if (this.fleet.isInScene(ship.boat)) choices[index]!.act();
      },
      ship.record.name,
      0,
      // The last blow of a fight opens the window. A further click must not choose an answer.
      true,
    );
  }

  #takeCargo(ship: SeaShip, own: Boat): void {
    const { hold } = ship.boat;
    let loaded = 0;
    // Most valuable by weight first: a small boat has little room.
    for (const good of [...GOODS].sort((a, b) => b.price / b.weight - a.price / a.weight)) {
      const room = Math.floor((own.hull.capacity - weightOf(own.hold)) / good.weight);
      const pieces = Math.min(Math.floor(piecesIn(hold, good.name)), room);
      if (pieces <= 0) continue;
      stow(hold, good.name, -pieces);
      stow(own.hold, good.name, pieces);
      loaded += pieces;
    }
    if (ship.flag && loaded > 0) this.desk.recordHarm(ship.flag, 'taken');
    hudText(t(loaded > 0 ? 'sea.prize.loaded' : 'sea.prize.empty', { loaded }));
    this.#askWhatToDo(ship, own);
  }

  /** A prize crew sails her to the nearest port, where she becomes the player's. */
  #takeShip(ship: SeaShip, own: Boat, needed: number): void {
    const { boat, record, flag } = ship;
    const { x, y } = this.fleet.pixelOf(boat);
    const away = ({ pixel }: { readonly pixel: { readonly x: number; readonly y: number } }) =>
      Math.hypot(pixel.x - x, pixel.y - y);
    const [port] = [...this.desk.ports.all.values()].sort((a, b) => away(a) - away(b));
    if (!port) return;
    if (this.fleet.refusal) {
      hudText(this.fleet.refusal);
      this.#askWhatToDo(ship, own);
      return;
    }
    this.comeBack(ship.boat, own);
    own.crew -= needed;
    this.ships.release(ship);
    this.ships.beaten.emit(boat, { sunk: false, won: true });
    this.fleet.removeStranger(boat);
    this.fleet.adopt(boat);
    this.fleet.sendOn(boat, port.pixel);
    Object.assign(boat, { prize: true, crew: needed, paid: this.world.clock.ownMinutes });
    if (flag) this.desk.recordHarm(flag, 'taken');
    this.desk.failEscort(record.name);
    hudText(t('sea.prize.sent', { name: record.name, port: port.name }));
    this.desk.recordVictory({ name: record.name, faction: record.faction, flag });
  }

  #scuttle(ship: SeaShip, own: Boat): void {
    this.comeBack(ship.boat, own);
    ship.lastHitBy = own;
    ship.boat.condition.hull = 0;
  }

  #letGo(ship: SeaShip, own: Boat): void {
    this.comeBack(ship.boat, own);
    ship.mood = 'done';
    hudText(t('sea.prize.freed', { name: ship.record.name }));
  }
}
