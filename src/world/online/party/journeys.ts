/**
 * Journeys of a party. The leader chooses the destination, members nearby are asked, and all set out together, each
 * at their own cost. Any member can also travel to another one.
 */

import { type MapPixel, mapPixelOrigin, metresFromUnits } from '../../../core/units';
import { nameOfPlace } from '../../../land/places/placeNames';
import { isFelt } from '../../../rules/magic/diseases';
import type { Body } from '../../../rules/online/messages';
import { parseRoom } from '../../../rules/online/rooms';
import { journeyText } from '../../../rules/travel/journey';
import type { InnerScene } from '../../../scenes/innerScene';
import { sentences } from '../../../text/compose';
import { t } from '../../../text/textManager';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import { hudText, messageBox } from '../../../ui/notify';
import type { Offers } from '../../../ui/online/offers';
import { partyTravelConfirmLines } from '../../../ui/online/partyJourney';
import { beforeHouse, type Destination, journeyEnd } from '../../landings';
import type { Departure } from '../../subjects/others';
import { planFromHere } from '../../travel/journeyTime';
import type { PlayerMaps } from '../../travel/playerMaps';
import type { WorldRuntime } from '../../worldRuntime';
import { buildingKeyOf } from '../sharedPlace';
import type { Instances } from './instances';
import { type Mates, pixelOfSpot } from './mates';
import type { Party } from './party';
import type { Presence } from './presence';

/** Metres around the leader in which members are asked. */
const GATHER_RANGE_M = 60;
/** Metres between the player and the friend to whom they travel. */
const STEPS_APART_M = 2;
/** Milliseconds to wait for answers. */
const ANSWER_TIMEOUT_MS = 20_000;

interface Call {
  readonly to: MapPlace;
  /** Members who were asked. */
  readonly asked: number;
  /** Members who have not agreed yet. */
  readonly waitsFor: Set<string>;
  /** Members who stay. */
  readonly stay: Set<string>;
  readonly setOut: (go: boolean) => void;
}

interface Offered {
  readonly to: MapPlace;
  /** Where the leader arrives. */
  readonly destination: Destination | undefined;
}

type PlayerSpot = NonNullable<Body<'mate'>['spot']>;

const mapOf = ({ p }: PlayerSpot): number | undefined => {
  const room = parseRoom(p);
  return room && 'map' in room ? room.map : undefined;
};

export class Journeys {
  #called: Call | null = null;
  /** The destination, if the player has agreed to come along. */
  #along: Offered | null = null;
  #offered: Offered | null = null;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly party: Party,
    private readonly mates: Mates,
    private readonly presence: Presence,
    private readonly instances: Pick<Instances, 'owner'>,
    private readonly maps: PlayerMaps,
    private readonly offers: Offers,
    /** The room that the player is in. */
    private readonly room: () => string,
  ) {
    const { line } = party;
    this.#undo = [
      line.on('journeyAnswered', (from, comes) => this.#hearAnswer(from, comes)),
      line.peerLeft.on(({ id }) => this.#hearAnswer(id, false)),
      line.on('journeyCalled', (from, call) => {
        if (from === party.state?.leader) this.#hearCall(from, call);
      }),
      line.on('journeyBegins', (from, goes) => {
        if (from !== party.state?.leader) return;
        if (goes) this.#follow();
        else this.#forget();
      }),
    ];
  }

  // --- The leader

  /** Asks the members nearby. Resolves when it is time to set out. */
  async call(to: MapPlace, aboard: boolean): Promise<Departure | null> {
    const { party, mates, presence } = this;
    if (this.#called) {
      this.#tellOf(this.#called);
      return null;
    }
    if (!party.leads) return 'alone';
    const members = party.state?.members ?? [];
    const fallen = members.flatMap(({ id }) => (mates.isDown(id) ? [id] : []));
    const here = mates.around(GATHER_RANGE_M).filter((id) => !fallen.includes(id));
    const far = members.flatMap(({ id }) => (this.#isInSight(id) && !here.includes(id) ? [id] : []));
    const missing = new Set([...fallen, ...presence.expected, ...far]);
    if (missing.size > 0 && !(await this.#askToLeave([...missing]))) return null;
    if (here.length === 0) return 'alone';
    const { name, pixel } = to;
    if (!party.line.send('journeyCalled', { name, pixel, members: here, aboard }))
      return this.#askToGoAlone();
    return this.#gather(to, here);
  }

  /** Also tells how to call it off. */
  #tellOf({ to, asked }: Call): void {
    hudText(t('journey.called', { place: to.name, n: asked }));
  }

  /** Somewhere in the same town or the same stretch of land, perhaps indoors. */
  #isInSight(id: string): boolean {
    const news = this.mates.newsOf(id);
    const pixel = news && pixelOfSpot(news);
    const { x, y } = this.world.streamer.current;
    return this.party.isMate(id) && pixel?.x === x && pixel.y === y;
  }

  #gather(to: MapPlace, here: readonly string[]): Promise<Departure | null> {
    const { party } = this;
    return new Promise((resolve) => {
      const timer = setTimeout(() => this.#called?.setOut(true), ANSWER_TIMEOUT_MS);
      let isAsked = false;
      const setOut = async (wants: boolean) => {
        // An answer that comes while the leader decides about those who stay.
        if (wants && isAsked) return;
        isAsked = true;
        clearTimeout(timer);
        const { stay, waitsFor } = call;
        const left = [...stay, ...waitsFor];
        const isWanted = wants && (left.length === 0 || (await this.#askToLeave(left)));
        // Meanwhile the leader may have gone indoors or been drawn into a fight. The others must not go alone.
        const goes = isWanted && this.maps.mayTravel();
        this.#called = null;
        const isHeard = party.line.send('journeyBegins', goes);
        if (!goes) resolve(null);
        else if (!isHeard) resolve(await this.#askToGoAlone());
        else resolve(left.length < here.length ? 'together' : 'alone');
      };
      const call: Call = {
        to,
        asked: here.length,
        waitsFor: new Set(here),
        stay: new Set(),
        setOut: (wants) => void setOut(wants),
      };
      this.#called = call;
      this.#tellOf(call);
    });
  }

  /** Says why these members would stay behind. Resolves with true if the leader goes without them. */
  async #askToLeave(members: readonly string[]): Promise<boolean> {
    const lines = members.map((id) => {
      const name = this.party.nameOf(id);
      if (this.mates.isDown(id)) return t('journey.left.down', { name });
      if (this.presence.expected.includes(id)) return t('journey.left.away', { name });
      return t(this.#called ? 'journey.left.stays' : 'journey.left.far', { name });
    });
    const buttons = [t('journey.wait'), t('journey.leave')];
    return (await messageBox(lines, { buttons })) === 1;
  }

  /** The members cannot be reached: asks whether to go without them. */
  async #askToGoAlone(): Promise<Departure | null> {
    const buttons = [t('travel.go'), t('keys.cancel')];
    return (await messageBox(t('journey.unheard'), { buttons })) === 0 ? 'alone' : null;
  }

  #hearAnswer(from: string, comes: boolean): void {
    const call = this.#called;
    if (!call?.waitsFor.delete(from)) return;
    if (!comes) call.stay.add(from);
    if (call.waitsFor.size === 0) call.setOut(true);
  }

  // --- The others

  #hearCall(from: string, { name: told, pixel, members, aboard }: Body<'journeyCalled'>): void {
    // The leader knows who is near. This game may not have the leader's position yet.
    if (this.world.combat.isPlayerDown() || !members.includes(this.party.self)) return;
    const { maps } = this.world.data;
    // The leader's game may be in another language.
    const name = nameOfPlace(maps.placeOn(pixel.x, pixel.y)) || told;
    const to: MapPlace = { name, region: '', kind: 'spots', rank: 0, pixel };
    if (maps.getRegionIndex(pixel.x, pixel.y) === null) return;
    // By ship one comes to the quay, by land to the gate, which may be locked. They arrive together.
    const destination = aboard === undefined ? undefined : { landing: journeyEnd(this.world, pixel, aboard) };
    this.#offered = { to, destination };
    this.#along = null;
    const lines = partyTravelConfirmLines(name, '', this.#sum(to), this.#isIll);
    this.offers.make({
      key: 'journey',
      text: sentences(t('journey.calls', { name: this.party.nameOf(from) }), ...lines),
      lapsesAfterMs: ANSWER_TIMEOUT_MS,
      answer: (agrees) => this.#answer(agrees === true),
    });
  }

  #answer(agrees: boolean): void {
    this.#along = agrees ? this.#offered : null;
    this.#offered = null;
    this.party.line.send('journeyAnswered', agrees);
    if (agrees) hudText(t('journey.comes'));
  }

  #follow(): void {
    const along = this.#along;
    this.#forget();
    if (along) void this.maps.travelTo(along.to, along.destination);
  }

  #forget(): void {
    this.#along = null;
    this.#offered = null;
    this.offers.withdraw('journey');
  }

  // --- To another member

  #sum({ pixel }: MapPlace): string {
    return journeyText(planFromHere(this.world, pixel));
  }

  get #isIll(): boolean {
    return this.world.player.activeEffects.some(
      (effect) => (effect.kind === 'disease' && isFelt(effect)) || effect.source.startsWith('poison:'),
    );
  }

  /** Travels to where a member is, also inside. Returns null, or the reason why it is not possible. */
  async travelToMate(id: string): Promise<string | null> {
    const { world, maps, party } = this;
    const name = party.nameOf(id);
    const news = this.mates.newsOf(id);
    const pixel = news && pixelOfSpot(news);
    if (!news?.spot || !pixel) return t('journey.nowhere', { name });
    const { spot, place } = news;
    // The open land of a whole region is one room.
    const isSamePlace = spot.p === this.room() && parseRoom(spot.p)?.kind !== 'land';
    if (isSamePlace || this.mates.around(GATHER_RANGE_M).includes(id)) return t('journey.isHere', { name });
    // Two dungeons may lie behind the same door: changing between them is no journey.
    const isBehindDoor = world.controller.mode === 'dungeon' && mapOf(spot) === this.#mapHere;
    if (isBehindDoor ? !this.#mayChange() : !maps.mayTravel()) return null;
    if (isBehindDoor) {
      const { landing, onward } = this.#beside(spot, pixel);
      await world.moveTo(landing, onward);
      return null;
    }
    const to: MapPlace = { name: place || name, region: '', kind: 'spots', rank: 0, pixel };
    const lines = partyTravelConfirmLines(name, place, this.#sum(to), this.#isIll);
    const buttons = [t('travel.go'), t('keys.cancel')];
    if ((await messageBox(lines, { buttons })) === 0) await maps.travelTo(to, this.#beside(spot, pixel));
    return null;
  }

  get #mapHere(): number | undefined {
    return this.world.controller.scene.location?.mapTableData.mapId;
  }

  /** Shows a message if not. */
  #mayChange(): boolean {
    const isFought = this.world.combat.inBattle();
    if (isFought) hudText(t('travel.enemies'));
    return !isFought && this.world.mayLeave();
  }

  /** Two steps from them and facing them, or behind the same door. */
  #beside({ p, c: [x, y, z] }: PlayerSpot, pixel: MapPixel): Destination {
    const { world, instances } = this;
    const room = parseRoom(p);
    if (room?.kind === 'land') {
      const corner = mapPixelOrigin(pixel.x, pixel.y);
      const [east, up, north] = [x - corner.x, y, z - corner.z].map(metresFromUnits) as [
        number,
        number,
        number,
      ];
      return { landing: { pixel, outside: [east, up, north - STEPS_APART_M], yaw: 0 } };
    }
    const buildingKey = room ? buildingKeyOf(room) : 0;
    // They come out by the same door.
    const landing = beforeHouse(world.data, pixel, buildingKey);
    const onward = async () => {
      if (!room || room.kind === 'party') return;
      const { bootDungeon } = await import('../../bootDungeon');
      instances.owner = room.kind === 'instance' ? room.owner : null;
      const arrive = (scene: InnerScene) => scene.arrival(0);
      await bootDungeon(world, { pixel, buildingKey, arrive, outsideYaw: landing.yaw });
    };
    return { landing, onward };
  }

  // --- The chat command

  /** Carries out `/journey`. Returns a text for the player, or null. */
  command(argument: string): string | null {
    const { party } = this;
    if (!party.state) return t('chat.noParty');
    if (argument === 'leader' && !party.leads) {
      void this.travelToMate(party.state.leader).then((why) => why !== null && hudText(why));
      return null;
    }
    if (party.leads) {
      if (!this.#called) return t('journey.choose');
      this.#called.setOut(false);
      hudText(t('journey.calledOff'));
      return t('journey.calledOff');
    }
    if (!this.#offered) return t(this.#along ? 'journey.comes' : 'journey.none');
    this.offers.withdraw('journey');
    this.#answer(true);
    return null;
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#called?.setOut(false);
  }
}
