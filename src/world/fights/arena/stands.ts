/** Watching bouts from a seat in the arena's stands. They go on until the player gets up. */

import { SOUND } from '../../../core/codes/sounds';
import { ITEM_WORLD_ARCHIVE } from '../../../core/codes/textures';
import { flatDistance } from '../../../core/maths/points';
import { pick } from '../../../core/random';
import type { Vec3 } from '../../../core/units';
import { crowdReaction } from '../../../rules/arena/crowd';
import { TIERS } from '../../../rules/arena/ladder';
import { createFoe } from '../../../rules/foes/createFoe';
import { nameOf } from '../../../rules/tableNames';
import type { Foe } from '../../../scenes/foes/foe';
import type { Arrival, InnerScene } from '../../../scenes/innerScene';
import { t, tAny } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Fights } from '../fights';
import { type ArenaHouse, OTHER_SIDE, OWN_SIDE } from './arenaHouse';
import { throwFromStands } from './throwing';

/** Metres above the sand from which a place belongs to the stands. */
const STANDS_ABOVE_M = 2;
/** Most metres between two spectators with room for the player between them. */
const SEAT_GAP_M = 2.2;
/** High enough to look over the parapet. */
const SEAT_TOP_M = 0.85;
const LOOKS_DOWN = -0.28;
/** One of these many best seats is chosen at random, so that friends do not all sit on the same one. */
const GOOD_SEATS = 6;
/** Seconds between two bouts, and until a bout is a draw. */
const [PAUSE_S, DRAWN_AFTER_S] = [12, 180];
/** Metres from the middle of the sand to its edge, in addition to half of the way between the two marks. */
const SAND_MARGIN_M = 3;
/** Popularity of a winner, from -1 to 1. */
const WINNERS_FAVOUR = 0.5;

export class Stands {
  /** The current fighters, also after the bout. */
  #pair: readonly Foe[] = [];
  #isOver = true;
  #isLoading = false;
  /** Seconds until the next bout, or until a draw. */
  #left = 0;
  #watches = false;

  constructor(
    private readonly world: Uses<'body' | 'control' | 'controller' | 'playAt' | 'sitDown'>,
    private readonly fights: Fights,
    private readonly house: ArenaHouse,
  ) {}

  /** Whether players duel on the sand: nobody else fights there meanwhile. One player alone keeps nobody away. */
  #isTaken(scene: InnerScene): boolean {
    const [own, other] = [OWN_SIDE, OTHER_SIDE].map((side) => this.house.mark(scene, side).position);
    const middle = between(own!, other!);
    const radius = flatDistance(own!, middle) + SAND_MARGIN_M;
    const players = this.fights.stage?.otherPlayers ?? [];
    return players.filter(({ feet }) => flatDistance(feet, middle) < radius).length > 1;
  }

  /** Takes the player to a free seat. */
  async enter(): Promise<void> {
    await this.house.enter((scene) => this.#seatIn(scene) ?? scene.arrival(0));
  }

  /** Positions of the spectators: nothing else stands that high. */
  #crowdOf(scene: InnerScene): readonly Vec3[] {
    const [, sand] = this.house.mark(scene, OWN_SIDE).position;
    return [...scene.flats()].map(({ position }) => position).filter(([, y]) => y > sand + STANDS_ABOVE_M);
  }

  /** A place in the front row, between two spectators and near to the sand's middle. */
  #seatIn(scene: InnerScene): Arrival | null {
    const [own, other] = [OWN_SIDE, OTHER_SIDE].map((side) => this.house.mark(scene, side).position);
    const middle = between(own!, other!);
    const crowd = this.#crowdOf(scene);
    const front = Math.min(...crowd.map(([, y]) => y));
    const row = crowd.filter(([, y]) => y < front + 0.1);
    const gaps = row.flatMap((one, at) =>
      row
        .slice(at + 1)
        .filter((next) => flatDistance(one, next) < SEAT_GAP_M)
        .map((next) => between(one, next)),
    );
    const best = gaps.sort((a, b) => flatDistance(a, middle) - flatDistance(b, middle)).slice(0, GOOD_SEATS);
    const position = best[Math.floor(Math.random() * best.length)];
    return position ? { position, yaw: Math.atan2(middle[0] - position[0], middle[2] - position[2]) } : null;
  }

  update(seconds: number): void {
    const { world, house, fights } = this;
    const { scene } = house;
    if (!scene || world.controller.changing) return;
    if (!this.#watches) {
      // Also after loading a game that was saved here.
      const { body } = world;
      const isBeside = (one: Vec3) =>
        flatDistance(one, body.pos) < SEAT_GAP_M && Math.abs(one[1] - body.pos[1]) < 1;
      if (!this.#crowdOf(scene).some(isBeside)) return;
      this.#watches = true;
      fights.player.isSpectator = true;
      world.sitDown({ feet: [...body.pos], yaw: world.control.camera.yaw, top: SEAT_TOP_M });
      world.control.camera.pitch = LOOKS_DOWN;
      hudText(t('arena.watch.seat'));
    } else if (!world.control.sitter.seatPose()) {
      void world.controller.leave();
      return;
    }
    this.#left -= seconds;
    if (this.#isLoading) return;
    if (this.#isTaken(scene)) {
      this.#clear();
      this.#isOver = true;
      this.#left = PAUSE_S;
    } else if (!this.#isOver) this.#judge();
    else if (this.#left <= 0) void this.#begin(scene);
  }

  async #begin(scene: InnerScene): Promise<void> {
    const { stage } = this.fights;
    if (!stage) return;
    this.#clear();
    const { foes, champion, level } = pick(stage.random, TIERS);
    const fighters = [...foes, champion];
    const first = pick(stage.random, fighters);
    const pair = [
      first,
      pick(
        stage.random,
        fighters.filter((id) => id !== first),
      ),
    ];
    this.#isLoading = true;
    try {
      await Promise.all([stage.prepare(pair), stage.stage.art.showArchives([ITEM_WORLD_ARCHIVE])]);
    } catch (error) {
      console.warn('[arena] the bout cannot begin:', error);
      // The next attempt is after the usual pause.
      this.#left = PAUSE_S;
      return;
    } finally {
      this.#isLoading = false;
    }
    if (stage.life.over) return;
    this.#pair = [OWN_SIDE, OTHER_SIDE].map((side) => {
      const { position, yaw } = this.house.mark(scene, side);
      const entity = createFoe(pair[side]!, level, stage.random);
      const foe = stage.add(entity, { feet: position, yaw, owner: 'arena' });
      foe.ai.team = side;
      foe.ai.feuds = true;
      return foe;
    });
    const [one, other] = this.#pair;
    one!.ai.struckBy(other!.ai, 0, stage);
    other!.ai.struckBy(one!.ai, 0, stage);
    this.#isOver = false;
    this.#left = DRAWN_AFTER_S;
    this.world.playAt(SOUND.BellTower, this.world.body.eye, 0.8);
    const [name, foe] = this.#pair.map(nameOfFoe);
    hudText(t('arena.watch.begins', { name: name!, foe: foe! }));
  }

  #judge(): void {
    const { stage } = this.fights;
    const standing = this.#pair.filter(({ dead, yielded }) => !dead && !yielded);
    if (!stage || (standing.length === 2 && this.#left > 0)) return;
    this.#isOver = true;
    this.#left = PAUSE_S;
    for (const { ai } of standing) ai.calmed = true;
    const [winner] = standing;
    if (standing.length !== 1 || !winner) {
      hudText(t('arena.watch.drawn'));
      return;
    }
    const name = nameOfFoe(winner);
    hudText(tAny('arena.watch.won', stage.random, { name }));
    const crowd = { mood: stage.random(), favour: { [name]: WINNERS_FAVOUR } };
    throwFromStands(stage, winner.feet, crowdReaction(crowd, [name], []));
  }

  #clear(): void {
    for (const foe of this.#pair) this.fights.stage?.remove(foe);
    this.#pair = [];
  }

  /** Called when the player has left the arena. */
  leave(): void {
    this.#pair = [];
    this.#isOver = true;
    this.#left = 0;
    this.#watches = false;
    this.fights.player.isSpectator = false;
  }
}

const nameOfFoe = ({ entity }: Foe): string => nameOf('foe', entity.name);

const between = (a: Vec3, b: Vec3): Vec3 => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (a[2] + b[2]) / 2];
