/** Shows other players: sprites or 3D bodies, names, sounds, and their profile when used. */

import { figureArchive } from '../../core/codes/people';
import { foeArchive, RIDERS_ARCHIVE } from '../../core/codes/textures';
import { copyPoint } from '../../core/maths/points';
import { type MutableVec3, mapPixelAt, unitsFromMetres, type Vec3 } from '../../core/units';
import type { PeerRecord } from '../../net/relay/peer';
import { PoseBuffer, type ShownPose } from '../../net/relay/poseBuffer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Figure } from '../../render/types';
import { statureOf } from '../../rules/character/races';
import { foeRow } from '../../rules/foes/foeTable';
import { BEAST_FOES } from '../../rules/magic/lycanthropy';
import type { ArmsKept } from '../../rules/online/buildOptions';
import { ARMED, CONCEALED, DRIVES, moveOf, type Pose, pictureOf, RIDES } from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import type { Creature, Rival } from '../../scenes/people/creatures';
import { PeerBodies, type PeerBody } from '../../scenes/people/peerBodies';
import type { Stage } from '../../scenes/stage';
import { type Thing, USE_REACH } from '../../scenes/things';
import { readSetting } from '../../systems/settings/settings';
import { getPref } from '../../systems/settings/uiPrefs';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { calledBy, Nameplates } from '../../ui/online/nameplates';
import { SADDLE_HEIGHT_M } from '../travel/riding';
import type { WorldRuntime } from '../worldRuntime';
import { PeerCandles } from './peerCandles';
import { HEARD_RANGE_M, type Heard, PeerSounds, silent } from './peerSounds';
import { PeerWagons } from './peerWagons';
import { roomCorner } from './sharedPlace';

/** Metres up to which players are drawn. */
const DRAWN_RANGE_M = 250;
const NAME_RANGE_M = 45;
/** In a crowd only the nearest players have a name and sounds. */
const MAX_NOTICED = 16;
/** Margin in metres before a name disappears again, so that it does not flicker. */
const NAME_MARGIN_M = 2;

/** Milliseconds after which a player's last place is not on the map any more. The relay sends all every 4 seconds. */
const MAX_POSE_AGE_MS = 15_000;
/** Milliseconds until a picture that could not be loaded is tried again. */
const RETRY_MS = 20_000;

/** Opacity of concealed players: for friends, and for others. */
const [OUTLINE, SHIMMER] = [0.45, 0.12];

/** Limits the time step after a long frame, in seconds. */
const MAX_FRAME_S = 0.25;
/** Frames between updates of the ranges. */
const RANGE_INTERVAL_FRAMES = 30;
/** The most players with a 3D body, the same with a software renderer, and the range in metres. */
const [MAX_BODIES, MAX_SOFTWARE_BODIES, BODY_RANGE_M] = [24, 8, 70];
/** Margin in metres before a body becomes a sprite again. */
const SWAP_MARGIN_M = 4;
const MOST_DRAWN: Readonly<Partial<Record<string, number>>> = { nearest50: 50, nearest20: 20 };

/**
 * Milliseconds between checks whether a wall hides a player. Random, so that not all are checked in the same frame.
 */
const [MIN_CHECK_MS, MAX_CHECK_MS] = [200, 400];

interface Body {
  readonly creature: Creature;
  readonly thing: Thing;
  /** The 3D body, for players near enough. */
  round: PeerBody | null;
  /** The look that the sprite was made for. If it changes, the sprite is replaced. */
  readonly dress: string;
  /** The last look that was compared. */
  look: PeerLook | null;
  readonly rides: number;
  readonly asDoll: boolean;
  /** When to try the right picture again, if this is another one. */
  readonly retryAt: number;
  leave(): void;
}

class Guest {
  readonly trail = new PoseBuffer();
  readonly shown: ShownPose = { x: 0, y: 0, z: 0, a: 0, mv: 0 };
  heard: Pose | null = null;
  heardAt = 0;
  body: Body | null = null;
  coming = false;
  /** A picture could not be loaded: it is tried again from this time on. */
  retryAt = 0;
  named = false;
  hidden = false;
  looksAt = 0;
  readonly sounds: Heard = silent();

  constructor(readonly peer: PeerRecord) {}
}

/** Identifies the sprite for a look: a figure or a paperdoll. */
const dressOf = (look: PeerLook | null, asDoll: boolean): string =>
  look?.beast ?? (asDoll ? `${look?.face} ${look?.doll}` : String(look?.worn));

/** Returns false if the player has changed clothes, or has mounted or dismounted. */
function isDressed(body: Body, { peer: { look }, shown }: Guest, asDoll: boolean): boolean {
  if (body.rides !== (shown.mv & RIDES) || body.asDoll !== asDoll) return false;
  if (body.look === look) return true;
  body.look = look;
  return body.dress === dressOf(look, asDoll);
}

export class RemotePlayers {
  readonly #guests = new Map<string, Guest>();
  readonly #corner: MutableVec3 = [0, 0, 0];
  readonly #at: MutableVec3 = [0, 0, 0];
  readonly #candles: PeerCandles;
  readonly #plates: Nameplates;
  readonly #sounds: PeerSounds;
  readonly #bodies: PeerBodies;
  readonly #wagons: PeerWagons;
  readonly #undo: (() => void)[];
  #ended = false;
  /** Metres up to which players are drawn. */
  #range = DRAWN_RANGE_M;
  /** Metres up to which players have names and sounds. */
  #noticed = DRAWN_RANGE_M;
  /** Metres up to which players have a 3D body. */
  #rounded = 0;
  #untilRange = 0;
  #drawnAt = 0;
  /** Where weapons are shown that are not drawn. */
  #sheathing: ArmsKept = 'sheathed';
  /** Setting: show paperdolls. */
  #asDolls = false;
  /** Setting: show names. */
  #names = true;

  constructor(
    private readonly world: WorldRuntime,
    private readonly client: RareziSessionClient,
    stage: HTMLElement,
    /** Called when the player uses another player. */
    private readonly meet: (peer: PeerRecord) => void,
    /** Writes the position of a player in a boat into `at`. Returns false if they are in none. */
    private readonly aboard: (peer: string, at: MutableVec3) => boolean,
    /** Party members and opponents, who are drawn despite the settings. */
    private readonly isClose: (peer: string) => boolean,
    /** Metres that a player at a card table leans forward. */
    private readonly leanOf: (peer: string, now: number) => number,
    /** Handles the player's arrows and spells that reach an opponent. */
    private readonly rivalIn: (peer: PeerRecord) => Rival | undefined,
  ) {
    this.#candles = new PeerCandles(world.renderer);
    this.#plates = new Nameplates(stage);
    this.#sounds = new PeerSounds(world);
    this.#bodies = new PeerBodies(world.wardrobe);
    this.#wagons = new PeerWagons(world);
    world.hud.mapMarks.answer('players', () => this.#places());
    this.#undo = [
      client.peerCame.on((peer) => this.#guests.set(peer.id, new Guest(peer))),
      client.peerLeft.on(({ id }) => {
        this.#takeDown(this.#guests.get(id));
        this.#guests.delete(id);
        this.#plates.drop(id);
      }),
      world.controller.left.on(() => this.#clearStage()),
      world.departing.on(() => this.#clearStage()),
    ];
  }

  /** Call once a frame, also while a window is open. */
  update(here: boolean): void {
    const now = performance.now();
    const seconds = Math.min(MAX_FRAME_S, (now - this.#drawnAt) / 1000);
    this.#drawnAt = now;
    const { client, world } = this;
    const { camera } = world.control;
    roomCorner(world, this.#corner);
    this.#plates.begin(camera);
    if (this.#untilRange-- <= 0) this.#updateRanges();
    for (const guest of this.#guests.values()) {
      const { peer, trail, shown } = guest;
      if (peer.pose && peer.pose !== guest.heard) {
        guest.heard = peer.pose;
        guest.heardAt = now;
        trail.add(peer.pose, now);
      }
      if (!here || !trail.at(now, shown)) {
        this.#takeDown(guest);
        continue;
      }
      const at = this.#at;
      const isAboard = this.aboard(peer.id, at);
      if (!isAboard) {
        at[0] = this.#corner[0] + shown.x;
        at[1] = this.#corner[1] + shown.y;
        at[2] = this.#corner[2] + shown.z;
      }
      const [x, y, z] = at;
      const away = Math.hypot(x - camera.position[0], z - camera.position[2]);
      if (away > this.#range && !this.isClose(peer.id)) {
        this.#takeDown(guest);
        continue;
      }
      if (guest.body && (now > guest.body.retryAt || !isDressed(guest.body, guest, this.#isDoll(guest))))
        this.#takeDown(guest);
      if (!guest.body && !guest.coming && now > guest.retryAt) void this.#bring(guest, at);
      this.#stand(guest, at, now);
      const inSight = guest.body !== null && this.#round(guest, guest.body, away, seconds);
      if (guest.body) guest.body.thing.aboard = isAboard;
      const isAudible = away < Math.min(this.#noticed, HEARD_RANGE_M);
      this.#sounds.hear(guest.sounds, shown.mv, at, isAboard, isAudible, now);
      if ((shown.mv & DRIVES) !== 0 && guest.body) this.#wagons.pull(peer.id, at, shown.a);
      // The crosshair names the player in front of it.
      const isNamedBelow = away < USE_REACH + 1 && world.target !== '' && world.target === calledBy(peer);
      if (inSight && !isNamedBelow && this.#isNamed(guest, away) && !this.#isHidden(guest, now))
        this.#plates.show(peer, x, y + (guest.body?.thing.height ?? 0), z, away);
    }
    this.#bodies.update(seconds, camera.position);
    this.#wagons.draw();
    this.#plates.end();
    this.#candles.peerCandles(client.peers.values());
  }

  /** Fallen players and riders are never shown as paperdolls. */
  #isDoll({ shown }: Guest): boolean {
    return this.#asDolls && (shown.mv & RIDES) === 0 && moveOf(shown.mv) !== 'dead';
  }

  #isFriend(peer: PeerRecord): boolean {
    return this.isClose(peer.id) && !this.rivalIn(peer);
  }

  #isNamed(guest: Guest, away: number): boolean {
    if ((guest.shown.mv & CONCEALED) !== 0 && !this.#isFriend(guest.peer)) return false;
    const edge = this.#names ? this.#noticed + (guest.named ? NAME_MARGIN_M : 0) : 0;
    guest.named = away < NAME_RANGE_M && (away < edge || this.isClose(guest.peer.id));
    return guest.named;
  }

  /** Updates the ranges from the settings, and from the number of players. */
  #updateRanges(): void {
    this.#untilRange = RANGE_INTERVAL_FRAMES;
    this.#asDolls = !readSetting('Peers', 'Sprite');
    this.#names = readSetting('Peers', 'Names');
    const wish = readSetting('Peers', 'Range');
    const most = MOST_DRAWN[wish] ?? Infinity;
    this.#range = wish === 'metres150' ? 150 : DRAWN_RANGE_M;
    this.#noticed = DRAWN_RANGE_M;
    this.#rounded = readSetting('Video', 'BillboardLook') ? 0 : BODY_RANGE_M;
    this.#sheathing = getPref('tarnSheathing') ? 'sheathed' : 'hidden';
    const rounded = this.world.renderer.isSoftware ? MAX_SOFTWARE_BODIES : MAX_BODIES;
    if (this.#guests.size <= Math.min(most, MAX_NOTICED, rounded)) return;
    const { position } = this.world.control.camera;
    const away = [...this.#guests.values()]
      .map(({ shown }) =>
        Math.hypot(this.#corner[0] + shown.x - position[0], this.#corner[2] + shown.z - position[2]),
      )
      .sort((a, b) => a - b);
    this.#range = Math.min(this.#range, away[most] ?? DRAWN_RANGE_M);
    this.#noticed = away[MAX_NOTICED] ?? DRAWN_RANGE_M;
    this.#rounded = Math.min(this.#rounded, away[rounded] ?? BODY_RANGE_M);
  }

  /** Players of the region who allow to be on the map. */
  #places(): readonly MapPlace[] {
    // Players who hide do not see others either.
    if (this.world.controller.mode !== 'exterior' || !readSetting('Peers', 'Show')) return [];
    const since = performance.now() - MAX_POSE_AGE_MS;
    return [...this.#guests.values()].flatMap(({ peer, heardAt }): MapPlace[] => {
      const { name, look, pose } = peer;
      if (!look?.onMap || !pose || heardAt < since) return [];
      const pixel = mapPixelAt(unitsFromMetres(pose.x), unitsFromMetres(pose.z));
      return [{ name, region: '', kind: 'mates', rank: 1, pixel }];
    });
  }

  /** Names are not shown through walls. */
  #isHidden(guest: Guest, now: number): boolean {
    const { feet, height } = guest.peer;
    if (!feet || now < guest.looksAt) return guest.hidden;
    guest.looksAt = now + MIN_CHECK_MS + Math.random() * (MAX_CHECK_MS - MIN_CHECK_MS);
    const { position } = this.world.control.camera;
    const [dx, dy, dz] = [feet[0] - position[0], feet[1] + height - position[1], feet[2] - position[2]];
    const away = Math.hypot(dx, dy, dz);
    const { collider } = this.world.controller.scene.stage;
    guest.hidden =
      away > 1 && collider.raycast(position, [dx / away, dy / away, dz / away], away) < away - 0.5;
    return guest.hidden;
  }

  #stand({ peer, shown, body }: Guest, at: Vec3, now: number): void {
    if (!body) return;
    const { creature, thing } = body;
    copyPoint(creature.feet, at);
    copyPoint(thing.position, at);
    peer.forward[0] = Math.sin(shown.a);
    peer.forward[2] = Math.cos(shown.a);
    creature.yaw = shown.a;
    const move = moveOf(shown.mv);
    creature.dead = move === 'dead';
    const { figure } = creature;
    if (!figure) return;
    // The scene has already placed its figures: without this, the body would follow one frame late.
    copyPoint(figure.position, at);
    const lean = move === 'sit' || move === 'stand' ? this.leanOf(peer.id, now) : 0;
    figure.position[0] += peer.forward[0] * lean;
    figure.position[2] += peer.forward[2] * lean;
    figure.yaw = shown.a;
    figure.pose = pictureOf(shown.mv);
    const isHidden = (shown.mv & CONCEALED) !== 0;
    figure.opacity = !isHidden ? 1 : this.#isFriend(peer) ? OUTLINE : SHIMMER;
  }

  /**
   * Shows a 3D body instead of the sprite if the player is near and it is loaded. Returns whether the player is in
   * view.
   */
  #round({ peer: { look }, shown }: Guest, body: Body, away: number, seconds: number): boolean {
    const { figure } = body.creature;
    if (!figure) return false;
    const edge = this.#rounded + (body.round ? SWAP_MARGIN_M : 0);
    // With paperdolls chosen, no 3D bodies are used.
    if (!look || look.beast || body.asDoll || away > edge) {
      body.round?.release();
      body.round = null;
      figure.visible = true;
      return figure.inSight;
    }
    body.round ??= this.#bodies.create();
    const { round } = body;
    round.dress(look, (shown.mv & ARMED) === 0 ? this.#sheathing : 'drawn');
    round.follow(shown, seconds);
    const stands = this.#bodies.show(round, away) && (!body.rides || round.hasHorse);
    figure.visible = !stands;
    if (!round.body) return figure.inSight;
    round.body.visible = stands;
    copyPoint(round.body.position, figure.position);
    round.body.yaw = round.does.yaw;
    round.body.scale = figure.scale;
    round.body.opacity = figure.opacity;
    return stands ? round.body.inSight : figure.inSight;
  }

  async #bring(guest: Guest, at: Vec3): Promise<void> {
    const { look, id } = guest.peer;
    if (!look) return;
    const { stage } = this.world.controller.scene;
    const rides = guest.shown.mv & RIDES;
    const asDoll = this.#isDoll(guest);
    const { figures } = this.world;
    const rider = RIDERS_ARCHIVE + Number(look.gender === 'female');
    const painted = rides ? rider : look.beast ? foeArchive(BEAST_FOES[look.beast]) : null;
    guest.coming = true;
    let archive: number;
    let retryAt = Number.POSITIVE_INFINITY;
    try {
      archive = painted ?? (await (asDoll ? figures.dollOf(look) : figures.archiveOf(look)));
      if (painted !== null) await stage.art.showArchives([painted]);
    } catch (error) {
      console.warn('[online] a player is shown as their class, because a picture failed to load:', error);
      archive = figureArchive(look.figure);
      retryAt = performance.now() + RETRY_MS;
      await stage.art.showArchives([archive]).catch(() => {
        guest.retryAt = retryAt;
      });
    } finally {
      guest.coming = false;
    }
    if (guest.retryAt > performance.now()) return;
    const isHere = this.#guests.get(id) === guest && this.world.controller.scene.stage === stage;
    if (!this.#ended && isHere && !guest.body)
      this.#putUp(
        guest,
        stage,
        stage.art.renderer.createFigure(archive),
        { look, rides, asDoll, retryAt },
        at,
      );
  }

  #putUp(
    guest: Guest,
    stage: Stage,
    figure: Figure,
    worn: Pick<Body, 'look' | 'rides' | 'asDoll' | 'retryAt'>,
    at: Vec3,
  ): void {
    const { peer } = guest;
    const { rivalIn } = this;
    const feet: MutableVec3 = [...at];
    const { beast = null, race = '' } = peer.look ?? {};
    figure.scale = statureOf({ race });
    const standing = beast ? foeRow(BEAST_FOES[beast]).height : peer.height;
    const height = standing * figure.scale + (worn.rides === 0 ? 0 : SADDLE_HEIGHT_M);
    const creature: Creature = {
      kind: 'companion',
      feet,
      yaw: 0,
      radius: 0.3,
      height,
      figure,
      entity: null,
      dead: false,
      get rival() {
        return rivalIn(peer);
      },
    };
    const thing: Thing = {
      kind: 'person',
      isPlayer: true,
      position: [...at],
      radius: 0.4,
      height,
      solid: null,
      reach: USE_REACH,
      name: () => calledBy(peer),
      use: () => this.meet(peer),
    };
    stage.creatures.add(creature);
    stage.things.add(thing);
    peer.feet = feet;
    guest.body = {
      creature,
      thing,
      round: null,
      dress: dressOf(worn.look, worn.asDoll),
      ...worn,
      leave() {
        stage.things.remove(thing);
        stage.creatures.remove(creature);
        figure.release();
      },
    };
  }

  #takeDown(guest: Guest | undefined): void {
    if (!guest?.body) return;
    guest.body.round?.release();
    guest.body.leave();
    guest.body = null;
    guest.peer.feet = null;
  }

  #clearStage(): void {
    for (const guest of this.#guests.values()) this.#takeDown(guest);
  }

  end(): void {
    this.#ended = true;
    this.#clearStage();
    this.#guests.clear();
    this.#candles.peerCandles([]);
    this.#wagons.end();
    this.#plates.remove();
    for (const undo of this.#undo) undo();
  }
}
