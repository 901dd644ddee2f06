/** After a fall in the shared world a friend can help the player up. Otherwise the player gets up far from all foes. */

import { flatDistance } from '../../../core/maths/points';
import { facing, MAP_PIXEL_METRES, type MapPixel, type Vec3 } from '../../../core/units';
import type { PeerRecord } from '../../../net/relay/peer';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Entity } from '../../../rules/entity';
import { endEffects, endLastingDamage } from '../../../rules/magic/activeEffects';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { PeerRow } from '../../../ui/online/peerCard';
import type { Fights } from '../../fights/fights';
import type { Uses } from '../../uses';
import type { WorldRuntime } from '../../worldRuntime';
import type { Mates } from './mates';
import type { Party } from './party';

/** Metres from which a friend can be helped up. */
const HELP_RANGE_M = 4;
/** Share of the health that the player has after a friend's help, and after rising alone. */
const [HELPED_HEALTH, RISEN_HEALTH] = [0.5, 0.75];
/** Metres that the player is carried away outdoors, and that no foe may be near there, or near a dungeon's entrance. */
const CARRIED_M = [300, 380, 220] as const;
const SAFE_RANGE_M = 70;
/** Metres from the middle of a breach within which its foes appear as soon as somebody comes. */
const BREACH_RANGE_M = 250;
const ENTRANCE_RANGE_M = 25;
const DIRECTIONS = 16;

function recover(player: Entity, share: number): void {
  player.health = Math.max(player.health, Math.ceil(player.maxHealth * share));
  player.fatigue = Math.max(player.fatigue, Math.ceil(player.maxFatigue * share));
  endEffects(player, ({ source }) => source.startsWith('poison:'));
  endLastingDamage(player);
}

export class Falls {
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'combat' | 'player'>,
    fights: Pick<Fights, 'getUp'>,
    private readonly client: RareziSessionClient,
    party: Party,
    private readonly mates: Mates,
  ) {
    this.#undo = [
      client.on('helpsUp', (from) => {
        const { player, body, combat } = world;
        const feet = client.peers.get(from)?.feet;
        // The friend's game shows the player where they were a moment ago. Where the friend is may not be known yet.
        const isFar = feet != null && flatDistance(feet, body.pos) > HELP_RANGE_M * 2;
        if (!party.isMate(from) || isFar || !combat.isPlayerDown()) return;
        fights.getUp(HELPED_HEALTH);
        recover(player, HELPED_HEALTH);
        hudText(t('party.helpedUp', { name: party.nameOf(from) }));
      }),
      mates.fell.on((id) => hudText(t('party.fell', { name: party.nameOf(id) }))),
    ];
  }

  rows({ id, name, feet }: PeerRecord): readonly PeerRow[] {
    if (!this.mates.isDown(id)) return [];
    const isNear = feet !== null && flatDistance(feet, this.world.body.pos) < HELP_RANGE_M;
    const act = () => {
      if (this.client.send('helpsUp', {}, id)) hudText(t('party.helpsUp', { name }));
    };
    return [{ label: t('party.helpUp'), why: isNear ? '' : t('party.helpUpFar'), act }];
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}

/** The character has fallen and was saved. It comes to in safety, cured of poison and no longer burning. */
export async function riseFromFall(
  world: WorldRuntime,
  fights: Pick<Fights, 'peopled' | 'stage'>,
  /** Where today's breach is. Its foes may not have appeared yet. */
  breach: MapPixel | null,
): Promise<void> {
  const { player, body, controller, control } = world;
  recover(player, RISEN_HEALTH);
  await fights.peopled;
  const foes = (fights.stage?.foes ?? []).filter(({ dead, isHostile }) => !dead && isHostile);
  const distanceTo = (at: Vec3) => Math.min(...foes.map(({ feet }) => flatDistance(feet, at)));
  const way = controller.inner?.arrival(0);
  if (way) {
    body.place([...way.position]);
    control.face(way.yaw);
    // Foes that stand at the entrance do not follow outside.
    if (distanceTo(way.position) < ENTRANCE_RANGE_M) await controller.leave();
  } else if (controller.mode === 'exterior') {
    const away = safeGround(world, distanceTo, breach);
    if (away) await world.stepBy(away);
  }
  hudText(t('online.revived'));
}

/** Metres east, up and north to dry ground far from all foes; null at sea. */
function safeGround(
  world: WorldRuntime,
  distanceTo: (at: Vec3) => number,
  breach: MapPixel | null,
): Vec3 | null {
  const { body, controller, streamer } = world;
  const corner = breach && streamer.pixelTranslation(breach.x, breach.y);
  const half = MAP_PIXEL_METRES / 2;
  const isBreachFar = (at: Vec3) =>
    !corner || Math.hypot(corner[0] + half - at[0], corner[2] + half - at[2]) > BREACH_RANGE_M;
  const [x, y, z] = body.pos;
  for (const metres of CARRIED_M)
    for (let turn = 0; turn < DIRECTIONS; turn++) {
      const [east, , north] = facing((turn * 2 * Math.PI) / DIRECTIONS);
      const at: Vec3 = [x + east * metres, y, z + north * metres];
      const ground = world.groundHeight(at[0], at[2]);
      const isDry = (controller.scene.waterAt(at[0], at[2]) ?? -Infinity) < ground;
      const isSafe = distanceTo(at) > SAFE_RANGE_M && isBreachFar(at);
      if (isDry && isSafe) return [east * metres, ground - y, north * metres];
    }
  return null;
}
