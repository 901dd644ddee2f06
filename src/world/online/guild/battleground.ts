/**
 * Battles between guilds outside a town. Members of both sides who are there can fight. Blows are calculated as in
 * duels, and a fallen player is out with 1 health.
 */

import type { LocationRecord } from '../../../assets/records';
import { numberOf, textOf, type UnknownRecord } from '../../../core/loose';
import { mapIdOf, pixelOf } from '../../../core/units';
import { nameOfPlace } from '../../../land/places/placeNames';
import type { AccountService } from '../../../net/account/accountService';
import { type GuildBattle, readGuildBattle } from '../../../net/account/guild';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { healthPercent } from '../../../rules/character/vitals';
import { sheetOf } from '../../../rules/online/duel';
import {
  type BattleHonours,
  guildBattleHonoursText,
  guildBattleTally,
} from '../../../rules/online/guilds/battle';
import type { Body } from '../../../rules/online/messages';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Fights } from '../../fights/fights';
import type { Duty } from '../../subjects/hud';
import type { WorldRuntime } from '../../worldRuntime';
import { PeerBlows } from '../peerBlows';
import { PeerFighter } from '../peerFighter';

/** Seconds between requests for the battle's state: for fighters who are there, and for everybody else. */
const [FIGHT_INTERVAL_S, WAIT_INTERVAL_S] = [5, 30];

export class Battleground {
  #battle: GuildBattle | null = null;
  #town = '';
  /** The service counts the player as a fighter. */
  #joined = false;
  /** Health when the player joined, restored at the end. */
  #health = 0;
  #sinceAsk = Infinity;
  #asking = false;
  readonly #fighters = new Map<string, PeerFighter>();
  /** Id of the player who struck the last blow. */
  #lastFrom = '';
  readonly blows: PeerBlows;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly client: RareziSessionClient,
    private readonly service: AccountService,
    private readonly character: string,
  ) {
    this.blows = new PeerBlows(
      world,
      fights,
      () => (this.#joined ? [...client.peers.values()].filter(({ id }) => this.isAgainst(id)) : []),
      (peer, blow) => client.send('battleBlow', { blow, sheet: sheetOf(world.player) }, peer.id),
    );
    world.hud.duty.answer('guildBattle', () => this.#duty());
    world.combat.savedFromDeath.answer('guildBattle', () => this.#fall());
    world.combat.battles.answer('guildBattle', () =>
      this.blows.areInRange ? world.player.health / world.player.maxHealth : null,
    );
    world.combat.strikeOther.answer('guildBattle', (weapon, swing, reach) =>
      this.blows.strike(weapon, swing, reach),
    );
    this.#undo = [
      client.notice.on((kind, args) => this.#hearNotice(kind, args)),
      client.on('battleBlow', (from, struck) => this.#takeBlow(from, struck)),
      client.on('duelHealth', (from) => {
        const peer = client.peers.get(from);
        if (peer && this.isAgainst(from)) this.blows.showWound(peer);
      }),
    ];
  }

  /** The town with this map id. */
  #placeOf(mapId: number): LocationRecord | null {
    const { x, y } = pixelOf(mapId);
    return this.world.data.maps.placeOn(x, y);
  }

  #hearNotice(kind: string, args: UnknownRecord): void {
    const town = nameOfPlace(this.#placeOf(numberOf(args['seat']))) || textOf(args['town']);
    if (kind === 'battleCalled') {
      hudText(
        t('guilds.battle.called', { town, guild: textOf(args['guild']), minutes: numberOf(args['minutes']) }),
      );
      this.#sinceAsk = Infinity;
    } else if (kind === 'battleOver') {
      hudText(t('guilds.battle.over', { town, winner: textOf(args['winner']) }));
      this.#take(null);
    } else if (kind === 'battleHonour') hudText(guildBattleHonoursText(readHonours(args)));
    else if (kind === 'guild') this.#sinceAsk = Infinity;
  }

  /** Whether the player is at the place of a battle that has begun. */
  get #isThere(): boolean {
    const { controller, streamer } = this.world;
    const record = this.#battle?.record;
    return (
      record !== undefined &&
      controller.mode === 'exterior' &&
      mapIdOf(streamer.current) === record.c &&
      this.client.serviceTime() >= record.i * 1000
    );
  }

  #isDown(id: string): boolean {
    return this.#battle?.roll[id]?.down !== false;
  }

  /** Quest hint for the battle: where to go, and the score. */
  #duty(): Duty | null {
    const battle = this.#battle;
    if (!battle) return null;
    const { record, guilds } = battle;
    const place = this.#placeOf(record.c);
    const town = nameOfPlace(place) || this.#town;
    const minutes = Math.max(0, Math.ceil((record.i * 1000 - this.client.serviceTime()) / 60_000));
    const tally = guildBattleTally(battle, { attack: guilds.attack.name, defend: guilds.defend.name });
    return {
      name: t('guilds.battle.for', { town }),
      task: minutes > 0 ? t('guilds.battle.gather', { town, minutes }) : tally,
      timeLeft: null,
      to: this.#isThere ? null : place,
    };
  }

  /** Call once a frame. */
  update(seconds: number): void {
    this.#sinceAsk += seconds;
    if (!this.client.guildOk) {
      // The player has left the guild, and does not hear of the end.
      if (this.#battle) this.#take(null);
      return;
    }
    if (this.#sinceAsk < (this.#isThere ? FIGHT_INTERVAL_S : WAIT_INTERVAL_S) || this.#asking) return;
    this.#sinceAsk = 0;
    void this.#ask();
  }

  async #ask(): Promise<void> {
    this.#asking = true;
    const { service, character } = this;
    // The time between two requests is how long a fighter may stay away.
    if (this.#joined && !this.#isThere && !this.#isDown(character)) {
      hudText(t('guilds.battle.left'));
      // Otherwise the state that is requested next may still have them standing.
      await this.#reportFall('');
    }
    if (this.#battle && this.#isThere && !this.#joined) {
      const joined = await service.ask('joinBattle', { character, battle: this.#battle.record.s });
      this.#joined = joined.ok;
      this.#health = this.world.player.health;
      if (joined.ok) hudText(t('guilds.battle.begins'));
      void this.fights.stage?.prepare([]);
    }
    const answer = await service.ask('ownBattle', { character });
    this.#asking = false;
    if (!answer.ok) return;
    this.#town = textOf(answer['town']) || this.#town;
    this.#take(readGuildBattle(answer['battle']));
  }

  #take(battle: GuildBattle | null): void {
    if (battle?.record.s !== this.#battle?.record.s) {
      const { player } = this.world;
      // Who has died elsewhere meanwhile stays dead.
      if (this.#joined && player.health > 0) player.health = Math.max(player.health, this.#health);
      this.blows.endHarm();
      this.#joined = false;
      this.#fighters.clear();
    }
    // The service counts fighters as fallen who withstand too many blows.
    const isDown = (state: GuildBattle | null) => state?.roll[this.character]?.down === true;
    if (isDown(battle) && !isDown(this.#battle) && this.#joined) hudText(t('guilds.battle.fallen'));
    this.#battle = battle;
  }

  /** Whether this player is a standing opponent, and both are at the battle. Called for everybody in each frame. */
  isAgainst(id: string): boolean {
    const roll = this.#battle?.roll;
    if (!roll || !this.#isThere || this.#isDown(this.character) || this.#isDown(id)) return false;
    return roll[this.character]?.side !== roll[id]?.side;
  }

  #takeBlow(from: string, { blow, sheet }: Body<'battleBlow'>): void {
    const peer = this.client.peers.get(from);
    if (!peer || !this.isAgainst(from)) return;
    const known = this.#fighters.get(from);
    const fighter = known?.peer === peer ? known : new PeerFighter(peer, sheet);
    this.#fighters.set(from, fighter);
    this.#lastFrom = from;
    const { player } = this.world;
    const { health } = player;
    this.blows.take(fighter, blow);
    if (player.health < health) this.client.send('duelHealth', healthPercent(player), from);
  }

  /** Prevents death in a battle: the player is out instead. */
  #fall(): true | null {
    if (!this.#joined || !this.#isThere || this.#isDown(this.character)) return null;
    this.blows.endHarm();
    this.world.player.health = 1;
    hudText(t('guilds.battle.fallen'));
    void this.#reportFall(this.#lastFrom);
    return true;
  }

  async #reportFall(by: string): Promise<void> {
    const { service, character } = this;
    const battle = this.#battle!;
    const own = battle.roll[character];
    this.#battle = { ...battle, roll: { ...battle.roll, [character]: { ...own, down: true } } };
    await service.ask('fellInBattle', { character, battle: battle.record.s, by });
  }

  end(): void {
    this.blows.end();
    for (const undo of this.#undo) undo();
  }
}

function readHonours(args: UnknownRecord): BattleHonours | null {
  if (args['spent'] === true) return { spent: true };
  const { silver, xp } = args;
  return typeof silver === 'number' && typeof xp === 'number' ? { silver, xp } : null;
}
