/**
 * Duels with other players, where one stands or on the sand of the arena. Whoever is struck reckons the blow by the
 * other's strength, as with any foe, so nobody takes harm from a figure that somebody else has made up. Whoever would die
 * has lost, and stands with one breath left.
 */

import { numberOf, textOf, type UnknownRecord } from '../../core/loose';
import { ArenaBoutRelay } from '../../net/relay/arenaBoutRelay';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { DUEL_GROUND_M, duelHindrance, sheetOf } from '../../rules/online/duel';
import type { Body } from '../../rules/online/messages';
import { hasText, t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Offers } from '../../ui/online/offers';
import type { PeerRow } from '../../ui/online/peerCard';
import type { Arena } from '../fights/arena/arena';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { metresTo, PeerBlows } from './peerBlows';
import { PeerFighter } from './peerFighter';
import { roomOf } from './sharedPlace';

/** On the way to the sand nobody strikes yet. */
type State = 'asked' | 'incoming' | 'going' | 'live';

interface Duel {
  /** Another record in each room. */
  peer: PeerRecord;
  /** When it was asked for, or agreed on. */
  at: number;
  readonly sand: boolean;
  state: State;
  /** By what the other one's blows are reckoned, as they told it. */
  sheet: unknown;
  opponent: PeerFighter | null;
  /** What the player had when it began, and has again when it is over. */
  health: number;
  /** Percent of their health that the other one has left, as they tell it. */
  theirs: number;
}

/** Milliseconds that a challenge stands. */
const STANDS = 60_000;
/** Milliseconds between two tellings of what one has left. */
const TELLS_EVERY = 300;

const duelWith = (peer: PeerRecord, sand: boolean, state: State, sheet: unknown): Duel => ({
  peer,
  at: performance.now(),
  sand,
  state,
  sheet,
  opponent: null,
  health: 0,
  theirs: 100,
});

/** What the season's board makes of a bout. */
const boutArgs = ({ rating, change }: UnknownRecord) => ({
  rating: numberOf(rating),
  change: numberOf(change) > 0 ? `+${numberOf(change)}` : numberOf(change),
});

export class Duelling {
  #duel: Duel | null = null;
  readonly blows: PeerBlows;
  /** What the other side knows of one's health. */
  #told = '';
  #toldAt = 0;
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
    private readonly count: (deed: 'duels' | 'duelsWon') => void,
    /** A bout on the sand counts for the season, and one in a crown's capital for its tourney. */
    private readonly lostTo: (peer: string, sand: boolean) => void,
  ) {
    const { combat } = world;
    this.blows = new PeerBlows(
      world,
      fights,
      () => (this.live && this.#duel ? [this.#duel.peer] : []),
      (peer, blow) => client.send('duelBlow', blow, peer.id),
    );
    combat.savedFromDeath.answer('duel', () => this.#spared() || null);
    combat.strikeOther.answer('duel', (weapon, swing, reach) => this.blows.strike(weapon, swing, reach));
    this.#undo = [
      client.on('duelAsked', (from, asked) => this.#hearAsked(from, asked)),
      client.on('duelAccepted', (from, sheet) => {
        const duel = this.#with(from, 'asked');
        if (!duel) return;
        duel.sheet = sheet;
        this.#agreed(duel, 0);
      }),
      client.on('duelOver', (from, how) => {
        if (how !== 'lost') {
          if (this.#duel?.peer.id === from) this.#end(how);
        } else if (this.#with(from, 'live')) this.#end('won');
      }),
      client.on('duelBlow', (from, blow) => {
        const opponent = this.#with(from, 'live')?.opponent;
        if (opponent) this.blows.take(opponent, blow);
      }),
      client.on('duelHealth', (from, health) => {
        const duel = this.#with(from, 'live');
        if (!duel) return;
        duel.theirs = health;
        this.offers.setText('duel', this.#stateOf(duel));
      }),
      client.peerLeft.on(({ id }) => {
        // On the way to the sand both leave the street.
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
        this.#begin(duel);
      }),
    ];
  }

  get live(): boolean {
    return this.#duel?.state === 'live';
  }

  isAgainst(peer: string): boolean {
    return this.live && this.#duel?.peer.id === peer;
  }

  /** What can be done about a duel with somebody. */
  rows(peer: PeerRecord): readonly PeerRow[] {
    const duel = this.#duel;
    const own = duel?.peer.id === peer.id ? duel.state : null;
    if (own === 'live') return [{ label: t('duel.yield'), why: '', act: () => this.#yield() }];
    if (own === 'asked' || own === 'going') return [];
    const why = this.#hindrance(peer, duel !== null && own === null);
    if (own === null) {
      const open = { label: t('duel.ask'), why, act: () => this.#ask(peer, false) };
      const sand = { label: t('duel.askSand'), why, act: () => this.#ask(peer, true) };
      return this.arena.isHere ? [open, sand] : [open];
    }
    return [
      { label: t('duel.accept'), why, act: () => this.#accept() },
      { label: t('duel.decline'), why: '', act: () => this.#decline() },
    ];
  }

  /** Why no duel can begin; empty when one can. */
  #hindrance(peer: PeerRecord, busy: boolean): string {
    const hindrance = duelHindrance({
      outdoors: this.world.controller.mode === 'exterior',
      distance: metresTo(this.world, peer),
      busy: busy || this.fights.enemiesNearby,
    });
    return hindrance ? t(`duel.${hindrance}`) : '';
  }

  /** The duel with this player, if it is in this state. */
  #with(peer: string, state: State): Duel | null {
    const duel = this.#duel;
    return duel?.peer.id === peer && duel.state === state ? duel : null;
  }

  #tellOver(peer: PeerRecord, how: Body<'duelOver'>): void {
    this.client.send('duelOver', how, peer.id);
  }

  #ask(peer: PeerRecord, sand: boolean): void {
    if (!this.client.send('duelAsked', { sheet: sheetOf(this.world.player), sand }, peer.id)) return;
    this.#duel = duelWith(peer, sand, 'asked', null);
    hudText(t('duel.sent', { name: peer.name }));
  }

  /** By the quiet line; what stands in the way is told as on the card. */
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
    this.#tellOver(duel.peer, 'declined');
    this.#duel = null;
  }

  #yield(): void {
    if (!this.live || !this.#duel) return;
    this.#tellOver(this.#duel.peer, 'lost');
    this.#end('lost');
  }

  /** They fight where they stand, or meet on the sand, each on their own side. */
  #agreed(duel: Duel, side: 0 | 1): void {
    if (!duel.sand) {
      this.#begin(duel);
      return;
    }
    duel.state = 'going';
    duel.at = performance.now();
    this.offers.withdraw('duel');
    void this.arena.stepOntoSand(side).then((isThere) => {
      if (this.#duel !== duel) return;
      if (isThere) this.#bouts.begin(duel.peer.id, this.client, roomOf(this.world, null), performance.now());
      else this.#end('drawn');
    });
  }

  #begin(duel: Duel): void {
    duel.state = 'live';
    duel.opponent = new PeerFighter(duel.peer, duel.sheet);
    this.offers.withdraw('duel');
    duel.health = this.world.player.health;
    // Blood and sparks: in a town nobody has needed them yet.
    void this.fights.stage?.prepare([]);
    hudText(t('duel.begins', { name: duel.peer.name }));
    this.offers.make({
      key: 'duel',
      text: this.#stateOf(duel),
      refuseLabel: t('duel.givesUp'),
      answer: (agrees) => {
        if (agrees === false) this.#yield();
      },
    });
    this.#told = '';
  }

  #stateOf({ peer, theirs }: Duel): string {
    return t('duel.live', { name: peer.name, health: theirs });
  }

  /** Each side tells how much it has left: one sees whom one is about to beat. */
  #tellHealth(duel: Duel): void {
    const { player } = this.world;
    const health = Math.ceil((100 * Math.max(0, player.health)) / player.maxHealth);
    if (this.#told === `${health}` || performance.now() - this.#toldAt < TELLS_EVERY) return;
    if (!this.client.send('duelHealth', health, duel.peer.id)) return;
    this.#told = `${health}`;
    this.#toldAt = performance.now();
  }

  #end(how: 'won' | 'lost' | 'drawn' | 'declined'): void {
    const duel = this.#duel;
    this.#duel = null;
    this.offers.withdraw('duel');
    const { player } = this.world;
    if (duel?.state === 'live') {
      if (how === 'lost') this.lostTo(duel.peer.id, duel.sand);
      player.health = Math.max(player.health, duel.health);
      if (how !== 'drawn') this.count('duels');
      if (how === 'won') this.count('duelsWon');
    }
    if (duel && (duel.state === 'live' || duel.state === 'going' || how === 'declined'))
      hudText(t(`duel.${how}`, { name: duel.peer.name }));
  }

  /** Once a frame: a challenge lapses, and whoever runs away ends the duel. */
  update(): void {
    const duel = this.#duel;
    this.#bouts.tick(performance.now());
    if (!duel || this.#duel !== duel) return;
    if (duel.state !== 'live') {
      if (performance.now() - duel.at > STANDS) this.#end('drawn');
    } else if (this.#isBrokenOff(duel)) {
      this.#tellOver(duel.peer, 'drawn');
      this.#end('drawn');
    } else this.#tellHealth(duel);
  }

  #isBrokenOff({ peer, sand }: Duel): boolean {
    const { controller, combat } = this.world;
    if (sand ? !combat.alone() : controller.mode !== 'exterior') return true;
    // Whoever has just come, or dresses anew, stands nowhere for a moment.
    return peer.feet !== null && metresTo(this.world, peer) > DUEL_GROUND_M;
  }

  #hearAsked(from: string, { sheet, sand }: Body<'duelAsked'>): void {
    const peer = this.client.peers.get(from);
    if (!peer) return;
    if (this.#duel) {
      this.#tellOver(peer, 'declined');
      return;
    }
    this.#duel = duelWith(peer, sand, 'incoming', sheet);
    this.offers.make({
      key: 'duel',
      text: t(sand ? 'duel.askedSand' : 'duel.asked', { name: peer.name }),
      lapsesAfterMs: STANDS,
      answer: (agrees) => this.#answer(agrees),
    });
  }

  /** Nobody dies in a duel. */
  #spared(): boolean {
    const duel = this.#duel;
    if (duel?.state !== 'live') return false;
    this.world.player.health = 1;
    this.#tellOver(duel.peer, 'lost');
    this.#end('lost');
    return true;
  }

  end(): void {
    if (this.#duel) this.#tellOver(this.#duel.peer, 'drawn');
    this.#duel = null;
    this.blows.end();
    for (const undo of this.#undo) undo();
  }
}
