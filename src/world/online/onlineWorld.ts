/**
 * Everything that the shared world adds to a game. The session follows the player from room to room, the clock is
 * shared, and the service stores the character. Created only for online games; no other code depends on it.
 */

import * as v from 'valibot';
import { GAME_SECONDS_PER_SECOND } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { numberOf, recordOf } from '../../core/loose';
import { savedForm, section } from '../../core/saveSection';
import { book, list, text, type Value } from '../../core/schema';
import { nameOfRegion } from '../../land/places/placeNames';
import { accountClient } from '../../net/account/accountClient';
import { type AccountService, refusalText } from '../../net/account/accountService';
import { SaveUploader } from '../../net/account/characters';
import { EVENT_KINDS } from '../../net/relay/chatCommands';
import { RareziSessionClient } from '../../net/relay/sessionClient';
import { statusLine } from '../../net/relay/statusLine';
import type { CardCollection } from '../../rules/cards/nimbrel/collection';
import type { ItemRecord } from '../../rules/items/item';
import { burningLight } from '../../rules/items/lights';
import { DROPPED } from '../../rules/items/pack';
import { isConcealed } from '../../rules/magic/concealment';
import { ONLINE_SECTION } from '../../rules/online/convertSaveForJoin';
import { ARMED, CARRIES_LIGHT, CONCEALED, DRIVES, MOVES, RIDES } from '../../rules/online/frames';
import { MAX_REVIEW_RANK } from '../../rules/online/guilds/chapters';
import { rowOf } from '../../rules/online/requests';
import { type Deal, readDeals, settleDeals } from '../../rules/online/trade';
import { SHARED_PACE } from '../../rules/online/worldTime';
import { saveGame } from '../../systems/saves/saveGame';
import type { OnlineStart, WorldPage } from '../../systems/worldStart';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import { Countdown } from '../../ui/online/countdown';
import { Offers } from '../../ui/online/offers';
import { OwnBearing } from '../character/ownBearing';
import type { Work } from '../crafts/work';
import type { Breach } from '../events/breach';
import type { Raids } from '../events/raids';
import { Features } from '../features';
import type { Arena } from '../fights/arena/arena';
import type { Fights } from '../fights/fights';
import type { Furnishing } from '../home/furnishing';
import type { Sailing } from '../sailing/sailing';
import type { CardTables } from '../towns/cardTables';
import type { Holdings } from '../towns/holdings';
import type { NightWatch } from '../towns/nightWatch';
import type { WorldRuntime } from '../worldRuntime';
import { arenaOfOthers, boutReporter } from './arenaHall';
import { addMarketPage } from './boards';
import { CardGames } from './cardGames';
import { Chat } from './chat';
import { announceCommissions, commissionDesks } from './commissions';
import { dealText } from './dealNotes';
import { Duelling } from './duelling';
import { ElbowRoom } from './elbowRoom';
import { SharedChests } from './fights/sharedChests';
import { SharedFights } from './fights/sharedFights';
import { StoredPlace } from './fights/storedPlace';
import { Firmament } from './firmament';
import { GuildLife } from './guild/guildLife';
import { SAVED_STANDING } from './guild/standing';
import { KindSpells } from './kindSpells';
import { Meetings } from './meetings';
import { NeighbourYards } from './neighbourYards';
import { ParkedTeams } from './parkedTeams';
import { riseFromFall } from './party/falls';
import { Fellowship, type FellowshipDeps } from './party/fellowship';
import { FACE } from './party/presence';
import { peerInAim } from './peerInAim';
import { playerLook } from './playerLook';
import { Pointing } from './pointing';
import { RemotePlayers } from './remotePlayers';
import { Renown } from './renown';
import { SettledDeals } from './settledDeals';
import { SharedGround } from './sharedGround';
import { neighboursOf, regionOf, roomCorner, roomOf } from './sharedPlace';
import { SharedSea } from './sharedSea';
import { Spoils } from './spoils';
import { MAX_IGNORED, Strangers } from './strangers';
import { Trading } from './trading';

/** Seconds of play between two automatic saves. */
const SAVE_INTERVAL_S = 120;
/** Seconds until a save after the host has confirmed loot. */
const SAVE_SOON_S = 1;
const CLOSING = ['beforeunload', 'pagehide'] as const;
/** Limits the time step after a long frame or a pause, in seconds. */
const MAX_FRAME_S = 0.25;
/** Seconds between checks for a changed look. */
const LOOK_INTERVAL_S = 2;
/** Milliseconds until players who have come get the state of a raid. */
const RETELL_DELAY_MS = 1000;
/** Range in metres of commands without a name, for the player in front of the camera. */
const COMMAND_RANGE_M = 30;

/** Features of the world that the shared world needs. */
export interface OnlineNeighbours extends Pick<FellowshipDeps, 'maps' | 'resting' | 'quests'> {
  readonly holdings: Holdings;
  readonly furnishing: Furnishing;
  readonly sailing: Sailing;
  readonly arena: Arena;
  readonly tables: CardTables;
  readonly work: Work;
}

/** Outdoor events that all players share. */
interface SharedEvents {
  readonly raids: Raids;
  readonly breach: Breach;
  readonly gates: NightWatch;
}

const SAVED = savedForm(ONLINE_SECTION, {
  joinFresh: v.optional(v.boolean()),
  worldMinutes: v.optional(v.number()),
  shift: v.optional(v.number()),
  ahead: v.optional(v.number(), 0),
  deals: list(text(60), 1000),
  character: v.optional(text(60), ''),
  dungeonOf: v.nullable(text(60)),
  boat: v.nullable(v.object({ owner: v.optional(text(60), ''), uid: v.number() })),
  ignored: book(text(60), MAX_IGNORED),
  /** Faces of party members, for when they are away. */
  faces: book(FACE, 100),
  standing: SAVED_STANDING,
});

export class OnlineWorld {
  readonly #seat = () => {
    const { session } = accountClient;
    return session && { relay: session.relay, token: session.token, character: this.start.character };
  };
  /**
   * Some requests need the player's goods: the service must have the latest save first. The game goes on meanwhile.
   */
  readonly #service: AccountService = {
    ask: async (name, ...body) => {
      if (rowOf(name).weighsGoods) {
        this.save();
        await this.keeper.settled();
      }
      return accountClient.ask(name, ...body);
    },
  };
  readonly #strangers = new Strangers(accountClient, () => this.start.character);
  readonly client = new RareziSessionClient({ seat: this.#seat, ignored: this.#strangers.ids });
  readonly keeper: SaveUploader;
  readonly #players: RemotePlayers;
  readonly #bearing: OwnBearing;
  readonly #chat: Chat;
  readonly #meetings: Meetings;
  readonly #trading: Trading;
  readonly #renown: Renown;
  readonly #firmament: Firmament;
  readonly #duelling: Duelling;
  readonly #spoils: Spoils;
  readonly #sharedFights: SharedFights;
  readonly #chests: SharedChests;
  readonly #place: StoredPlace;
  readonly #cards: CardGames;
  /** The player's own cards of Nimbrel Hand. */
  readonly #collection: CardCollection;
  readonly #sea: SharedSea;
  readonly #teams: ParkedTeams;
  readonly #elbowRoom: ElbowRoom;
  readonly #pointing: Pointing;
  readonly #kindSpells: KindSpells;
  readonly #offers: Offers;
  readonly #fellowship: Fellowship;
  readonly #guild: GuildLife;
  readonly #features = new Features();
  readonly #work: Work;
  /** Lists of items outside the pack, from which a deal may take something. */
  readonly #putAway: () => readonly ItemRecord[][];
  readonly #furnishing: Furnishing;
  #drawnAt = 0;
  readonly #settled = new SettledDeals();
  readonly #dealsCame = new Emitter<[news: string]>();
  /** Values from the conversion of the save, for the way back. */
  #joined: Pick<Value<typeof SAVED.schema>, 'joinFresh' | 'worldMinutes' | 'shift'> = {};
  #untilSave = SAVE_INTERVAL_S;
  #untilLook = 0;
  #look = '';
  #pixel: unknown = null;
  #began = false;
  /** Deals may have come while there was no connection. Fetched with the next welcome. */
  #mayLackDeals = true;
  #breach: Breach | null = null;
  readonly #corner: [number, number, number] = [0, 0, 0];
  readonly #pose = { x: 0, y: 0, z: 0, a: 0, mv: 0 };

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly start: OnlineStart,
    private readonly page: WorldPage,
    stage: HTMLElement,
    { holdings, furnishing, sailing, maps, resting, quests, arena, tables, work }: OnlineNeighbours,
  ) {
    this.#putAway = () => [
      ...[this.#trading.pledged.items, arena.heldItems, ...holdings.inChests],
      ...sailing.fleet.boats.map(({ chest }) => chest),
    ];
    this.#furnishing = furnishing;
    this.#work = work;
    const { client } = this;
    const { character } = start;
    world.clock.sharedMinutes = () => client.worldMinutes();
    world.clock.worldPace = SHARED_PACE;
    const features = this.#features;
    features.add({
      end: () => {
        client.leave();
        world.clock.sharedMinutes = null;
        world.clock.worldPace = GAME_SECONDS_PER_SECOND;
        world.windowsPause = true;
      },
    });
    this.#bearing = features.add(new OwnBearing(world, fights));
    this.#offers = features.add(new Offers(stage));
    const offers = this.#offers;
    const strangers = features.add(this.#strangers);
    const settle = this.settle.bind(this);
    this.#fellowship = features.add(
      new Fellowship(world, client, {
        seat: this.#seat,
        character,
        fights,
        offers,
        maps,
        resting,
        quests,
        strangers,
        openGuild: () => this.#guild.open(),
        isCommon: (pile) => this.#sharedFights.canonOf(pile) !== null,
      }),
    );
    strangers.listen(client, this.#fellowship.party.line);
    this.keeper = features.add(
      new SaveUploader(accountClient, start, (answer) => this.#endSession(refusalText(answer))),
    );
    this.#trading = features.add(new Trading(world, work, client, offers, character, settle, this.#service));
    this.#renown = features.add(new Renown(world, client, accountClient, character));
    this.#firmament = features.add(new Firmament(world, accountClient, character, this.#renown.setLevel));
    this.#spoils = features.add(new Spoils(world, this.#service, character, settle));
    this.#duelling = features.add(
      new Duelling(
        world,
        fights,
        arena,
        client,
        offers,
        features.add(new Countdown(stage)),
        this.#renown.count,
        boutReporter(world, accountClient, character),
        this.#spoils,
      ),
    );
    this.#sharedFights = features.add(new SharedFights(world, fights, client));
    this.#chests = features.add(new SharedChests(world, fights, client, this.#sharedFights.canonOf));
    this.#place = features.add(new StoredPlace(world, client, this.#sharedFights, this.#chests));
    this.#sea = features.add(new SharedSea(world, sailing, client));
    this.#teams = features.add(new ParkedTeams(world, client));
    this.#elbowRoom = new ElbowRoom(world, client, Math.random);
    const ground = features.add(
      new SharedGround(world, accountClient, character, (counts) => work.countToday(counts)),
    );
    features.add(new NeighbourYards(world, holdings, (town) => accountClient.read(`yards/${town}`)));
    this.#meetings = features.add(
      new Meetings(world, client, (peer) => [
        ...this.#fellowship.rows(peer),
        ...this.#trading.rows(peer),
        ...this.#guild.rows(peer),
        ...this.#duelling.rows(peer),
        ...this.#kindSpells.rows(peer),
        { label: t('online.ignore'), why: '', act: () => hudText(strangers.ignore(peer)) },
        { label: t('online.report'), why: '', act: () => strangers.report(peer) },
      ]),
    );
    this.#players = features.add(
      new RemotePlayers(
        world,
        client,
        stage,
        (peer) => {
          if (!this.#duelling.keepsHandsFree && !this.#guild.isAgainst(peer.id)) this.#meetings.meet(peer);
        },
        (peer, at) => this.#sea.placeOf(peer, at),
        (peer) =>
          this.#fellowship.party.isMate(peer) ||
          this.#duelling.isAgainst(peer) ||
          this.#guild.isAgainst(peer),
        (peer, now) => this.#cards.leanOf(peer, now),
        (peer) => this.#duelling.blows.rivalIn(peer) ?? this.#guild.rivalIn(peer),
      ),
    );
    this.#pointing = features.add(new Pointing(world, client, this.#fellowship.party));
    this.#kindSpells = features.add(new KindSpells(world, client, this.#fellowship.party));
    this.#chat = features.add(
      new Chat(client, stage, {
        ownName: start.name,
        fellowship: this.#fellowship,
        strangers,
        point: () => this.#pointing.point(),
        aimed: () => peerInAim(world, client, COMMAND_RANGE_M)?.name ?? '',
      }),
    );
    this.#collection = tables.collection;
    this.#cards = features.add(new CardGames(world, client, this.#service, character, settle, tables));
    this.#guild = features.add(
      new GuildLife(world, fights, client, this.#service, character, offers, settle, this.#renown.report),
    );
    addMarketPage(world, { holdings, work }, this.#service, character, settle, this.#dealsCame);
    this.#listen();
    world.others = {
      ...this.#fellowship.others,
      ...arenaOfOthers(accountClient, character),
      commissions: commissionDesks(world, work, this.#service, character, start.name, settle),
      playCards: (table, game) => this.#cards.sitDown(table, game),
      playersAt: (table, game) => this.#cards.playersAt(table, game),
      playersHere: () => [...client.peers.values()].map(({ name }) => name),
      castOnOther: (...spell) => this.#kindSpells.cast(...spell),
      isProven: ground.isProven,
      standing: this.#guild.standing,
      highestReview: MAX_REVIEW_RANK,
      pledged: () => this.#trading.pledged,
      checkpointGate: () => ({
        rarezi: true,
        spawned: this.#began,
        seatOut: client.trouble === 'seat',
        duel: this.#duelling.live,
        walkWaiting: false,
      }),
    };
  }

  #listen(): void {
    const { client, world } = this;
    const closing = () => {
      accountClient.isClosing = true;
      this.#saveLast();
      accountClient.isClosing = false;
    };
    // Saves once more when the page closes. The player is not asked anything.
    for (const moment of CLOSING) window.addEventListener(moment, closing);
    this.#stopAtEnd(
      world.drawing.on(() => this.#frame()),
      world.playedFrame.on((seconds) => this.#pass(seconds)),
      client.changed.on(() => this.#showState()),
      this.#chests.settled.on(() => {
        this.#untilSave = Math.min(this.#untilSave, SAVE_SOON_S);
      }),
      this.keeper.stored.on(({ sections }) => {
        const { deals } = recordOf(sections[ONLINE_SECTION]);
        if (Array.isArray(deals)) this.#settled.markStored(deals.map(String));
      }),
      this.keeper.refused.on((answer) => void messageBox(refusalText(answer))),
      // Not with each welcome: friends who cross a border or are connected again would be moved apart.
      world.controller.entered.on(() => this.#elbowRoom.arrived()),
      client.notice.on((kind) => kind === 'deals' && void this.#fetchDeals()),
      client.welcomed.on(() => {
        if (this.#mayLackDeals) void this.#fetchDeals();
      }),
      world.arrived.on(() => this.save()),
      ...CLOSING.map((moment) => () => window.removeEventListener(moment, closing)),
    );
  }

  #stopAtEnd(...stops: readonly (() => void)[]): void {
    for (const end of stops) this.#features.add({ end });
  }

  /** Shares raids, breaches and gates with other players, and starts events that a developer has called. */
  shareEvents({ raids, breach, gates }: SharedEvents): void {
    const { client } = this;
    this.#breach = breach;
    const call = (kind: string, at: number) => {
      raids.setCalledAt(kind === 'raid' ? at : null);
      breach.isForcedOpen = kind === 'breach';
    };
    let retelling: ReturnType<typeof setTimeout> | undefined;
    this.#stopAtEnd(
      raids.counted.on((raid) => void client.send('raidCount', raid)),
      client.on('raidCount', (from, raid) => raids.applyCount(from, raid)),
      breach.closed.on((site) => void client.send('breachClosed', site)),
      client.on('breachClosed', (_from, site) => breach.applyClosed(site)),
      gates.opened.on((gate) => void client.send('gateOpened', gate)),
      client.on('gateOpened', (_from, gate) => gates.applyOpened(gate)),
      // Once for all players who come at the same time.
      client.peerCame.on(() => {
        retelling ??= setTimeout(() => {
          retelling = undefined;
          raids.resendCount();
          gates.resendOpened();
        }, RETELL_DELAY_MS);
      }),
      () => clearTimeout(retelling),
      // Each room has its own event, and the relay sends it after the welcome.
      client.welcomed.on(() => call('', 0)),
      client.notice.on((kind, args) => {
        if (kind !== 'event') return;
        const called = EVENT_KINDS.find((known) => known === args['kind']);
        call(called ?? '', numberOf(args['at']));
        hudText(t(`online.event.${called ?? 'over'}`));
      }),
    );
  }

  readonly section = section(SAVED, {
    write: () => ({
      ...this.#joined,
      ahead: this.world.clock.worldMinutes - this.world.clock.ownMinutes,
      deals: this.#settled.write(),
      character: this.start.character,
      dungeonOf: this.#fellowship.instances.owner,
      boat: this.#sea.seat,
      ignored: this.#strangers.write(),
      faces: this.#fellowship.presence.write(),
      standing: this.#guild.standing.write(),
    }),
    load: ({ deals, dungeonOf, boat, ignored, faces, standing, joinFresh, worldMinutes, shift }) => {
      this.#joined = { joinFresh, worldMinutes, shift };
      this.#fellowship.instances.owner = dungeonOf;
      this.#sea.comeBack(boat);
      this.#strangers.load(ignored);
      this.#fellowship.presence.load(faces);
      this.#guild.standing.load(standing);
      for (const id of deals) this.#settled.add(id);
    },
  });

  /** Call when the character is in the world. Applies deals that are not in its save yet, and starts the features. */
  begin(): void {
    const news = this.#newsOf(this.#settle(readDeals(this.start.deals)));
    if (news.length > 0) void messageBox(news, { title: t('market.away') });
    this.#began = true;
    void this.#fellowship.begin();
    void this.#firmament.begin();
    this.#guild.begin();
    this.#stopAtEnd(announceCommissions(this.client, this.#service, this.start.character));
    void this.#cards.begin();
    void this.#spoils.begin();
    // Prisoners who were beaten in the arena come to in their cell.
    if (this.world.player.health <= 1 && !this.world.combat.isFed.first()) void this.#rise();
    this.save();
  }

  /** The last save must not have the wounds of a duel. */
  #saveLast(): void {
    this.#duelling.breakOff();
    this.save();
  }

  async #rise(): Promise<void> {
    const breach = await this.#breach?.pixelToday();
    await riseFromFall(this.world, this.fights, breach ?? null);
  }

  #newsOf(deals: readonly Deal[]): readonly string[] {
    const { maps } = this.world.data;
    return deals
      .map((deal) => dealText(deal, (region) => nameOfRegion(maps.getRegion(Number(region)))))
      .filter((line) => line !== '');
  }

  /** Returns those that were not applied before. */
  #settle(deals: readonly Deal[]): readonly Deal[] {
    const fresh = deals.filter(({ id }) => !this.#settled.has(id) && !this.#trading.isRunning(id));
    if (fresh.length === 0) return fresh;
    const piles = this.fights.stage?.piles;
    const dropped = piles?.ofOwner(DROPPED) ?? [];
    this.#furnishing.giveAway((atHome) =>
      settleDeals(this.world.player, this.#work.record.goods, fresh, [
        ...this.#putAway(),
        ...atHome,
        ...dropped.map(({ items }) => items),
        ...this.fights.everyDropped(),
      ]),
    );
    for (const pile of dropped) piles?.refresh(pile);
    for (const { gets } of fresh) if (gets.card !== undefined) this.#collection.add(gets.card);
    for (const { gives } of fresh) if (gives.card !== undefined) this.#collection.remove(gives.card);
    for (const { id } of fresh) this.#settled.add(id);
    return fresh;
  }

  /**
   * Applies a deal and saves at once; `then` runs in between. After the player has left nothing happens: the service
   * sends the deal again at the next start.
   */
  settle(deal: Deal, then?: () => void): void {
    if (!this.#began || this.#settle([deal]).length === 0) return;
    then?.();
    this.save();
  }

  /** Fetches deals that came without a request, for example from the market. */
  async #fetchDeals(): Promise<void> {
    this.#mayLackDeals = false;
    const answer = await accountClient.ask('deals', { id: this.start.character });
    // After a restart, the relay may be there before the account service.
    if (!answer.ok) this.#mayLackDeals = true;
    if (!answer.ok || !this.#began) return;
    const fresh = this.#settle(readDeals(answer['deals']));
    if (fresh.length === 0) return;
    const news = this.#newsOf(fresh);
    for (const line of news) hudText(line);
    this.#dealsCame.emit(sentences(...news));
    this.save();
  }

  /** Does nothing after the player has left: it would save another game. */
  save(): void {
    if (!this.#began) return;
    this.#untilSave = SAVE_INTERVAL_S;
    // A fallen character is not saved: its last save is from just before.
    const kept = this.world.player.health > 0 ? saveGame.quickSave() : null;
    if (kept?.ok === false && kept.reason === 'menu.save.failed') hudText(t(kept.reason));
  }

  #frame(): void {
    const { world, client } = this;
    // An open window does not pause the world if other players are here.
    world.windowsPause = client.peers.size === 0;
    if (!this.#began) return;
    const room = roomOf(world, this.#fellowship.instances.owner);
    const { current } = world.streamer;
    if (room !== '' && (room !== client.room || current !== this.#pixel)) {
      this.#pixel = current;
      client.region = regionOf(world);
      client.enter(room, playerLook(world.player), neighboursOf(world));
    }
    const now = performance.now();
    const seconds = Math.min(MAX_FRAME_S, (now - this.#drawnAt) / 1000);
    this.#move(seconds);
    this.#players.update(room !== '' && room === client.room);
    this.#meetings.update();
    this.#trading.update();
    this.#duelling.update();
    this.#spoils.update(seconds);
    this.#sharedFights.update(seconds);
    this.#chests.update();
    this.#place.update();
    this.#cards.update();
    this.#sea.update(seconds);
    this.#teams.update(seconds);
    this.#fellowship.update(seconds);
    this.#guild.update(seconds);
    // Who sits is not moved: it would end their visit to the arena.
    if (room !== '' && client.status === 'open' && !world.control.sitter.seatPose())
      this.#elbowRoom.update(seconds, this.#pose);
    this.#drawnAt = now;
  }

  #move(seconds: number): void {
    const { world, client } = this;
    const { body, control, player } = world;
    const pose = this.#pose;
    const corner = roomCorner(world, this.#corner);
    // Rounded to a centimetre and half a degree, so that a player who stands still sends nothing.
    pose.x = Math.round((body.pos[0] - corner[0]) * 100) / 100;
    pose.y = Math.round((body.pos[1] - corner[1]) * 100) / 100;
    pose.z = Math.round((body.pos[2] - corner[2]) * 100) / 100;
    const seat = control.sitter.seatPose();
    // A sitting player only turns the head.
    pose.a = Math.round((seat?.yaw ?? world.sea.heading.first() ?? control.camera.yaw) * 100) / 100;
    this.#bearing.update(seconds);
    pose.mv =
      MOVES.indexOf(this.#sea.sits ? 'sit' : this.#bearing.move) +
      (burningLight(player) ? CARRIES_LIGHT : 0) +
      (world.mount.rides() ? RIDES : 0) +
      (world.mount.drives() ? DRIVES : 0) +
      (this.fights.weapon.arm.drawn ? ARMED : 0) +
      (isConcealed(world.player) ? CONCEALED : 0);
    client.move(pose);
  }

  #pass(seconds: number): void {
    this.#untilLook -= seconds;
    if (this.#untilLook <= 0) this.#sendLook();
    this.#untilSave -= seconds;
    if (this.#untilSave <= 0) this.save();
  }

  /** Sends the player's look if it has changed. */
  #sendLook(): void {
    this.#untilLook = LOOK_INTERVAL_S;
    const look = playerLook(this.world.player);
    const told = JSON.stringify(look);
    if (told !== this.#look && this.client.sendLook(look)) this.#look = told;
  }

  #showState(): void {
    const { client } = this;
    this.#mayLackDeals ||= client.status === 'reconnecting';
    this.#chat.showState(statusLine(client));
    // Another device plays the character: this one must not overwrite its saves.
    if (client.trouble === 'seat') this.#endSession(t('net.rarezi.seat'));
    else if (client.trouble === 'auth') {
      // Stays on this device until the player has signed in again.
      this.#saveLast();
      this.#endSession(t('account.refusal.auth'));
    }
  }

  #endSession(why: string): void {
    if (!this.#began) return;
    this.#began = false;
    void messageBox(why, { title: t('menu.rail.online') }).then(() => this.page.leave());
  }

  end(): void {
    // First: the features still have what belongs in the save, such as the boat that the player sits in.
    this.#saveLast();
    this.#began = false;
    this.#features.end();
  }
}
