/** The player whom this one looks at: target of spells, and of commands without a name. */

import { meetsBody } from '../../combat/missiles';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { WorldRuntime } from '../worldRuntime';
import { PEER_RADIUS } from './peerFighter';

/** Extra radius in metres, to make aiming easier. */
const EXTRA_RADIUS_M = 0.25;

/** The nearest player within `reach` metres, or null. Walls block the view. */
export function peerInAim(
  { control, controller }: Pick<WorldRuntime, 'control' | 'controller'>,
  client: RareziSessionClient,
  reach: number,
): PeerRecord | null {
  const { aimFrom } = control;
  let nearest = controller.scene.stage.collider.raycast(aimFrom, control.look, reach);
  let found: PeerRecord | null = null;
  for (const peer of client.peers.values()) {
    const { feet, height } = peer;
    if (!feet || !client.reachesPeer(peer.id)) continue;
    const body = { feet, height, radius: PEER_RADIUS };
    const away = meetsBody(aimFrom, control.look, Math.min(nearest, reach), body, EXTRA_RADIUS_M);
    if (away >= nearest) continue;
    nearest = away;
    found = peer;
  }
  return found;
}
