/** `/point`: marks the spot that the player looks at on the compass and map of players nearby and party members. */

import { type MutableVec3, mapPixelAt, metresFromUnits, unitsFromMetres } from '../../core/units';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { type SpotRecord, validateSpotRecord } from '../../rules/online/spot';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import type { Party } from './party/party';
import { roomCorner } from './sharedPlace';

const MAX_DISTANCE_M = 250;
/** Metres up to which a mark is shown on the compass. */
const SHOWN_RANGE_M = 3000;
/** Milliseconds that a mark is shown. */
const MARK_MS = 60_000;

interface Spot {
  readonly by: string;
  readonly c: SpotRecord['c'];
  /**
   * On this machine's `performance.now()` clock, counted from when the mark was stored here, so
   * clocks of different players are never compared.
   */
  readonly until: number;
}

/**
 * An empty `by` means the player's own mark, which `point` stores without a name.
 */
const spotName = (by: string): string => (by === '' ? t('online.spot') : t('online.spotOf', { name: by }));

export class Pointing {
  /** One mark for each player, by id. */
  readonly #spots = new Map<string, Spot>();
  /**
   * Scratch space that `roomCorner` overwrites on each call: read it at once and don't keep a
   * reference to it.
   */
  readonly #corner: MutableVec3 = [0, 0, 0];
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'control' | 'controller' | 'data' | 'hud' | 'streamer'>,
    private readonly client: RareziSessionClient,
    private readonly party: Party,
  ) {
    const { line } = party;
    // Each handler looks the name up among the peers of its own connection, as a party member need
    // not be nearby.
    this.#undo = [
      client.on('spot', (from, spot) => this.#hear(from, client.peers.get(from)?.name, spot)),
      line.on('mateSpot', (from, spot) => this.#hear(from, line.peers.get(from)?.name, spot)),
    ];
    world.hud.compassMarks.answer('pointing', () => this.#marks());
    world.hud.mapMarks.answer('pointing', () => this.#places());
  }

  /** Returns false indoors, where there is no compass. */
  point(): boolean {
    const { client, world, party } = this;
    const { controller, control } = world;
    if (controller.mode !== 'exterior') return false;
    const { position } = control.camera;
    const { collider } = controller.scene.stage;
    // Without a hit nearer than that, the mark lies 250 m ahead, even in mid-air.
    const away = Math.min(MAX_DISTANCE_M, collider.raycast(position, control.look, MAX_DISTANCE_M));
    // The spot is sent relative to the room's corner, because world positions differ between
    // players. With the corner at 100 m east, a spot at 130 m is sent as 30 m, in units.
    const corner = roomCorner(world, this.#corner);
    const [x, y, z] = position.map((part, axis) =>
      unitsFromMetres(part + control.look[axis as 0 | 1 | 2] * away - corner[axis as 0 | 1 | 2]),
    );
    const spot = validateSpotRecord({ s: 'point', c: [x, y, z], p: client.room });
    // Both sends run before the check, so a failure of one doesn't prevent the other. One success
    // is enough.
    const told = spot && [client.send('spot', spot), party.line.send('mateSpot', spot)];
    if (!spot || !told?.includes(true)) return false;
    this.#keep(client.id, '', spot);
    return true;
  }

  /**
   * A player's new mark replaces their old one and starts a full minute again.
   */
  #keep(who: string, by: string, { c }: SpotRecord): void {
    this.#spots.set(who, { by, c, until: performance.now() + MARK_MS });
  }

  #hear(from: string, name: string | undefined, spot: SpotRecord): void {
    if (!name) return;
    // A party member nearby sends it on both connections.
    const isNew = this.#spots.get(from)?.c.join() !== spot.c.join();
    // Must come after the comparison above, or no spot would ever count as new. A repeated spot
    // renews the time without a second message.
    this.#keep(from, name, spot);
    if (isNew) hudText(t('online.pointed', { name }));
  }

  #marks(): readonly CompassMark[] {
    if (this.#spots.size === 0 || this.world.controller.mode !== 'exterior') return [];
    const now = performance.now();
    const [east, , north] = roomCorner(this.world, this.#corner);
    const { pos } = this.world.body;
    for (const [who, { until }] of this.#spots) if (until < now) this.#spots.delete(who);
    return [...this.#spots.values()].flatMap(({ by, c: [x, , z] }): CompassMark[] => {
      // The reverse of `point`, with this player's current corner: 30 m from a corner at -500 m
      // gives -470 m.
      const xz = [east + metresFromUnits(x), north + metresFromUnits(z)] as const;
      return Math.hypot(xz[0] - pos[0], xz[1] - pos[2]) < SHOWN_RANGE_M
        ? [{ xz, mark: 'spot', a: 1, name: spotName(by) }]
        : [];
    });
  }

  /**
   * Map pixels come straight from the room's units, so no corner is added here.
   */
  #places(): readonly MapPlace[] {
    return [...this.#spots.values()].map(({ by, c: [x, , z] }) => ({
      name: spotName(by),
      region: '',
      kind: 'spots',
      rank: 2,
      pixel: mapPixelAt(x, z),
    }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#spots.clear();
  }
}
