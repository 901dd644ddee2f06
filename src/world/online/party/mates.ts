/** Health and position of party members: portraits on the HUD, and marks on compass and maps. */

import { Emitter } from '../../../core/emitter';
import {
  MAP_PIXEL_UNITS,
  type MapPixel,
  type MutableVec3,
  mapPixelAt,
  mapPixelOrigin,
  metresFromUnits,
  unitsFromMetres,
} from '../../../core/units';
import { PLAYER_ID } from '../../../life/family/family';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { healthPercent } from '../../../rules/character/vitals';
import type { Body } from '../../../rules/online/messages';
import { validateSpotRecord } from '../../../rules/online/spot';
import { t } from '../../../text/textManager';
import type { CompassMark } from '../../../ui/hud/compass';
import type { PartyMember } from '../../../ui/hud/partyPanel';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import type { Uses } from '../../uses';
import { roomCorner } from '../sharedPlace';
import type { Party } from './party';
import { faceOf, type Presence, UNKNOWN_FACE } from './presence';

/** Seconds between checks for changes to send, and between two messages without a change. */
const [CHECK_INTERVAL_S, RESEND_INTERVAL_S] = [1, 8];
/**
 * Seconds between rebuilds of the portraits: at 60 frames a second, about every 18th frame.
 */
const FACES_INTERVAL_S = 0.3;
const NONE: readonly CompassMark[] = [];

type MateState = Body<'mate'>;

/** Null for a member beyond the edge of the map. */
export const pixelOfSpot = ({ spot }: MateState): MapPixel | null => spot && mapPixelAt(spot.c[0], spot.c[2]);

/**
 * Tells the party about this player and keeps what the others tell. `update` drives the sending
 * and the portraits, while the HUD asks for marks and map places whenever it needs them.
 */
export class Mates {
  /** A member's health has reached 0. */
  readonly fell = new Emitter<[id: string]>();
  /**
   * The last message of each member, by id. An entry goes when the member leaves the line.
   */
  readonly #news = new Map<string, MateState>();
  /**
   * Reused for each `roomCorner` call, to spare an allocation. Take the numbers out before the
   * next call.
   */
  readonly #corner: MutableVec3 = [0, 0, 0];
  #faces: readonly PartyMember[] = [];
  #untilFaces = 0;
  /**
   * Seconds until the next check. It runs on below 0 while no peer is on the line, so the first
   * one to come is told at the next update.
   */
  #wait = 0;
  #sinceTold = 0;
  /**
   * The last message that was sent, as JSON. Empty matches no message, which forces a send at the
   * next check.
   */
  #told = '';
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'controller' | 'data' | 'hud' | 'placeName' | 'player' | 'streamer'
    >,
    private readonly client: RareziSessionClient,
    private readonly party: Party,
    private readonly presence: Presence,
    private readonly character: string,
  ) {
    const { line } = party;
    this.#undo = [
      line.on('mate', (from, news) => {
        // Must be worked out before the news is stored, because `isDown` reads the stored news.
        // Health going from 40 to 0 counts as a fall; the same 0 sent again does not.
        const hasFallen = news.health === 0 && !this.isDown(from);
        this.#news.set(from, news);
        // Comes after storing, so that listeners already find the member down.
        if (hasFallen) this.fell.emit(from);
      }),
      line.peerLeft.on(({ id }) => this.#news.delete(id)),
      // A new member needs the current state.
      line.peerCame.on(() => {
        this.#told = '';
      }),
    ];
    world.hud.party.answer('players', () => this.#faces);
    world.hud.compassMarks.answer('party', () => this.#marks());
    world.hud.mapMarks.answer('party', () => this.#places());
  }

  newsOf(id: string): MateState | null {
    return this.#news.get(id) ?? null;
  }

  /** They have fallen, and have not risen yet. */
  isDown(id: string): boolean {
    // A member without news is not down: undefined is not 0.
    return this.newsOf(id)?.health === 0;
  }

  /** Party members in the same room within this distance. */
  around(metres: number): readonly string[] {
    const { client, party, world } = this;
    const [east, , north] = roomCorner(world, this.#corner);
    const { pos } = world.body;
    return [...client.peers.values()].flatMap(({ id, pose }) => {
      // Poses count from the room's corner and the body does not, so the corner is added first:
      // corner 100, pose 20 and body 90 are 30 metres apart. Height is ignored, and a peer without
      // a pose is out of any finite range.
      const away = pose ? Math.hypot(east + pose.x - pos[0], north + pose.z - pos[2]) : Infinity;
      return party.isMate(id) && away <= metres ? [id] : [];
    });
  }

  /** Call once a frame. */
  update(seconds: number): void {
    this.#untilFaces -= seconds;
    if (this.#untilFaces <= 0) {
      this.#untilFaces = FACES_INTERVAL_S;
      this.#faces = this.#look();
    }
    this.#wait -= seconds;
    this.#sinceTold += seconds;
    if (this.#wait > 0 || this.party.line.peers.size === 0) return;
    // Set even if nothing is sent below, so that the comparison runs once a second and not in
    // every frame.
    this.#wait = CHECK_INTERVAL_S;
    const news = this.#own();
    const told = JSON.stringify(news);
    // Unchanged news is still repeated once 8 seconds have passed since the last send.
    if (told === this.#told && this.#sinceTold < RESEND_INTERVAL_S) return;
    // After a failed send `#told` stays as it was, so the next check tries again.
    if (!this.party.line.send('mate', news)) return;
    this.#told = told;
    this.#sinceTold = 0;
  }

  #own(): MateState {
    const { world } = this;
    const { player, controller, streamer, body } = world;
    const isOutside = controller.mode === 'exterior';
    let at: readonly [number, number, number];
    if (isOutside) {
      const [x, y, z] = roomCorner(world, this.#corner);
      at = [body.pos[0] - x, body.pos[1] - y, body.pos[2] - z];
    } else {
      // Indoors the middle of the map pixel is sent, at height 0, so walking about inside causes
      // no new message.
      const { x, z } = mapPixelOrigin(streamer.current.x, streamer.current.y);
      const middle = MAP_PIXEL_UNITS / 2;
      at = [metresFromUnits(x + middle), 0, metresFromUnits(z + middle)];
    }
    // Rounded to a metre, so that a player who stands still sends nothing.
    const toUnits = (part: number) => unitsFromMetres(Math.round(part));
    // Used for both `spot.p` and `room`, so the two agree even while the client has no room.
    const room = this.client.room || 'way';
    return {
      health: healthPercent(player),
      spot: validateSpotRecord({ s: 'mate', c: at.map(toUnits), p: room }),
      room,
      place: world.placeName(),
      inside: isOutside ? null : controller.mode === 'dungeon' ? 'dungeon' : 'building',
    };
  }

  /** Rebuilt a few times a second, because the HUD reads it in every frame. */
  #look(): readonly PartyMember[] {
    const { state, line } = this.party;
    // A party of one shows no portraits.
    if (!state || state.members.length < 2) return [];
    const { player } = this.world;
    return state.members.map(({ id, name }): PartyMember => {
      const isSelf = id === this.character;
      const news = this.newsOf(id);
      // In the party, but not on the line at present. This note takes precedence over having
      // fallen, and that over being elsewhere.
      const isAway = !isSelf && !line.peers.has(id);
      // Without news nothing is claimed about where a member is.
      const isElsewhere = news !== null && news.room !== this.client.room;
      return {
        kind: 'member',
        id: isSelf ? PLAYER_ID : id,
        name,
        ...(isSelf ? faceOf(player) : (this.presence.faceOf(id) ?? UNKNOWN_FACE)),
        health: isSelf ? player.health / player.maxHealth : news && news.health / 100,
        ...(isAway ? { isAway } : {}),
        note: isAway
          ? t('party.awayNote')
          : this.isDown(id)
            ? t('party.downNote')
            : isElsewhere
              ? news.place
              : '',
        leads: id === state.leader,
      };
    });
  }

  /** Members in the same room are marked at their pose, others at their last received position. */
  #marks(): readonly CompassMark[] {
    const { client, world } = this;
    if (this.#news.size === 0) return NONE;
    const [east, , north] = roomCorner(world, this.#corner);
    const isOutside = world.controller.mode === 'exterior';
    return [...this.#news].flatMap(([id, { spot, inside }]): CompassMark[] => {
      // A pose comes first, being the live position. The received spot is up to a second or more
      // behind and is drawn fainter.
      const pose = client.peers.get(id)?.pose;
      const name = this.party.nameOf(id);
      if (pose) return [{ xz: [east + pose.x, north + pose.z], mark: 'mate', a: 1, name }];
      // A spot is of use only if both are outdoors, since one sent from indoors is just the middle
      // of a map pixel.
      if (!isOutside || inside !== null || !spot) return [];
      const [x, , z] = spot.c;
      return [{ xz: [east + metresFromUnits(x), north + metresFromUnits(z)], mark: 'mate', a: 0.7, name }];
    });
  }

  #places(): readonly MapPlace[] {
    // Unlike the compass, the map also shows members who are indoors, as a map pixel is exact
    // enough here. Those without a spot are left out.
    return [...this.#news].flatMap(([id, news]): MapPlace[] => {
      const pixel = pixelOfSpot(news);
      return pixel
        ? [{ name: this.party.nameOf(id), region: news.place, kind: 'mates', rank: 3, pixel }]
        : [];
    });
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
