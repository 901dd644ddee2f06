/**
 * Duels with other players, on the spot or on the arena's sand. The victim's game calculates each blow from the other
 * player's values, as for any foe, so a sender cannot make up the damage. Nobody dies: the loser is left with 1
 * health.
 */

import { yawOf } from '../../combat/foes/enemySteering';
import { numberOf, textOf, type UnknownRecord } from '../../core/loose';
import { flatDistance } from '../../core/maths/points';
import { ArenaBoutRelay } from '../../net/relay/arenaBoutRelay';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { healthPercent } from '../../rules/character/vitals';
import { DUEL_GROUND_M, duelHindrance, sheetOf } from '../../rules/online/duel';
import type { Body } from '../../rules/online/messages';
import { hasText, t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Countdown } from '../../ui/online/countdown';
import type { Offers } from '../../ui/online/offers';
import type { PeerRow } from '../../ui/online/peerCard';
import type { Arena } from '../fights/arena/arena';
import { type Fights, isInTown } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { metresTo, PeerBlows } from './peerBlows';
import { PeerFighter } from './peerFighter';
import { roomOf } from './sharedPlace';
import type { Spoils } from './spoils';

/** `going`: on the way to the sand. `counting`: agreed and about to begin. Blows count only while it is `live`. */
type State = 'asked' | 'incoming' | 'going' | 'counting' | 'live';

type Terms = Pick<Body<'duelAsked'>, 'sand' | 'gear'>;

interface Duel {
  /** The player's record, which is another one in each room. */
  peer: PeerRecord;
  /** When it was requested or accepted, or when the count began. */
  at: number;
  readonly sand: boolean;
  /** The winner claims a piece of the loser's gear. */
  readonly gear: boolean;
  state: State;
  /** The other player's values for the combat rules, as received. */
  sheet: unknown;
  opponent: PeerFighter | null;
  /** The player has been turned to the opponent. */
  faces: boolean;
  /** The player's health at the beginning, restored at the end. */
  health: number;
  /** The other player's remaining health in percent, as received. */
  theirs: number;
}

/** Milliseconds until a challenge expires. */
const CHALLENGE_MS = 60_000;
/** Milliseconds between two messages about the player's health. */
const HEALTH_INTERVAL_MS = 300;
/** Seconds between the agreement and the first blow. */
const COUNT_S = 3;
/** Height of the chest as a fraction of the body's. */
const CHEST = 0.75;
/** Milliseconds after a duel in which blows that come late do not use the other player. */
const AFTERMATH_MS = 2500;

const duelWith = (peer: PeerRecord, { sand, gear }: Terms, state: State, sheet: unknown): Duel => ({
  peer,
  at: performance.now(),
  sand,
  gear,
  state,
  sheet,
  opponent: null,
  faces: false,
  health: 0,
  theirs: 100,
});

/** Change of the rating after a bout of the season. */
const boutArgs = ({ rating, change }: UnknownRecord) => ({
  rating: numberOf(rating),
  change: numberOf(change) > 0 ? `+${numberOf(change)}` : numberOf(change),
});

export class Duelling {
  #duel: Duel | null = null;
  readonly blows: PeerBlows;
  #endedAt = Number.NEGATIVE_INFINITY;
  /** The health that was last sent. */
  #sentHealth = '';
  #sentHealthAt = 0;
  readonly #bouts = new ArenaBoutRelay({
    relay: () => (this.#duel?.sand && this.#duel.state !== 'asked' ? { o: this.#duel.peer.id } : null),
    dismiss: () => this.#end('drawn'),
  });
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly arena: Pick<Arena, 'isHere' | 'stepOntoSand'>,
    private readonly client: RareziSessionClient,
    private readonly offers: Offers,
    private readonly countdown: Countdown,
    private readonly count: (deed: 'duels' | 'duelsWon') => void,
    /** Called after a lost bout, which may count for the season or a tourney. */
    private readonly lostTo: (peer: string, sand: boolean) => void,
    private readonly spoils: Pick<Spoils, 'lost' | 'won'>,
  ) {
    const { combat } = world;
    this.blows = new PeerBlows(
      world,
      fights,
      () => (this.live && this.#duel ? [this.#duel.peer] : []),
      (peer, blow) => client.send('duelBlow', blow, peer.id),
    );
    combat.savedFromDeath.answer('duel', () => this.#preventDeath() || null);
    combat.battles.answer('duel', () => (this.#isOn ? world.player.health / world.player.maxHealth : null));
    combat.strikeOther.answer('duel', (weapon, swing, reach) => this.blows.strike(weapon, swing, reach));
    this.#undo = [
      client.on('duelAsked', (from, asked) => this.#receiveChallenge(from, asked)),
      client.on('duelAccepted', (from, sheet) => {
        const duel = this.#with(from, 'asked');
        if (!duel) {
          // Too late: the challenge has expired here, but the other player's count has begun.
          const peer = client.peers.get(from);
          if (peer) this.#sendOver(peer, 'drawn');
          return;
        }
        duel.sheet = sheet;
        this.#agreed(duel, 0);
      }),
      client.on('duelOver', (from, how) => {
        if (how !== 'lost') {
          if (this.#duel?.peer.id === from) this.#end(how);
          return;
        }
        const duel = this.#with(from, 'live');
        if (!duel) return;
        this.blows.showWound(duel.peer);
        this.#end('won');
      }),
      client.on('duelBlow', (from, blow) => {
        const opponent = this.#with(from, 'live')?.opponent;
        if (opponent) this.blows.take(opponent, blow);
      }),
      client.on('duelHealth', (from, health) => {
        // Their count may have ended a moment before this one.
        const duel = this.isAgainst(from) ? this.#duel : null;
        if (!duel) return;
        if (health < duel.theirs) this.blows.showWound(duel.peer);
        duel.theirs = health;
        duel.opponent?.showHealth(health);
        this.offers.setStatus('duel', this.#stateOf(duel));
      }),
      client.peerLeft.on(({ id }) => {
        // On the way to the sand both players leave the room.
        if (this.#duel?.peer.id === id && this.#duel.state !== 'going') this.#end('drawn');
      }),
      client.notice.on((kind, args) => {
        const told = `arena.season.${textOf(args['kept'])}`;
        if (kind === 'bout' && hasText(told)) hudText(t(told, boutArgs(args)));
      }),
      client.on('onSand', (from) => {
        const duel = this.#duel;
        const peer = client.peers.get(from);
        if (!peer || !this.#bouts.receive(from) || duel?.state !== 'going') return;
        duel.peer = peer;
        this.#countDown(duel);
      }),
    ];
  }

  get live(): boolean {
    return this.#duel?.state === 'live';
  }

  /** The duel has begun, or the count before it. */
  get #isOn(): boolean {
    return this.live || this.#duel?.state === 'counting';
  }

  isAgainst(peer: string): boolean {
    return this.#isOn && this.#duel?.peer.id === peer;
  }

  /** The use button also attacks: until a moment after the duel it must not open a window. */
  get keepsHandsFree(): boolean {
    return this.#isOn || performance.now() - this.#endedAt < AFTERMATH_MS;
  }

  /** Menu entries for a duel with this player. */
  rows(peer: PeerRecord): readonly PeerRow[] {
    const duel = this.#duel;
    const own = duel?.peer.id === peer.id ? duel.state : null;
    if (own !== null && own !== 'incoming') return [];
    const why = this.#hindrance(peer, duel !== null && own === null);
    if (own === null) {
      const ask = (label: string, terms: Partial<Terms> = {}) => ({
        label: t(label),
        why,
        act: () => this.#ask(peer, { sand: false, gear: false, ...terms }),
      });
      return [
        ask('duel.ask'),
        ...(this.arena.isHere ? [ask('duel.askSand', { sand: true })] : []),
        // In towns there is a law against it.
        ...(isInTown(this.world) ? [] : [ask('duel.askGear', { gear: true })]),
      ];
    }
    return [
      { label: t('duel.accept'), why, act: () => this.#accept() },
      { label: t('duel.decline'), why: '', act: () => this.#decline() },
    ];
  }

  /** The reason why no duel can begin; empty if one can. */
  #hindrance(peer: PeerRecord, busy: boolean): string {
    const hindrance = duelHindrance({
      outdoors: this.world.controller.mode === 'exterior',
      distance: metresTo(this.world, peer),
      busy: busy || this.world.combat.inBattle(),
    });
    return hindrance ? t(`duel.${hindrance}`) : '';
  }

  /** The current duel, if it is with this player and in this state. */
  #with(peer: string, state: State): Duel | null {
    const duel = this.#duel;
    return duel?.peer.id === peer && duel.state === state ? duel : null;
  }

  #sendOver(peer: PeerRecord, how: Body<'duelOver'>): void {
    this.client.send('duelOver', how, peer.id);
  }

  /** The current duel with this player, if it is in this state and for the same terms. */
  #onTerms(peer: string, state: State, { sand, gear }: Terms): Duel | null {
    const duel = this.#with(peer, state);
    return duel?.sand === sand && duel.gear === gear ? duel : null;
  }

  #ask(peer: PeerRecord, terms: Terms): void {
    // Their challenge came while their card was open.
    if (this.#onTerms(peer.id, 'incoming', terms)) {
      this.#accept();
      return;
    }
    if (!this.client.send('duelAsked', { sheet: sheetOf(this.world.player), ...terms }, peer.id)) {
      // Their card may have been open for a while.
      hudText(t('online.trade.why.left', { name: peer.name }));
      return;
    }
    this.#duel = duelWith(peer, terms, 'asked', null);
    hudText(t('duel.sent', { name: peer.name }));
  }

  /** Answers a challenge from the HUD. A reason against it is shown as a message. */
  #answer(agrees: boolean | null): void {
    const duel = this.#duel;
    if (agrees === null || duel?.state !== 'incoming') return;
    const why = agrees ? this.#hindrance(duel.peer, false) : '';
    if (why !== '') hudText(t('duel.cannot', { why }));
    else if (agrees) this.#accept();
    else this.#decline();
  }

  #accept(): void {
    const duel = this.#duel;
    if (duel?.state !== 'incoming') return;
    if (this.client.send('duelAccepted', sheetOf(this.world.player), duel.peer.id)) this.#agreed(duel, 1);
  }

  #decline(): void {
    const duel = this.#duel;
    if (duel?.state !== 'incoming') return;
    this.#sendOver(duel.peer, 'declined');
    this.#duel = null;
  }

  #yield(): void {
    if (!this.live || !this.#duel) return;
    this.#sendOver(this.#duel.peer, 'lost');
    this.#end('lost');
  }

  /** Begins here, or after both have gone to the sand, each to their side. */
  #agreed(duel: Duel, side: 0 | 1): void {
    // They may have died while the other player was thinking about it.
    if (this.world.combat.isPlayerDown()) {
      this.breakOff();
      return;
    }
    this.offers.withdraw('duel');
    if (!duel.sand) {
      this.#countDown(duel);
      return;
    }
    duel.state = 'going';
    duel.at = performance.now();
    void this.arena.stepOntoSand(side).then((isThere) => {
      if (this.#duel !== duel) return;
      if (isThere) this.#bouts.begin(duel.peer.id, this.client, roomOf(this.world, null), performance.now());
      else this.#end('drawn');
    });
  }

  #countDown(duel: Duel): void {
    duel.state = 'counting';
    duel.at = performance.now();
    // Loads the effects for blood and sparks, which a town may not have needed yet.
    void this.fights.stage?.prepare([]);
  }

  /** Turns the player to the opponent as soon as this one is there, and begins after the count. */
  #prepare(duel: Duel): void {
    const { control, body } = this.world;
    const { feet } = duel.peer;
    if (feet && !duel.faces) {
      duel.faces = true;
      control.face(yawOf(feet[0] - body.pos[0], feet[2] - body.pos[2]));
      // On a slope, a level view would pass over their head.
      const above = feet[1] + duel.peer.height * CHEST - body.eye[1];
      control.camera.pitch = Math.atan2(above, Math.max(1, flatDistance(feet, body.pos)));
    }
    const left = COUNT_S - (performance.now() - duel.at) / 1000;
    this.countdown.show(left);
    if (left <= 0) this.#begin(duel);
  }

  #begin(duel: Duel): void {
    duel.state = 'live';
    duel.opponent = new PeerFighter(duel.peer, duel.sheet);
    duel.opponent.showHealth(duel.theirs);
    duel.health = this.world.player.health;
    hudText(t('duel.begins', { name: duel.peer.name }));
    // Not a request: the keys that answer those must never end a duel.
    this.offers.showStatus({
      key: 'duel',
      text: this.#stateOf(duel),
      holds: { action: 'readyWeapon', label: t('duel.yield'), act: () => this.#yield() },
    });
    this.#sentHealth = '';
  }

  #stateOf({ peer, theirs }: Duel): string {
    return t('duel.live', { name: peer.name, health: theirs });
  }

  /** Sends the player's health, which the opponent sees. */
  #sendHealth(duel: Duel): void {
    const { player } = this.world;
    const health = healthPercent(player);
    if (this.#sentHealth === `${health}` || performance.now() - this.#sentHealthAt < HEALTH_INTERVAL_MS)
      return;
    if (!this.client.send('duelHealth', health, duel.peer.id)) return;
    this.#sentHealth = `${health}`;
    this.#sentHealthAt = performance.now();
  }

  #end(how: 'won' | 'lost' | 'drawn' | 'declined'): void {
    const duel = this.#duel;
    this.#duel = null;
    this.offers.withdraw('duel');
    this.offers.hideStatus('duel');
    this.countdown.show(0);
    const { player } = this.world;
    if (duel?.state === 'live') {
      this.#endedAt = performance.now();
      if (how === 'lost') this.lostTo(duel.peer.id, duel.sand);
      this.blows.endHarm();
      player.health = Math.max(player.health, duel.health);
      if (how !== 'drawn') this.count('duels');
      if (how === 'won') this.count('duelsWon');
      if (duel.gear && how === 'lost') this.spoils.lost(duel.peer.id);
      if (duel.gear && how === 'won') void this.spoils.won(duel.peer);
    }
    const wasAgreed = duel?.state === 'live' || duel?.state === 'counting' || duel?.state === 'going';
    if (duel && (wasAgreed || how === 'declined')) hudText(t(`duel.${how}`, { name: duel.peer.name }));
  }

  /** Call once a frame. Ends expired challenges, and the duel if a player runs away. */
  update(): void {
    const duel = this.#duel;
    this.#bouts.tick(performance.now());
    if (!duel || this.#duel !== duel) return;
    if (duel.state !== 'live' && duel.state !== 'counting') {
      if (performance.now() - duel.at <= CHALLENGE_MS) return;
      this.#end('drawn');
      if (duel.state === 'asked') hudText(t('online.trade.lost', { name: duel.peer.name }));
    } else if (this.#isBrokenOff(duel)) this.breakOff();
    else if (duel.state === 'counting') this.#prepare(duel);
    else this.#sendHealth(duel);
  }

  #isBrokenOff({ peer, sand }: Duel): boolean {
    const { controller, combat } = this.world;
    if (sand ? !combat.alone() : controller.mode !== 'exterior') return true;
    // `feet` is null for a moment while a player arrives or changes clothes.
    return peer.feet !== null && metresTo(this.world, peer) > DUEL_GROUND_M;
  }

  #receiveChallenge(from: string, { sheet, ...terms }: Body<'duelAsked'>): void {
    const peer = this.client.peers.get(from);
    if (!peer) return;
    // Both have challenged each other: the one with the lower id accepts.
    const isMutual = this.#onTerms(from, 'asked', terms) !== null;
    if (isMutual && from < this.client.id) return;
    if (this.#duel && !isMutual) {
      this.#sendOver(peer, 'declined');
      return;
    }
    this.#duel = duelWith(peer, terms, 'incoming', sheet);
    if (isMutual) {
      this.#accept();
      return;
    }
    this.offers.make({
      key: 'duel',
      text: t(terms.gear ? 'duel.askedGear' : terms.sand ? 'duel.askedSand' : 'duel.asked', {
        name: peer.name,
      }),
      lapsesAfterMs: CHALLENGE_MS,
      answer: (agrees) => this.#answer(agrees),
    });
  }

  /** Prevents death in a duel: the player loses it instead. */
  #preventDeath(): boolean {
    const duel = this.#duel;
    if (duel?.state !== 'live') return false;
    this.world.player.health = 1;
    this.#sendOver(duel.peer, 'lost');
    this.#end('lost');
    return true;
  }

  /** Ends the duel without a winner. Call before the last save, which must not have its wounds. */
  breakOff(): void {
    if (!this.#duel) return;
    this.#sendOver(this.#duel.peer, 'drawn');
    this.#end('drawn');
  }

  end(): void {
    this.breakOff();
    this.blows.end();
    for (const undo of this.#undo) undo();
  }
}
