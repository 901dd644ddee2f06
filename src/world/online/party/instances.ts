/** At a dungeon's entrance, the player chooses between the public one and a private one for them and their party. */

import type { LocationRecord } from '../../../assets/records';
import { nameOfPlace } from '../../../land/places/placeNames';
import { isPeerId } from '../../../rules/online/frames';
import { isClosedToPublic, parseRoom } from '../../../rules/online/rooms';
import { t } from '../../../text/textManager';
import { hudText, messageBox } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Mates } from './mates';
import type { Party } from './party';

export class Instances {
  /** Owner of the private dungeon that the player is in or enters; null for the public one. */
  #owner: string | null = null;
  /** Whether `#owner` was set for the dungeon that the player enters next. */
  #isSet = false;
  /** By map id: the owner of the dungeon that the player was in last. The recall spell leads back there. */
  readonly #last = new Map<number, string | null>();
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'controller' | 'quests'>,
    private readonly party: Party,
    private readonly mates: Mates,
    private readonly character: string,
    private readonly isConnected: () => boolean,
  ) {
    const { entered, left } = world.controller;
    this.#undo = [
      entered.on(({ mode, location }) => {
        // A loaded game and a journey to a friend lead through the open land.
        if (mode === 'exterior') return;
        const isSet = this.#isSet;
        this.#isSet = false;
        if (mode !== 'dungeon' || !location) return;
        const { mapId } = location.mapTableData;
        if (!isSet) {
          // Not through the door: by a recall, or moved by a quest.
          const known = this.#last.get(mapId);
          this.#owner = known === undefined && this.#isOfQuest(location) ? this.#own : (known ?? null);
        }
        this.#last.set(mapId, this.#owner);
      }),
      // Not when the player arrives outside: a loaded game leads through there into its dungeon.
      left.on(({ mode }) => {
        if (mode === 'dungeon') this.#owner = null;
      }),
    ];
  }

  get owner(): string | null {
    const { mode, location } = this.world.controller.scene;
    const isClosed = mode === 'dungeon' && location !== null && isClosedToPublic(location.storedName);
    return this.#owner ?? (isClosed ? this.character : null);
  }

  /** Set from a save, so that the player continues in the same dungeon. */
  set owner(owner: unknown) {
    this.#owner = isPeerId(owner) ? owner : null;
    this.#isSet = true;
  }

  /** Call when the character is in the world. What a save has set is only for a dungeon that it was made in. */
  begin(): void {
    this.#isSet = false;
  }

  /** A party has one dungeon of its own, no matter who enters first. */
  get #own(): string {
    return this.party.state?.leader ?? this.character;
  }

  /** Strangers may have been everywhere in the public dungeon. Without a connection there are none. */
  #isOfQuest({ storedName, mapTableData }: LocationRecord): boolean {
    return (
      !isClosedToPublic(storedName) && this.isConnected() && this.world.quests.leadsTo(mapTableData.mapId)
    );
  }

  /** The relay has refused the private dungeon: the player continues in the public one, or in their own. */
  closed(): void {
    if (this.#owner === null) return;
    this.#owner = null;
    hudText(t('instance.door.refused'));
  }

  /** Party members behind this entrance, by the owner of the dungeon that they are in; null for the public one. */
  #inside(map: number): ReadonlyMap<string | null, readonly string[]> {
    const inside = new Map<string | null, readonly string[]>();
    for (const { id, name } of this.party.state?.members ?? []) {
      const room = this.party.isMate(id) ? parseRoom(this.mates.newsOf(id)?.spot?.p) : null;
      if ((room?.kind !== 'instance' && room?.kind !== 'dungeon') || room.map !== map) continue;
      const owner = room.kind === 'instance' ? room.owner : null;
      inside.set(owner, [...(inside.get(owner) ?? []), name]);
    }
    return inside;
  }

  /** Returns false if the player stays outside. */
  async choose(dungeon: LocationRecord): Promise<boolean> {
    const inside = this.#inside(dungeon.mapTableData.mapId);
    const isAlone = (this.party.state?.members.length ?? 1) < 2;
    const isClosed = isClosedToPublic(dungeon.storedName);
    const isOfQuest = this.#isOfQuest(dungeon);
    const owners = [...new Set([...inside.keys(), ...(isClosed || isOfQuest ? [] : [null]), this.#own])];
    const buttons = owners.map((owner) => {
      const names = inside.get(owner);
      if (names) return t('instance.door.follow', { names });
      return t(
        owner === null ? 'instance.door.public' : isAlone ? 'instance.door.alone' : 'instance.door.mine',
      );
    });
    const line = inside.size > 0 ? 'inside' : isClosed ? 'holdLine' : isOfQuest ? 'questHere' : 'line';
    const choice = await messageBox(t(`instance.door.${line}`), {
      title: nameOfPlace(dungeon),
      buttons: [...buttons, t('instance.door.leave')],
    });
    const owner = owners[choice];
    if (owner === undefined) return false;
    if (owner !== null && !this.isConnected()) {
      hudText(t('instance.door.unavailable'));
      return false;
    }
    this.owner = owner;
    return true;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
