/**
 * Blows, arrows and spells between players who fight each other. The attacker sends them, and the victim's game
 * calculates the damage from the attacker's values, so a sender cannot make it up.
 */

import { frontOf } from '../../combat/battlefield';
import { yawOf } from '../../combat/foes/enemySteering';
import { hitSoundFor } from '../../combat/weapon/weaponSounds';
import { SOUND } from '../../core/codes/sounds';
import { flatDistance } from '../../core/maths/points';
import { yawBetween } from '../../core/maths/scalar';
import type { PeerRecord } from '../../net/relay/peer';
import { totalOf } from '../../rules/character/attributes';
import type { Swing } from '../../rules/combat/blow';
import { isAtSwingHeight, meleeHitConnects } from '../../rules/combat/knockback';
import { type ActiveEffect, RANGE, type SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import { isBow } from '../../rules/items/weapons';
import { endEffects, reveal } from '../../rules/magic/activeEffects';
import { readHarmfulSpell } from '../../rules/online/kindSpell';
import type { Body } from '../../rules/online/messages';
import { EFFECT } from '../../scenes/foes/bursts';
import type { Rival } from '../../scenes/people/creatures';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { PEER_RADIUS, type PeerFighter } from './peerFighter';

/** Milliseconds between two blows that count. */
const MIN_BLOW_INTERVAL_MS = 250;
/** Range in metres of a weapon, of arrows and thrown spells, and of spells around the caster. */
const [WEAPON_M, SHOT_M, AREA_M] = [5, 70, 5];
/** Timeout in milliseconds for the opponent's lower health after a blow. */
const WOUND_DELAY_MS = 1500;
const DEGREES = 180 / Math.PI;

/** Horizontal distance to a player in metres; infinite if they are not shown. */
export const metresTo = ({ body }: WorldRuntime, { feet }: Pick<PeerRecord, 'feet'>): number =>
  feet ? flatDistance(feet, body.pos) : Infinity;

export class PeerBlows {
  /** Time of the last blow that counted, by attacker. */
  readonly #struckAt = new Map<string, number>();
  /** Lasting effects that received blows have left on the player. */
  readonly #harm = new Set<ActiveEffect>();
  /** The player's last blow. */
  #sent: { readonly to: string; readonly at: number; readonly blow: Body<'duelBlow'> } | null = null;
  readonly end: () => void;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    /** The players that the player fights now. */
    private readonly rivals: () => readonly PeerRecord[],
    /** Sends a blow to one of them. Returns false if it was not sent. */
    private readonly tell: (to: PeerRecord, blow: Body<'duelBlow'>) => boolean,
  ) {
    this.end = world.events.spellCast.on((spell, target) => {
      if (spell.rangeType !== RANGE.around || target) return;
      for (const peer of rivals()) if (this.#isAround(peer)) this.#reach(peer, spell, 1);
    });
  }

  #isAround({ feet }: PeerRecord): boolean {
    const { pos } = this.world.body;
    return feet !== null && Math.hypot(flatDistance(feet, pos), feet[1] - pos[1]) <= AREA_M;
  }

  /** A swing by the player. Returns true if it was aimed at an opponent. */
  strike(weapon: ItemRecord | null, swing: Swing, reach: number): true | null {
    const rival = this.rivals().find((peer) => this.#meets(peer, reach));
    if (!rival) return null;
    this.#strikeWith(rival, weapon, { swing });
    return true;
  }

  /** Sends a blow. As against foes, it ends the player's invisibility. Returns false if it was not sent. */
  #send(peer: PeerRecord, blow: Body<'duelBlow'>): boolean {
    if (!this.tell(peer, blow)) return false;
    this.#sent = { to: peer.id, at: performance.now(), blow };
    reveal(this.world.player);
    return true;
  }

  /** Only the other game knows whether the blow wounds, so each one uses up the weapon's poison. */
  #strikeWith(peer: PeerRecord, weapon: ItemRecord | null, how: { swing: Swing } | { draw: number }): void {
    const sharp = totalOf(this.world.player, 'Sharp');
    if (this.#send(peer, { weapon: weapon && readItemRecord(weapon), sharp, ...how })) delete weapon?.poison;
  }

  /** Whether an opponent is near enough to shoot at the player. */
  get areInRange(): boolean {
    return this.rivals().some((peer) => metresTo(this.world, peer) <= SHOT_M);
  }

  #meets({ feet, height }: PeerRecord, reach: number): boolean {
    const { body, control } = this.world;
    if (!feet || !isAtSwingHeight(feet[1] - body.eye[1], height, reach)) return false;
    const distance = Math.max(0, flatDistance(feet, body.pos) - PEER_RADIUS);
    const yaw = yawOf(feet[0] - body.pos[0], feet[2] - body.pos[2]);
    const off = distance < 0.2 ? 0 : yawBetween(control.camera.yaw, yaw) * DEGREES;
    return meleeHitConnects(off, distance, reach);
  }

  /** Handles an arrow or spell that reaches a player; undefined if they are not an opponent. */
  rivalIn(peer: PeerRecord): Rival | undefined {
    return this.rivals().includes(peer) ? (by, draw) => this.#reach(peer, by, draw) : undefined;
  }

  #reach(peer: PeerRecord, by: ItemRecord | SpellRecord | null, draw: number): void {
    if (by && 'effects' in by) {
      const spell = readHarmfulSpell(by);
      if (spell) this.#send(peer, { spell });
    } else this.#strikeWith(peer, by, { draw });
  }

  /** Call when an opponent has lost health. Shows the wound if it may come from the player's last blow. */
  showWound({ id, feet, height }: PeerRecord): void {
    const { stage, player } = this.fights;
    const sent = this.#sent;
    if (!stage || !feet || sent?.to !== id || performance.now() - sent.at > WOUND_DELAY_MS) return;
    const at = frontOf({ feet, height, radius: PEER_RADIUS }, player);
    const { blow } = sent;
    this.world.playAt('spell' in blow ? SOUND.SpellBlast : hitSoundFor(blow.weapon), at);
    stage.bursts.show(EFFECT.blood, at, 0.6);
  }

  /** A received blow. This game checks its range and calculates the damage. */
  take(from: PeerFighter, blow: Body<'duelBlow'>): void {
    const { stage, player } = this.fights;
    const now = performance.now();
    const { id } = from.peer;
    if (!stage || now - (this.#struckAt.get(id) ?? Number.NEGATIVE_INFINITY) < MIN_BLOW_INTERVAL_MS) return;
    const reach = 'spell' in blow || isBow(blow.weapon) ? SHOT_M : WEAPON_M;
    if (metresTo(this.world, from.peer) > reach) return;
    this.#struckAt.set(id, now);
    const before = new Set(player.entity.activeEffects);
    if ('spell' in blow) stage.strikeBySpell(from, player, blow.spell);
    else {
      from.sharpen(blow.sharp);
      stage.hit(from, player, { weapon: blow.weapon, swing: blow.swing ?? 'side', draw: blow.draw ?? 1 });
    }
    for (const effect of player.entity.activeEffects) {
      // The powers of worn items begin again when one of them breaks.
      const isOwn = before.has(effect) || effect.source.startsWith('worn:');
      if (!isOwn) this.#harm.add(effect);
    }
  }

  /** Call at the end of the fight: otherwise the player could still die of a poison or a spell. */
  endHarm(): void {
    endEffects(this.world.player, (effect) => this.#harm.has(effect));
    this.#harm.clear();
  }
}
