/** The player's location as quests see it: reports entering and leaving, and moves the player. */

import type { LocationRecord } from '../../assets/records';
import { pixelOf } from '../../core/units';
import type { QuestEngine } from '../../quests/machine/engine';
import type { QuestSite, Whereabouts } from '../../quests/questHost';
import { questRespawn } from '../character/respawn';
import { beforeHouse, inMiddle } from '../landings';
import type { WorldRuntime } from '../worldRuntime';
import type { QuestSites } from './questSites';
import { questSpots } from './questSpots';

/**
 * Remembers the location of the last report and compares it with the current one, so that quests
 * hear of a change once and not on each frame.
 */
export class QuestTravels {
  /**
   * Null while the player is outside all locations, and at the start. The first report inside a
   * location therefore sends an entry without an exit.
   */
  #location: LocationRecord | null = null;

  constructor(
    private readonly world: WorldRuntime,
    private readonly sites: QuestSites,
  ) {}

  /**
   * Works in the wilderness too: without a location the map id is 0, both types are -1 and the
   * town name is empty. Region and climate come from the map pixel, so they do not depend on a
   * location.
   */
  whereabouts(): Whereabouts {
    const { controller, data, streamer } = this.world;
    const { scene, mode } = controller;
    const location = this.sites.here();
    const { x, y } = streamer.current;
    const region = data.maps.getRegionIndex(x, y);
    return {
      mapId: location?.mapTableData.mapId ?? 0,
      buildingKey: scene.site?.key ?? 0,
      insideDungeon: mode === 'dungeon',
      locationType: location?.mapTableData.locationType ?? -1,
      dungeonType: location?.mapTableData.dungeonType ?? -1,
      climate: data.maps.getClimateIndex(x, y),
      regionName: region === null ? '' : (data.maps.getRegion(region)?.storedName ?? ''),
      townName: location?.storedName ?? '',
    };
  }

  /** Every frame. Reports to the quests when the player has entered or left a location, and puts it on the map. */
  reportMoves(engine: QuestEngine): void {
    const location = this.sites.here();
    // Compares object identity, not map ids. The site lookup must return the same record while the
    // player stays, or the quests would get an exit and an entry again.
    if (location === this.#location) return;
    const from = this.#location?.mapTableData.locationType;
    this.#location = location;
    // The exit goes out before the entry, so a direct change from one location to another reaches
    // the quests in that order. The test against undefined lets a location type of 0 count.
    if (from !== undefined) engine.handle({ kind: 'exits', locationType: from });
    if (!location) return;
    const { mapId, locationType } = location.mapTableData;
    this.world.quests.knownPlaces.add(mapId);
    engine.handle({ kind: 'enters', locationType });
  }

  /** Moves the player to a site, for quests. */
  async moveTo({ mapId, buildingKey, siteType }: QuestSite, marker: number | null): Promise<void> {
    const { world } = this;
    const pixel = pixelOf(mapId);
    const at = world.data.maps.locationAt(pixel.x, pixel.y);
    const site = at && world.data.maps.getLocation(at.region, at.location);
    // A dungeon without a marker uses the respawn and skips the landing below. If no location is
    // found on the pixel, the move goes on to the landing in the middle.
    if (siteType === 'Dungeon' && marker === null && site) return questRespawn(world, site);
    const { bootDungeon } = await import('../bootDungeon');
    const landing = siteType === 'Building' ? beforeHouse(world.data, pixel, buildingKey) : inMiddle(pixel);
    return world.moveTo(landing, async () => {
      if (siteType === 'Town') return;
      await bootDungeon(world, {
        pixel,
        buildingKey,
        // A marker is first matched with the value of a spot, then used as an index. Marker 2
        // picks the spot whose value is 2, otherwise the third spot, and if there are fewer than
        // three, the default arrival.
        arrive: (scene) => {
          const spots = questSpots(scene);
          const numbered = spots.find(({ what }) => what.value === marker);
          return numbered ?? (marker === null ? undefined : spots[marker]) ?? scene.arrival(0);
        },
        outsideYaw: landing.yaw,
      });
    });
  }
}
