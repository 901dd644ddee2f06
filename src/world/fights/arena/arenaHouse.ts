/** The arena's rooms: whether the player is inside, how to enter, and the positions of its markers. */

import type { LocationRecord } from '../../../assets/records';
import { BUILDING } from '../../../core/codes/places';
import { ARENA_BLOCK, arenaPlan, isArena } from '../../../scenes/arena/arenaPlan';
import type { Arrival, InnerScene } from '../../../scenes/innerScene';
import { queryParam } from '../../../systems/pageReport';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Uses } from '../../uses';

/** Numbers of the sand's markers: the player's side and the opponent's. */
export const [OWN_SIDE, OTHER_SIDE] = [0, 1];

/** Debug output of marker positions: `?probe`, or `cvo.pitProbes` = "1" in the browser's storage. */
export function pitProbesOn(): boolean {
  try {
    return queryParam('probe') !== null || localStorage.getItem('cvo.pitProbes') === '1';
  } catch {
    return false;
  }
}

export class ArenaHouse {
  constructor(
    private readonly world: Uses<'body' | 'controller' | 'data' | 'location' | 'streamer' | 'townOn'>,
  ) {}

  /** The scene while the player is inside, otherwise null. */
  get scene(): InnerScene | null {
    const { inner } = this.world.controller;
    return inner && isArena(inner.plan) ? inner : null;
  }

  /** It lies under the town hall, which villages lack. */
  get isHere(): boolean {
    const { data, streamer } = this.world;
    const sites = this.world.townOn(streamer.current)?.sites ?? [];
    const hasHall = sites.some(({ building }) => building.data.buildingType === BUILDING.Town4);
    return hasHall && data.blocks.getDungeonBlock(ARENA_BLOCK) !== null;
  }

  /** Shows a message and returns false if there is no arena. */
  async enter(arrive: (scene: InnerScene) => Arrival): Promise<boolean> {
    const { controller, data, body } = this.world;
    const block = data.blocks.getDungeonBlock(ARENA_BLOCK);
    const location: LocationRecord | null = controller.scene.location ?? this.world.location();
    if (!block || !location) {
      hudText(t('arena.ladder.closed'));
      return false;
    }
    const outside = controller.inner ? controller.outsidePosition : body.pos;
    const way = { position: [...outside] as const, yaw: controller.inner ? controller.outsideYaw : 0 };
    return controller.enter(arenaPlan(location, block), way, arrive);
  }

  mark(scene: InnerScene, number: number): Arrival {
    const marks = [...scene.markers()].filter(({ what }) => what.kind === 'quest');
    const mark = marks[number];
    if (!mark) console.warn(`[arena] marker ${number} is missing, using the entrance instead`);
    const spot = mark ?? scene.arrival(0);
    if (pitProbesOn()) console.info(`[arena] marker ${number} is at ${spot.position.map(Math.round)}`);
    return spot;
  }

  /** The cell of sentenced players. */
  cell(scene: InnerScene): Arrival {
    return scene.marked('start') ?? scene.arrival(0);
  }
}
