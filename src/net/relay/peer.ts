/** Another player as this client knows them. */

import type { MutableVec3 } from '../../core/units';
import type { PeerInfo, Pose } from '../../rules/online/frames';
import type { GuildBadge } from '../../rules/online/guilds/guild';
import type { Honours } from '../../rules/online/honours';
import type { PeerLook } from '../../rules/online/looks';

export interface PeerRecord {
  readonly id: string;
  name: string;
  look: PeerLook | null;
  renown: number | null;
  honours: Honours;
  guild: GuildBadge | null;
  /** The last received pose; null until then. */
  pose: Pose | null;
  /** Position in the scene. Set by the world; null while the player is not shown. */
  feet: MutableVec3 | null;
  readonly height: number;
  readonly forward: MutableVec3;
}

const HEIGHT = 1.8;

export function peerOf({ id, name, look, renown, honours, guild, pose }: PeerInfo): PeerRecord {
  return { id, name, look, renown, honours, guild, pose, feet: null, height: HEIGHT, forward: [0, 0, 1] };
}
