/**
 * Helpful spells on other players: on the one in front of the camera, and on party members nearby. The receiver's
 * game calculates the effect, and may refuse spells from strangers.
 */

import { SOUND } from '../../core/codes/sounds';
import { flatDistance } from '../../core/maths/points';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { RANGE, type SpellRecord } from '../../rules/entity';
import { applySpell, payForSpell } from '../../rules/magic/cast';
import { readKindSpell } from '../../rules/online/kindSpell';
import { nameOf } from '../../rules/tableNames';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { PeerRow } from '../../ui/online/peerCard';
import { pickFromList } from '../../ui/parts/pickFromList';
import { CAST_REFUSALS } from '../fights/spellHand';
import type { Uses } from '../uses';
import type { Party } from './party/party';
import { PeerFighter } from './peerFighter';
import { peerInAim } from './peerInAim';

/** Range in metres of a touch, of a thrown spell, and of one around its caster. */
const [TOUCH_M, THROW_M, AREA_M] = [2.6, 30, 5];
/** Milliseconds between two spells that the player accepts from the same caster. */
const MIN_INTERVAL_MS = 250;

export class KindSpells {
  /** When each caster's last spell was accepted: two friends may heal the player at the same moment. */
  readonly #tookAt = new Map<string, number>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'clock' | 'combat' | 'control' | 'controller' | 'events' | 'playAt' | 'player'
    >,
    private readonly client: RareziSessionClient,
    private readonly party: Party,
  ) {
    this.#undo = [
      world.events.spellCast.on((spell, target) => {
        if (spell.rangeType === RANGE.around && target === null) this.#spread(spell);
      }),
      client.on('spell', (from, spell) => this.#take(from, spell)),
    ];
  }

  /** Menu entry to cast a helpful spell on a player nearby. */
  rows(peer: PeerRecord): readonly PeerRow[] {
    const { player, body, clock } = this.world;
    const spells = player.spells.filter((spell) => readKindSpell(spell) !== null);
    if (!this.client.castOk || spells.length === 0) return [];
    const isNear = () =>
      this.client.reachesPeer(peer.id) && peer.feet !== null && flatDistance(peer.feet, body.pos) < THROW_M;
    const cast = (spell: SpellRecord) => {
      // They may have moved away during the choice.
      if (!isNear()) {
        hudText(t('online.spellLate', { name: peer.name }));
        return;
      }
      const refusal = payForSpell(player, spell, clock.ownMinutes);
      if (refusal) hudText(t(CAST_REFUSALS[refusal]));
      else this.#give(peer, spell);
    };
    const act = () =>
      pickFromList(
        spells.map(({ name }) => nameOf('spell', name)),
        (index) => cast(spells[index]!),
        t('online.castOn', { name: peer.name }),
      );
    return [{ label: t('online.cast'), why: isNear() ? '' : t('online.castFar'), act }];
  }

  /** Casts a spell on the player in front of the camera. Returns false if there is none. */
  cast(spell: SpellRecord, pays: () => boolean, within: number): boolean {
    const { rangeType } = spell;
    if (!this.client.castOk || (rangeType !== RANGE.touch && rangeType !== RANGE.target)) return false;
    const kind = readKindSpell(spell);
    const reach = Math.min(within, rangeType === RANGE.touch ? TOUCH_M : THROW_M);
    const peer = kind && peerInAim(this.world, this.client, reach);
    if (!peer) return false;
    if (pays()) this.#give(peer, kind);
    return true;
  }

  #give(peer: PeerRecord, spell: SpellRecord): void {
    if (!this.#send(peer, spell)) return;
    this.world.playAt(SOUND.SpellBlast, this.world.body.eye, 0.5);
    hudText(t('online.spellOn', { spell: nameOf('spell', spell.name), name: peer.name }));
  }

  /** A spell around the caster also affects party members nearby. */
  #spread(spell: SpellRecord): void {
    const kind = this.client.castOk ? readKindSpell(spell) : null;
    if (!kind) return;
    for (const peer of this.client.peers.values()) {
      const isNear = peer.feet !== null && flatDistance(peer.feet, this.world.body.pos) < AREA_M;
      if (isNear && this.party.isMate(peer.id)) this.#send(peer, kind);
    }
  }

  #send({ id }: PeerRecord, spell: SpellRecord): boolean {
    return this.client.send('spell', spell, id);
  }

  #take(from: string, spell: SpellRecord): void {
    const { world, client, party } = this;
    const peer = client.peers.get(from);
    const now = performance.now();
    if (
      !peer?.feet ||
      now - (this.#tookAt.get(from) ?? -Infinity) < MIN_INTERVAL_MS ||
      world.combat.isPlayerDown()
    )
      return;
    if (!party.isMate(from) && !readSetting('Peers', 'Spells')) return;
    if (flatDistance(peer.feet, world.body.pos) > THROW_M + AREA_M) return;
    this.#tookAt.set(from, now);
    const caster = new PeerFighter(peer, { level: peer.look?.level }).entity;
    applySpell(caster, world.player, spell);
    world.playAt(SOUND.SpellBlast, world.body.eye, 0.4);
    hudText(t('online.spellFrom', { name: peer.name, spell: nameOf('spell', spell.name) }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
