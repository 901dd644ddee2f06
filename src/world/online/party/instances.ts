/** At a dungeon's door: the one that everybody shares, or one of one's own, for the player and their party. */

import type { LocationRecord } from '../../../assets/records';
import { isPeerId } from '../../../rules/online/frames';
import { parseRoom } from '../../../rules/online/rooms';
import { t } from '../../../text/textManager';
import { hudText, messageBox } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Mates } from './mates';
import type { Party } from './party';

export class Instances {
  /** Whose dungeon the player is in, or about to enter; null for everybody's. */
  #owner: string | null = null;
  readonly #stop: () => void;

  constructor(
    world: Uses<'controller'>,
    private readonly party: Party,
    private readonly mates: Mates,
    private readonly character: string,
  ) {
    this.#stop = world.controller.entered.on(({ mode }) => {
      if (mode !== 'dungeon') this.#owner = null;
    });
  }

  get owner(): string | null {
    return this.#owner;
  }

  /** From a save: they wake where they have fallen asleep. */
  set owner(owner: unknown) {
    this.#owner = isPeerId(owner) ? owner : null;
  }

  /** The place is for others now: the player goes on in everybody's. */
  closed(): void {
    if (this.#owner === null) return;
    this.#owner = null;
    hudText(t('instance.door.refused'));
  }

  /** Members who are in a dungeon of somebody's own behind this very door. */
  #opened(map: number): readonly string[] {
    const members = this.party.state?.members ?? [];
    const owners = members.flatMap(({ id }) => {
      const room = parseRoom(this.mates.newsOf(id)?.spot.p);
      return room?.kind === 'instance' && room.map === map && room.owner !== this.character
        ? [room.owner]
        : [];
    });
    return [...new Set(owners)].filter((owner) => this.party.isMate(owner));
  }

  /** False if the player stays outside. */
  async choose({ name, mapTableData: { mapId } }: LocationRecord): Promise<boolean> {
    const owners = [null, this.character, ...this.#opened(mapId)];
    const buttons = owners.map((owner) => {
      if (owner === null) return t('instance.door.public');
      return owner === this.character
        ? t('instance.door.mine')
        : t('instance.door.join', { name: this.party.nameOf(owner) });
    });
    const choice = await messageBox(t('instance.door.line'), {
      title: name,
      buttons: [...buttons, t('instance.door.leave')],
    });
    const owner = owners[choice];
    if (owner === undefined) return false;
    this.#owner = owner;
    return true;
  }

  end(): void {
    this.#stop();
  }
}
