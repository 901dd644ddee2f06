/** Another player before one's eyes: whoever spells, invitations and commands without a name are meant for. */

import { meetsBody } from '../../combat/missiles';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { WorldRuntime } from '../worldRuntime';
import { PEER_RADIUS } from './peerFighter';

/** So much wider than a body is what one may aim at: a friend is no foe to be missed. */
const EASY = 0.25;

/** The nearest within so many metres; null when nobody is there, or a wall is before them. */
export function peerInAim(
  { control, controller }: Pick<WorldRuntime, 'control' | 'controller'>,
  client: RareziSessionClient,
  reach: number,
): PeerRecord | null {
  const { position } = control.camera;
  let nearest = controller.scene.stage.collider.raycast(position, control.look, reach);
  let found: PeerRecord | null = null;
  for (const peer of client.peers.values()) {
    const { feet, height } = peer;
    if (!feet || !client.reachesPeer(peer.id)) continue;
    const body = { feet, height, radius: PEER_RADIUS };
    const away = meetsBody(position, control.look, Math.min(nearest, reach), body, EASY);
    if (away >= nearest) continue;
    nearest = away;
    found = peer;
  }
  return found;
}
