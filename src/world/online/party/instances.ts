/** At a dungeon's entrance, the player chooses between the public one and a private one for them and their party. */

import type { LocationRecord } from '../../../assets/records';
import { isPeerId } from '../../../rules/online/frames';
import { parseRoom } from '../../../rules/online/rooms';
import { t } from '../../../text/textManager';
import { hudText, messageBox } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Mates } from './mates';
import type { Party } from './party';

export class Instances {
  /** Owner of the private dungeon that the player is in or enters; null for the public one. */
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

  /** Set from a save, so that the player continues in the same dungeon. */
  set owner(owner: unknown) {
    this.#owner = isPeerId(owner) ? owner : null;
  }

  /** The relay has refused the private dungeon: the player continues in the public one. */
  closed(): void {
    if (this.#owner === null) return;
    this.#owner = null;
    hudText(t('instance.door.refused'));
  }

  /** Owners of private dungeons behind this entrance that party members are in. */
  #opened(map: number): readonly string[] {
    const members = this.party.state?.members ?? [];
    const owners = members.flatMap(({ id }) => {
      const room = parseRoom(this.mates.newsOf(id)?.room);
      return room?.kind === 'instance' && room.map === map && room.owner !== this.character
        ? [room.owner]
        : [];
    });
    return [...new Set(owners)].filter((owner) => this.party.isMate(owner));
  }

  /** Returns false if the player stays outside. */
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
