/**
 * The player among others: the session follows them from room to room, the sky is everyone's, and the character is
 * kept by the realm. Created only for a game that is played online; nothing else knows of it.
 */

import { isRecord, type Json, type SaveSection } from '../../core/saveSection';
import { accountService, refusalText } from '../../net/accountService';
import { ONLINE_SECTION } from '../../net/convertSaveForJoin';
import { RareziSessionClient, sessionLine } from '../../net/rareziSessionClient';
import { RealmKeeper } from '../../net/realm';
import { burningLight } from '../../rules/items/lights';
import { CARRIES_LIGHT, MOVES } from '../../rules/online/frames';
import { type Deal, readDeals, settleDeal } from '../../rules/online/trade';
import { saveGame } from '../../systems/saves/saveGame';
import type { OnlineStart, WorldPage } from '../../systems/worldStart';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import type { Raids } from '../events/raids';
import type { Fights } from '../fights/fights';
import type { Holdings } from '../towns/holdings';
import type { WorldRuntime } from '../worldRuntime';
import { hangMarket } from './boards';
import { Chat } from './chat';
import { Duelling } from './duelling';
import { Meetings } from './meetings';
import { playerLook } from './playerLook';
import { RemotePlayers } from './remotePlayers';
import { SharedDungeon } from './sharedDungeon';
import { neighboursOf, roomCorner, roomOf } from './sharedPlace';
import { Trading } from './trading';

/** Seconds of play between two saves that nobody asks for. */
const SAVES_EVERY = 120;
/** Metres between two who stand side by side. */
const ELBOW = 1;
/** Deals that a save remembers: the service asks for none that is older. */
const REMEMBERED = 100;

export class OnlineWorld {
  readonly client = new RareziSessionClient({
    seat: () => {
      const { session } = accountService;
      return session && { relay: session.relay, token: session.token, character: this.start.character };
    },
  });
  readonly keeper: RealmKeeper;
  readonly #players: RemotePlayers;
  readonly #chat: Chat;
  readonly #meetings: Meetings;
  readonly #trading: Trading;
  readonly #duelling: Duelling;
  readonly #dungeon: SharedDungeon;
  #drawnAt = 0;
  /** Of the deals that are in the character's pack already. */
  #settled: string[] = [];
  /** What the section held beside them. */
  #kept: { readonly [key: string]: Json } = {};
  #untilSave = SAVES_EVERY;
  #pixel: unknown = null;
  #began = false;
  readonly #corner: [number, number, number] = [0, 0, 0];
  readonly #pose = { x: 0, y: 0, z: 0, a: 0, mv: 0 };
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly start: OnlineStart,
    private readonly page: WorldPage,
    stage: HTMLElement,
    holdings: Holdings,
  ) {
    const { client } = this;
    this.keeper = new RealmKeeper(accountService, start, (answer) => this.#lose(refusalText(answer)));
    this.#trading = new Trading(world, client, start.character, (deal) => this.settle(deal));
    this.#duelling = new Duelling(world, fights, client);
    this.#dungeon = new SharedDungeon(world, fights, client);
    this.#meetings = new Meetings(world, client, (peer) => [
      ...this.#duelling.rows(peer),
      { label: t('exchange.ask'), why: '', act: () => this.#trading.offer(peer) },
    ]);
    this.#players = new RemotePlayers(world, client, stage, (peer) => this.#meetings.meet(peer));
    this.#chat = new Chat(client, stage, start.name);
    hangMarket(world, holdings, start.character, (deal, then) => this.settle(deal, then));
    this.#undo = [
      world.drawing.on(() => this.#frame()),
      world.played.on((seconds) => this.#pass(seconds)),
      client.changed.on(() => this.#tellState()),
      client.welcomed.on(() => this.#stepAside()),
    ];
    world.hooks.checkpointGate = () => ({
      rarezi: true,
      spawned: this.#began,
      seatOut: client.trouble === 'seat',
      duel: this.#duelling.live,
      walkWaiting: false,
    });
  }

  /** Everybody in a town fights the same raiders. */
  shareRaids(raids: Raids): void {
    const { client } = this;
    this.#undo.push(
      raids.counted.on((raid) => client.sendRaids([raid])),
      client.raided.on((from, told) => raids.hear(from, told)),
    );
  }

  get section(): SaveSection {
    return {
      key: ONLINE_SECTION,
      write: (): Json => ({ ...this.#kept, deals: this.#settled, character: this.start.character }),
      load: (raw) => {
        this.#kept = isRecord(raw) ? raw : {};
        const { deals } = this.#kept;
        this.#settled = Array.isArray(deals) ? deals.filter((id) => typeof id === 'string') : [];
      },
    };
  }

  /** The character is in the world: goods that changed hands without being saved come and go first. */
  begin(): void {
    for (const deal of readDeals(this.start.deals)) this.#settle(deal);
    this.#began = true;
    if (this.world.player.health <= 1) this.#comeTo();
    this.save();
  }

  /** The world has gone on where they fell: they wake at the way in, able to stand. */
  #comeTo(): void {
    const { player, body, controller, control } = this.world;
    player.health = Math.ceil(player.maxHealth / 2);
    player.fatigue = Math.max(player.fatigue, Math.ceil(player.maxFatigue / 2));
    const way = controller.inner?.arrival(0);
    if (way) {
      body.place([...way.position]);
      control.face(way.yaw);
    }
    hudText(t('realm.revived'));
  }

  #settle(deal: Deal): boolean {
    if (this.#settled.includes(deal.id)) return false;
    settleDeal(this.world.player, deal);
    this.#settled = [...this.#settled.slice(1 - REMEMBERED), deal.id];
    return true;
  }

  /** Goods have changed hands; saved at once, with what follows from it. */
  settle(deal: Deal, then?: () => void): void {
    if (!this.#settle(deal)) return;
    then?.();
    this.save();
  }

  save(): void {
    this.#untilSave = SAVES_EVERY;
    // Whoever has fallen was kept a moment before, with a breath left.
    if (this.world.player.health > 0) saveGame.quickSave();
  }

  #frame(): void {
    const { world, client } = this;
    world.clock.skyAhead = client.worldMinutes() - world.clock.minutes;
    if (!this.#began) return;
    const room = roomOf(world);
    const { current } = world.streamer;
    if (room !== '' && (room !== client.room || current !== this.#pixel)) {
      this.#pixel = current;
      client.enter(room, playerLook(world.player), neighboursOf(world));
    }
    this.#move();
    this.#players.update(room !== '' && room === client.room);
    this.#meetings.update();
    this.#trading.update();
    this.#duelling.update();
    const now = performance.now();
    this.#dungeon.update(Math.min(0.25, (now - this.#drawnAt) / 1000));
    this.#drawnAt = now;
  }

  #move(): void {
    const { world, client } = this;
    const { body, control, player } = world;
    const pose = this.#pose;
    const corner = roomCorner(world, this.#corner);
    // A centimetre and half a degree are enough, and who stands still sends nothing.
    pose.x = Math.round((body.pos[0] - corner[0]) * 100) / 100;
    pose.y = Math.round((body.pos[1] - corner[1]) * 100) / 100;
    pose.z = Math.round((body.pos[2] - corner[2]) * 100) / 100;
    pose.a = Math.round(control.camera.yaw * 100) / 100;
    const speed = Math.hypot(body.velocity[0], body.velocity[2]);
    const move =
      player.health <= 0
        ? 'dead'
        : control.sitter.seat
          ? 'sit'
          : this.fights.weapon.arm.busy
            ? 'strike'
            : speed > 0.4
              ? 'walk'
              : 'stand';
    pose.mv = MOVES.indexOf(move) + (burningLight(player) ? CARRIES_LIGHT : 0);
    client.move(pose);
  }

  /** Whoever comes where somebody stands already takes the nearest free place: all new characters wake in one cell. */
  #stepAside(): void {
    const { body } = this.world;
    const { x, z } = this.#pose;
    const taken = [...this.client.peers.values()].flatMap(({ pose }) => pose ?? []);
    const isFree = (dx: number, dz: number) =>
      taken.every((pose) => Math.hypot(pose.x - x - dx, pose.z - z - dz) > ELBOW);
    if (isFree(0, 0)) return;
    const [px, py, pz] = body.pos;
    for (let step = 0; step < 24; step++) {
      const away = ELBOW * (1 + Math.floor(step / 8) * 0.7);
      const [dx, dz] = [Math.sin(step * 0.785) * away, Math.cos(step * 0.785) * away];
      if (!isFree(dx, dz) || !body.hasRoom([px + dx, py + 0.4, pz + dz], 1.3)) continue;
      // Not through a wall.
      if (body.collider.raycast([px, py + 1, pz], [dx / away, 0, dz / away], away) < away) continue;
      body.place([px + dx, py, pz + dz]);
      return;
    }
  }

  #pass(seconds: number): void {
    this.#untilSave -= seconds;
    if (this.#untilSave <= 0) this.save();
  }

  #tellState(): void {
    const { client } = this;
    const line = sessionLine(client);
    const label = t('net.rarezi.label');
    if (line === null) this.#chat.showState('');
    else if (line === 'connecting' || line === 'reconnecting')
      this.#chat.showState(t(`net.rarezi.${line}`, { label }));
    else this.#chat.showState(t('net.rarezi.status', { label, text: t(`net.rarezi.${line}`) }));
    // Another device plays: this one must not save over it.
    if (client.trouble === 'seat') this.#lose(t('net.rarezi.seat'));
  }

  #lose(why: string): void {
    if (!this.#began) return;
    this.#began = false;
    void messageBox(why, { title: t('menu.rail.online') }).then(() => this.page.leave());
  }

  end(): void {
    this.#trading.end();
    this.#duelling.end();
    this.#dungeon.end();
    this.#meetings.end();
    if (this.#began) this.save();
    this.keeper.end();
    this.#began = false;
    for (const undo of this.#undo) undo();
    this.#players.end();
    this.#chat.end();
    this.client.leave();
    this.world.clock.skyAhead = 0;
  }
}
