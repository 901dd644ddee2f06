/** Other players in the scene: each has a body that walks where theirs does, a name over it, and can be spoken to. */

import { figureArchive } from '../../core/codes/people';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { PeerRecord } from '../../net/peer';
import type { RareziSessionClient } from '../../net/rareziSessionClient';
import { PoseTrail, type ShownPose } from '../../net/trail';
import type { Figure } from '../../render/types';
import { moveOf, type Pose } from '../../rules/online/frames';
import type { Creature } from '../../scenes/people/creatures';
import type { Stage } from '../../scenes/stage';
import { type Thing, USE_REACH } from '../../scenes/things';
import { Nameplates } from '../../ui/online/nameplates';
import type { WorldRuntime } from '../worldRuntime';
import { PeerCandles } from './peerCandles';
import { roomCorner } from './sharedPlace';

/** Metres from which nobody is drawn any more. */
const SEEN_WITHIN = 250;
const NAMED_WITHIN = 45;

/** Milliseconds between two looks whether a wall hides somebody. */
const LOOKS_EVERY = 300;

interface Body {
  readonly creature: Creature;
  readonly thing: Thing;
  leave(): void;
}

class Guest {
  readonly trail = new PoseTrail();
  readonly shown: ShownPose = { x: 0, y: 0, z: 0, a: 0, mv: 0 };
  heard: Pose | null = null;
  body: Body | null = null;
  coming = false;
  hidden = false;
  lookedAt = 0;

  constructor(readonly peer: PeerRecord) {}
}

export class RemotePlayers {
  readonly #guests = new Map<string, Guest>();
  readonly #corner: MutableVec3 = [0, 0, 0];
  readonly #candles: PeerCandles;
  readonly #plates: Nameplates;
  readonly #undo: (() => void)[];
  #ended = false;

  constructor(
    private readonly world: WorldRuntime,
    private readonly client: RareziSessionClient,
    stage: HTMLElement,
    /** The player turns to somebody. */
    private readonly meet: (peer: PeerRecord) => void,
  ) {
    this.#candles = new PeerCandles(world.renderer);
    this.#plates = new Nameplates(stage);
    this.#undo = [
      client.peerCame.on((peer) => this.#guests.set(peer.id, new Guest(peer))),
      client.peerLeft.on(({ id }) => {
        this.#takeDown(this.#guests.get(id));
        this.#guests.delete(id);
      }),
      world.controller.left.on(() => this.#clearStage()),
      world.departing.on(() => this.#clearStage()),
    ];
  }

  /** Once a frame, also while a window is open: the others do not wait. */
  update(here: boolean): void {
    const now = performance.now();
    const { client, world } = this;
    const { camera } = world.control;
    roomCorner(world, this.#corner);
    this.#plates.begin(camera, world.canvas);
    for (const guest of this.#guests.values()) {
      const { peer, trail, shown } = guest;
      if (peer.pose && peer.pose !== guest.heard) {
        guest.heard = peer.pose;
        trail.add(peer.pose, now);
      }
      if (!here || !trail.at(now, shown)) {
        this.#takeDown(guest);
        continue;
      }
      const x = this.#corner[0] + shown.x;
      const y = this.#corner[1] + shown.y;
      const z = this.#corner[2] + shown.z;
      const away = Math.hypot(x - camera.position[0], z - camera.position[2]);
      if (away > SEEN_WITHIN) {
        this.#takeDown(guest);
        continue;
      }
      if (!guest.body) this.#bring(guest, [x, y, z]);
      this.#stand(guest, x, y, z);
      if (away < NAMED_WITHIN && guest.body && !this.#isHidden(guest, now))
        this.#plates.show(peer.id, peer.name, x, y + peer.height, z, away);
    }
    this.#plates.end();
    this.#candles.update(client.peers.values());
  }

  /** Names are not read through walls. */
  #isHidden(guest: Guest, now: number): boolean {
    const { feet, height } = guest.peer;
    if (!feet || now - guest.lookedAt < LOOKS_EVERY) return guest.hidden;
    guest.lookedAt = now;
    const { position } = this.world.control.camera;
    const [dx, dy, dz] = [feet[0] - position[0], feet[1] + height - position[1], feet[2] - position[2]];
    const away = Math.hypot(dx, dy, dz);
    const { collider } = this.world.controller.scene.stage;
    guest.hidden =
      away > 1 && collider.raycast(position, [dx / away, dy / away, dz / away], away) < away - 0.5;
    return guest.hidden;
  }

  #stand({ peer, shown, body }: Guest, x: number, y: number, z: number): void {
    if (!body) return;
    const { creature, thing } = body;
    for (const at of [creature.feet, thing.position]) {
      at[0] = x;
      at[1] = y;
      at[2] = z;
    }
    peer.forward[0] = Math.sin(shown.a);
    peer.forward[2] = Math.cos(shown.a);
    creature.yaw = shown.a;
    const move = moveOf(shown.mv);
    creature.dead = move === 'dead';
    if (creature.figure && creature.figure.pose !== move) creature.figure.pose = move;
  }

  #bring(guest: Guest, at: Vec3): void {
    const { peer } = guest;
    if (guest.coming || !peer.look) return;
    const { stage } = this.world.controller.scene;
    const archive = figureArchive(peer.look.figure);
    guest.coming = true;
    void stage.art.showArchives([archive]).then(() => {
      guest.coming = false;
      const isHere = this.#guests.get(peer.id) === guest && this.world.controller.scene.stage === stage;
      if (!this.#ended && isHere && !guest.body)
        this.#putUp(guest, stage, stage.art.renderer.createFigure(archive), at);
    });
  }

  #putUp(guest: Guest, stage: Stage, figure: Figure, at: Vec3): void {
    const { peer } = guest;
    const feet: MutableVec3 = [...at];
    const creature: Creature = {
      kind: 'companion',
      feet,
      yaw: 0,
      radius: 0.3,
      height: peer.height,
      figure,
      entity: null,
      dead: false,
    };
    const thing: Thing = {
      kind: 'person',
      position: [...at],
      radius: 0.4,
      height: peer.height,
      solid: null,
      reach: USE_REACH,
      name: () => peer.name,
      use: () => this.meet(peer),
    };
    stage.creatures.add(creature);
    stage.things.add(thing);
    peer.feet = feet;
    guest.body = {
      creature,
      thing,
      leave() {
        stage.things.remove(thing);
        stage.creatures.remove(creature);
        stage.art.renderer.releaseFigure(figure);
      },
    };
  }

  #takeDown(guest: Guest | undefined): void {
    if (!guest?.body) return;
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
    this.#candles.update([]);
    this.#plates.remove();
    for (const undo of this.#undo) undo();
  }
}
