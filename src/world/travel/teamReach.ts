/**
 * Where the horse and wagon are: with the player, in reach, or left somewhere and marked on compass and map.
 */

import { type MapPixel, mapIdOf, mapPixelAt } from '../../core/units';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { hasWagon } from '../../rules/items/carry';
import { comesAlong, type HorseView, hasHorse, horseWhereabouts } from '../../rules/property/transport';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { Uses } from '../uses';
import type { Team, TeamHost } from './team';

/** Metres within which both can be used, and within which the player reaches into the wagon. */
const NEAR_M = 40;
const WAGON_REACH_M = 9;
/** Distances in metres at which the compass marks them. Nearer, the player sees them. */
const COMPASS_RANGE_M = { from: 12, to: 1500 } as const;

interface Waiting {
  readonly what: 'yourHorse' | 'yourWagon';
  /** In world units. */
  readonly x: number;
  readonly z: number;
}
const NONE: readonly Waiting[] = [];

export class TeamReach {
  readonly #marks: CompassMark[] = [];

  constructor(
    private readonly world: Uses<'controller' | 'data' | 'doors' | 'hud' | 'player' | 'streamer'>,
    private readonly host: TeamHost,
    private readonly team: Team,
  ) {
    const { hud } = world;
    hud.compassMarks.answer('horse', () => this.#compassMarks());
    hud.mapMarks.answer('horse', () => this.#onMap());
  }

  get #view(): HorseView {
    const { record, wishes, transport } = this.host;
    const { HorseMode: horseMode, Mode: wagonMode, HorseStabled: horseStabled } = record;
    const view = { horseMode, wagonMode, horseStabled, transport, persistence: wishes.persistence };
    return { ...view, hasHorse: hasHorse(this.world.player) };
  }

  whereabouts(): ReturnType<typeof horseWhereabouts> {
    return horseWhereabouts(this.#view);
  }

  /** Whether the horse accompanies the player on a long journey. */
  get horseComes(): boolean {
    return comesAlong(this.#view, this.horse, this.host.wishes.travelsAlong);
  }

  get horse(): boolean {
    const { record } = this.host;
    const where = this.whereabouts();
    if (where !== 'waiting') return where === 'with';
    return record.HorseMode === 'HitchedToWagon'
      ? this.wagon()
      : this.team.distanceTo(record.HorseWorldX, record.HorseWorldZ) < NEAR_M;
  }

  /** A wagon that was never parked counts as being with the player. */
  wagon(metres = NEAR_M): boolean {
    const { record, wishes } = this.host;
    if (!wishes.persistence) return true;
    if (record.WagonStabled) return false;
    if (record.Mode !== 'Deployed' && record.HorseMode !== 'HitchedToWagon') return true;
    return this.team.distanceTo(record.WorldX, record.WorldZ) < metres;
  }

  /** Whether horse and wagon travel with the player. */
  get isWith(): { readonly horse: boolean; readonly wagon: boolean } {
    const { player } = this.world;
    const { record, wishes } = this.host;
    const waits = wishes.persistence && (record.Mode === 'Deployed' || record.WagonStabled);
    return { horse: hasHorse(player) && this.whereabouts() === 'with', wagon: hasWagon(player) && !waits };
  }

  /** Whether the player can open the wagon's inventory from here. */
  reachesWagon(): boolean {
    const { controller, doors } = this.world;
    const inside = controller.mode !== 'exterior';
    // From inside a building only a wagon that stands outside can be reached, and none from a cell.
    const { record, wishes } = this.host;
    const isOutside =
      wishes.persistence && (record.Mode === 'Deployed' || record.HorseMode === 'HitchedToWagon');
    if (inside && (!isOutside || doors.barredIn.first() !== null)) return false;
    return this.wagon(inside ? wishes.reachFromInside : WAGON_REACH_M);
  }

  // --- Stable

  /** Map pixel of the stable. Null if the horse is in none, or if an old save did not record which one. */
  get #stable(): MapPixel | null {
    const { HorseStabled, HorseWorldX, HorseWorldZ } = this.host.record;
    return HorseStabled && HorseWorldX !== 0 ? mapPixelAt(HorseWorldX, HorseWorldZ) : null;
  }

  get isStabledHere(): boolean {
    const at = this.#stable ?? this.world.streamer.current;
    return this.host.record.HorseStabled && mapIdOf(at) === mapIdOf(this.world.streamer.current);
  }

  get stableName(): string {
    const at = this.#stable;
    const place = at && nameOfPlace(this.world.data.maps.placeOn(at.x, at.y));
    return place ? t('ride.inStableOf', { place }) : t('ride.inStable');
  }

  /** Where the horse is, for the character sheet. */
  get horsePlace(): string {
    const where = this.whereabouts();
    return where === 'stabled' ? this.stableName : t(`ride.where.${where}`);
  }

  // --- Marks on compass and map

  #waiting(): readonly Waiting[] {
    const { player } = this.world;
    const { HorseMode, HorseWorldX, HorseWorldZ, Mode, WorldX, WorldZ } = this.host.record;
    const horse = HorseMode === 'LooseStationary' && hasHorse(player);
    const wagon = Mode === 'Deployed' && hasWagon(player);
    if (!(horse || wagon) || !this.host.wishes.persistence) return NONE;
    return [
      ...(horse ? [{ what: 'yourHorse', x: HorseWorldX, z: HorseWorldZ } as const] : []),
      ...(wagon ? [{ what: 'yourWagon', x: WorldX, z: WorldZ } as const] : []),
    ];
  }

  #compassMarks(): readonly CompassMark[] {
    const { controller, streamer } = this.world;
    this.#marks.length = 0;
    if (controller.mode !== 'exterior') return this.#marks;
    for (const { x, z } of this.#waiting()) {
      const away = this.team.distanceTo(x, z);
      if (away < COMPASS_RANGE_M.from || away > COMPASS_RANGE_M.to) continue;
      this.#marks.push({ xz: streamer.localFromWorld(x, z), mark: 'horse', a: 1 });
    }
    return this.#marks;
  }

  #onMap(): readonly MapPlace[] {
    const { maps } = this.world.data;
    const { HorseWorldX: x, HorseWorldZ: z } = this.host.record;
    const stabled = this.#stable ? [{ what: 'yourHorse', x, z } as const] : NONE;
    return [...this.#waiting(), ...stabled].map(({ what, x, z }) => {
      const pixel = mapPixelAt(x, z);
      const region = nameOfRegion(maps.getRegion(maps.getRegionIndex(pixel.x, pixel.y) ?? -1));
      return { name: t(`ride.${what}`), region, kind: 'spots', rank: 0, pixel };
    });
  }
}
