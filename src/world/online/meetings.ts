/** Shows another player's profile, with what the player can do with them. */

import { Emitter } from '../../core/emitter';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { ItemRecord } from '../../rules/items/item';
import { weaponGleam } from '../../rules/magic/weaponGleam';
import { type Glow, type ItemLook, validateItemLook } from '../../rules/online/looks';
import { ELEMENT_COLOURS } from '../../scenes/foes/missileSprites';
import { t } from '../../text/textManager';
import { type PeerCardFacts, type PeerCardView, type PeerRow, showPeerCard } from '../../ui/online/peerCard';
import type { Uses } from '../uses';

/** Milliseconds without an answer until the profile is shown as silent. */
const ANSWER_TIMEOUT_MS = 3000;

/**
 * One record per opened card. Its identity, not the peer's id, tells a later callback whether its
 * card is still the current one.
 */
interface Shown {
  readonly peer: PeerRecord;
  readonly changed: Emitter;
  readonly askedAt: number;
  /**
   * Turns true once the client reports the request as sent; until then `update` tries again.
   */
  sent: boolean;
  card: PeerCardView['card'];
  renown: number | null;
}

/** The glow of an enchanted weapon. */
function glowOf(item: ItemRecord): Glow | null {
  const gleam = item.group === 'Weapons' ? weaponGleam(item) : null;
  // A colour missing from the table becomes [1, 1, 1], and a missing component becomes 1. Without
  // a gleam, entry 0 is looked up but the result is still null.
  const [red = 1, green = 1, blue = 1] = ELEMENT_COLOURS[gleam?.element ?? 0] ?? [];
  return gleam && { colour: [red, green, blue], strength: gleam.strength };
}

export class Meetings {
  #shown: Shown | null = null;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'player'>,
    private readonly client: RareziSessionClient,
    /** Menu entries for this player. */
    private readonly rowsFor: (peer: PeerRecord) => readonly PeerRow[],
  ) {
    this.#undo = [
      client.on('profileAsked', (from) => void client.send('profile', this.#ownProfile(), from)),
      client.on('profile', (from, profile) => {
        // Answers for a card that is closed or shows someone else are dropped. A late answer from
        // the right peer still replaces 'silent'.
        if (this.#shown?.peer.id === from) this.#fill(this.#shown, profile);
      }),
    ];
  }

  meet(peer: PeerRecord): void {
    const shown: Shown = {
      peer,
      changed: new Emitter(),
      askedAt: performance.now(),
      sent: false,
      card: 'asking',
      renown: this.client.renownOf(peer.id),
    };
    this.#shown = shown;
    showPeerCard(
      {
        changed: shown.changed,
        // Reads `shown` at each call, so a change to it must be followed by `changed.emit()`.
        view: () => ({
          name: peer.name || t('peer.someone'),
          look: peer.look,
          renown: shown.renown,
          honours: peer.honours,
          guild: peer.guild,
          card: shown.card,
        }),
        rows: () => this.rowsFor(peer),
      },
      () => {
        // If another `meet` has already replaced this card, closing the old one must not clear the
        // new one.
        if (this.#shown === shown) this.#shown = null;
      },
    );
  }

  /** Call once a frame. */
  update(): void {
    const shown = this.#shown;
    if (!shown) return;
    const renown = this.client.renownOf(shown.peer.id);
    // A null keeps the last known value on the card.
    if (renown !== null && renown !== shown.renown) {
      shown.renown = renown;
      shown.changed.emit();
    }
    if (shown.card !== 'asking') return;
    shown.sent ||= this.client.send('profileAsked', {}, shown.peer.id);
    // Counted from opening, not from sending: a card opened at 10000 turns silent in the first
    // frame at or after 13000, even if no request went out.
    if (performance.now() - shown.askedAt >= ANSWER_TIMEOUT_MS) this.#fill(shown, 'silent');
  }

  #fill(shown: Shown, card: PeerCardView['card']): void {
    shown.card = card;
    shown.changed.emit();
  }

  #ownProfile(): PeerCardFacts {
    const { gender, equip } = this.world.player;
    const worn = equip.slots.flatMap((item, equipSlot): ItemLook[] => {
      // `equipSlot` is the index in `slots`, so an item at index 2 keeps 2 even when earlier slots
      // are empty and left out.
      const look = item && validateItemLook({ ...item, equipSlot, glow: glowOf(item) });
      return look ? [look] : [];
    });
    return { gender, worn };
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
