/** The arena under the town: bouts for gold by one's own will, and a cell for whom the watch has taken. */

import type { LocationRecord } from '../../assets/records';
import { FOE } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import { SOUND } from '../../core/codes/sounds';
import { GUARD_ARCHIVE, ITEM_WORLD_ARCHIVE } from '../../core/codes/textures';
import type { Json, SaveSection } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import { crowdReaction } from '../../rules/arena/crowd';
import {
  type ArenaProgress,
  type Bout,
  endBout,
  freshArenaProgress,
  nextBout,
  payBout,
  sanitizeArenaProgress,
  TIERS,
} from '../../rules/arena/ladder';
import { lendPitArms, lendPitClothes, takeBackLent } from '../../rules/arena/lentGear';
import {
  beginTerm,
  callLeft,
  dayOfTerm,
  endTerm,
  isServed,
  missCall,
  PENALTY_DAYS,
  type PitTerm,
  readTerm,
} from '../../rules/arena/pit';
import { createFoe } from '../../rules/foes/createFoe';
import { foeRow } from '../../rules/foes/foeTable';
import { makeByName } from '../../rules/items/makeItem';
import { hearCourt } from '../../rules/law/law';
import { arrive } from '../../rules/survival/needs';
import { ARENA_BLOCK, arenaPlan } from '../../scenes/arena/arenaPlan';
import { PitEscort } from '../../scenes/arena/pitEscort';
import type { Foe } from '../../scenes/foes/foe';
import type { Arrival, InnerScene } from '../../scenes/innerScene';
import type { StageDoor } from '../../scenes/stage';
import { t } from '../../text/textManager';
import { showArenaWindow, tierName } from '../../ui/arena/arenaWindow';
import { hudText } from '../../ui/notify';
import type { TownServices } from '../towns/townServices';
import { LedWalk } from '../travel/ledWalk';
import type { WorldRuntime } from '../worldRuntime';
import type { Fights } from './fights';

/** Marks of the arena's square: where the player waits for a bout, and where whoever comes against them does. */
const [OWN_SIDE, OTHER_SIDE] = [0, 1];
/** Seconds after a bout in which the house clears the sand. */
const CLEARED = 12;
/** Part of one's health with which one wakes from a bout that was lost. */
const WAKES_WITH = 0.3;
const [DAWN, DUSK] = [6, 20];
const WALK_MS = 9000;
/** Days for whom the watch has struck down. */
const TERM_DAYS = 4;
const REFUSE = ['Skull', 'Bandage', 'Torch'] as const;
const FLOWERS = 'Red Flowers';
const THROWN_FAR = 7;

interface Running {
  /** Null for the condemned, who fight for their freedom. */
  readonly bout: Bout | null;
  readonly foe: Foe;
}

export class Arena {
  #progress: ArenaProgress = freshArenaProgress();
  #term: PitTerm | null = null;
  #running: Running | null = null;
  #done: { readonly foe: Foe; left: number } | null = null;
  #mood = 0;
  #favour = 0;
  #escort: PitEscort | null = null;
  #open = true;
  #posted = false;
  /** Day of the term whose call the player has heard. */
  #announced = 0;
  readonly #led: LedWalk;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    services: TownServices,
  ) {
    this.#led = new LedWalk(world);
    services.counters.set(BUILDING.Town4, () => [
      {
        label: t('arena.ladder.topic'),
        answer: () => {
          this.#show();
          return null;
        },
      },
    ]);
    const { hooks, controller, played } = world;
    hooks.mayLeave = () => (this.#term || this.#running ? t('arena.pit.exitBarred') : null);
    hooks.savedFromDeath = () => this.#savedFromDeath();
    hooks.sendToPit = (days) => this.sentence(days);
    this.#undo = [
      played.on((seconds) => this.#pass(seconds)),
      controller.left.on(() => {
        this.#running = null;
        this.#done = null;
        this.#escort = null;
        this.#posted = false;
      }),
    ];
  }

  get #scene(): InnerScene | null {
    const { inner } = this.world.controller;
    return inner?.plan.key.startsWith('arena:') ? inner : null;
  }

  // --- The ladder

  #show(): void {
    const bout = nextBout(this.#progress);
    const { player } = this.world;
    showArenaWindow({
      progress: this.#progress,
      bout,
      foe: bout ? foeRow(bout.foe).name : '',
      holders: TIERS.map(({ champion }) => foeRow(champion).name),
      you: player.name,
      gold: player.gold,
      fight: () => {
        if (bout) void this.#call(bout);
      },
    });
  }

  async #call(bout: Bout): Promise<void> {
    const { player } = this.world;
    if (bout.fee > player.gold) {
      hudText(t('trade.refuse.tooPoor'));
      return;
    }
    if (!(await this.#enter((scene) => this.#mark(scene, OWN_SIDE)))) return;
    player.gold -= bout.fee;
    payBout(this.#progress);
    await this.#begin(bout.foe, Math.max(player.level, bout.tier.level), bout);
  }

  async #enter(arrive: (scene: InnerScene) => Arrival): Promise<boolean> {
    const { controller, data, body } = this.world;
    const block = data.blocks.getDungeonBlock(ARENA_BLOCK);
    const location: LocationRecord | null = controller.scene.location ?? this.world.location();
    if (!block || !location) {
      hudText(t('arena.ladder.closed'));
      return false;
    }
    const outside = controller.inner ? controller.outsidePosition : body.pos;
    const way = { position: [...outside] as const, yaw: controller.inner ? controller.outsideYaw : 0 };
    return controller.enter(arenaPlan(location, block), way, arrive);
  }

  #mark(scene: InnerScene, number: number): Arrival {
    const marks = [...scene.markers()].filter(({ what }) => what.kind === 'quest');
    return marks[number] ?? scene.arrival(0);
  }

  // --- A bout

  async #begin(id: number, level: number, bout: Bout | null): Promise<void> {
    const { stage, player } = this.fights;
    const scene = this.#scene;
    if (!stage || !scene) return;
    await Promise.all([stage.prepare([id]), stage.stage.art.showArchives([ITEM_WORLD_ARCHIVE])]);
    if (stage.closed) return;
    const { position, yaw } = this.#mark(scene, OTHER_SIDE);
    const foe = stage.add(
      createFoe(id, level, stage.random),
      position,
      yaw,
      `arena${Math.floor(stage.seconds * 60)}`,
    );
    foe.ai.struckBy(player, 0, stage);
    this.#running = { bout, foe };
    this.#play(SOUND.BellTower);
    hudText(t(bout?.champion ? 'arena.ladder.champion' : 'arena.ladder.begins', { name: foe.entity.name }));
  }

  #end(won: boolean): void {
    const { running, player } = { running: this.#running, player: this.world.player };
    if (!running) return;
    const { bout, foe } = running;
    this.#running = null;
    this.#done = { foe, left: CLEARED };
    this.#mood = Math.min(1, this.#mood + 0.2);
    this.#favour = Math.max(-1, Math.min(1, this.#favour + (won ? 0.25 : -0.2)));
    this.#throw(foe.entity.name);
    if (bout) {
      const tier = this.#progress.tier;
      endBout(this.#progress, bout, won);
      if (won) {
        player.gold += bout.purse;
        hudText(t('arena.ladder.won', { gold: bout.purse }));
        if (this.#progress.grand) hudText(t('arena.ladder.grand'));
        else if (this.#progress.tier > tier)
          hudText(t('arena.ladder.risen', { tier: tierName(this.#progress.tier) }));
      }
      return;
    }
    takeBackLent(player, 'arms');
    if (!won || !this.#term) return;
    this.#term.wins += 1;
    hudText(t('arena.pit.won', { wins: this.#term.wins, need: this.#term.need }));
  }

  /** Nobody dies on the sand whom the house would rather see again; the watch's prisoners are brought here. */
  #savedFromDeath(): boolean {
    const { player } = this.world;
    const running = this.#running;
    const beaten = running !== null || this.#term !== null;
    const taken = !beaten && this.fights.lastStruckBy?.key.startsWith('watch') === true;
    if (!beaten && !taken) return false;
    player.health = Math.max(1, Math.round(player.maxHealth * WAKES_WITH));
    if (taken) {
      void this.sentence(this.#daysForCrimes());
      return true;
    }
    hudText(t('arena.pit.beaten'));
    hudText(t(this.#favour >= 0 ? 'arena.pit.thumbsUp' : 'arena.pit.thumbsDown'));
    const stage = this.fights.stage;
    if (running) {
      this.#end(false);
      stage?.remove(running.foe);
    }
    const start = this.#scene?.marked('start');
    if (start) this.world.body.place([...start.position]);
    hudText(t(this.#favour >= 0 ? 'arena.pit.spared' : 'arena.pit.wokeDown'));
    return true;
  }

  /** Flowers for whom the house loves, and whatever is at hand for others. */
  #throw(foe: string): void {
    const scene = this.#scene;
    const { stage } = this.fights;
    if (!scene || !stage) return;
    const you = this.world.player.name;
    const crowd = { mood: this.#mood, favour: { [you]: this.#favour } };
    const { flowers, refuse } = crowdReaction(crowd, [you], [foe]);
    const [x, y, z] = this.world.body.pos;
    for (let n = 0; n < flowers + refuse; n++) {
      const item = makeByName(n < flowers ? FLOWERS : REFUSE[n % REFUSE.length]!);
      const angle = stage.random() * Math.PI * 2;
      const away = 1 + stage.random() * THROWN_FAR;
      const at: Vec3 = [x + Math.sin(angle) * away, y, z + Math.cos(angle) * away];
      stage.piles.seedPile([item], at, {
        owner: 'arena',
        label: item.name,
        archive: ITEM_WORLD_ARCHIVE,
        record: item.templateIndex,
        size: 0.35,
        unsaved: true,
      });
    }
  }

  // --- The condemned

  /** A court, or the watch, has its way: the player's things are held, and he wakes in a cell. */
  async sentence(days: number): Promise<boolean> {
    const { world } = this;
    if (this.#term) {
      this.#term.days += days;
      return true;
    }
    if (!(await this.#enter((scene) => scene.marked('start') ?? scene.arrival(0)))) return false;
    this.#term = beginTerm(world.player, days, world.clock.minutes);
    this.#feed();
    hudText(t('arena.pit.sentenced', { days }));
    hudText(t('arena.pit.rule', { need: this.#term.need }));
    return true;
  }

  /** Whom the watch has struck down is heard by no court: what is known against him is settled on the sand. */
  #daysForCrimes(): number {
    const { player, clock, data, streamer } = this.world;
    const region = data.maps.getRegionIndex(streamer.current.x, streamer.current.y) ?? 0;
    return Math.max(TERM_DAYS, hearCourt(player, region, 'guilty', clock.minutes, Math.random).days);
  }

  /** Two of the house's men stand in the fighters' hall. */
  async #postKeepers(): Promise<void> {
    const { stage } = this.fights;
    const scene = this.#scene;
    if (!stage || !scene) return;
    await stage.stage.art.showArchives([GUARD_ARCHIVE]);
    if (stage.closed) return;
    const { position } = scene.arrival(0);
    for (const side of [-1.6, 1.6]) {
      const post: Vec3 = [position[0] + side, position[1], position[2]];
      const keeper = stage.add(
        createFoe(FOE.Knight, 12, stage.random),
        post,
        0,
        `keeper${side}`,
        [],
        GUARD_ARCHIVE,
      );
      keeper.ai.ourSide = true;
    }
    this.#escort = this.#makeEscort(scene);
  }

  /** That the place has been fought in: the clock by which one is led. */
  get #milliseconds(): number {
    return (this.fights.stage?.seconds ?? 0) * 1000;
  }

  #doorNear([x, , z]: Vec3): [string, StageDoor] | null {
    const doors = [...(this.#scene?.stage.doors ?? [])];
    const away = ([, { position }]: [string, StageDoor]) => Math.hypot(position[0] - x, position[2] - z);
    return doors.sort((a, b) => away(a) - away(b))[0] ?? null;
  }

  #makeEscort(scene: InnerScene): PitEscort | null {
    const cell = scene.marked('start');
    const door = cell && this.#doorNear(cell.position);
    if (!cell || !door) return null;
    const [loadID, { position }] = door;
    const open = (key: string) => {
      const found = scene.stage.doors.get(key);
      if (!found) return false;
      found.entry.currentLockValue = 0;
      if (found.entry.state === 'start') found.toggle();
      return true;
    };
    const beyond = 1.4;
    const way = Math.sign(position[0] - cell.position[0]) || 1;
    return new PitEscort(
      {
        feet: () => this.world.body.pos,
        guards: () => (this.fights.stage?.foes ?? []).filter(({ key }) => key.startsWith('keeper')),
        keeperPath: (from, to) => [from, to],
        openAlong: (path) =>
          [...scene.stage.doors]
            .filter(([, door]) =>
              path.some(([x, , z]) => Math.hypot(door.position[0] - x, door.position[2] - z) < 2),
            )
            .map(([key]) => ({ loadID: key })),
        openDoors: (doors) => {
          for (const { loadID: key } of doors) open(key);
        },
        openCell: open,
        beforeCell: [position[0] + way * beyond, position[1], position[2]],
        led: this.#led,
        entered: () => hudText(t('arena.pit.dragged')),
        now: () => this.#milliseconds,
      },
      { loadID, centre: cell.position },
    );
  }

  #pass(seconds: number): void {
    this.#clear(seconds);
    const running = this.#running;
    if (running && (running.foe.dead || running.foe.yielded)) this.#end(true);
    if (this.#term && !running) this.#serve(this.#term);
  }

  #clear(seconds: number): void {
    const done = this.#done;
    if (!done) return;
    done.left -= seconds;
    if (done.left > 0) return;
    this.#done = null;
    this.fights.stage?.remove(done.foe);
  }

  #serve(term: PitTerm): void {
    const { world } = this;
    const now = world.clock.minutes;
    const scene = this.#scene;
    if (!scene || this.#led.under) return;
    if (!this.#posted) {
      this.#posted = true;
      // What is lent is in no save.
      if (!world.player.items.some(({ lent }) => lent)) lendPitClothes(world.player);
      void this.#postKeepers();
    }
    if (isServed(term, now)) {
      this.#release(term);
      return;
    }
    if (missCall(term, now)) {
      hudText(t('arena.pit.fetched', { days: PENALTY_DAYS }));
      void this.#fightForFreedom(scene, term);
      return;
    }
    const called = callLeft(term, now);
    if (called !== null) {
      const { position } = this.#mark(scene, OWN_SIDE);
      const [x, , z] = world.body.pos;
      if (this.#announced !== dayOfTerm(term, now)) {
        this.#announced = dayOfTerm(term, now);
        hudText(t('arena.pit.call'));
        hudText(t('arena.pit.goToSand', { min: Math.ceil(called) }));
      }
      if (Math.hypot(position[0] - x, position[2] - z) < 3) void this.#fightForFreedom(scene, term);
    }
    this.#keepHours(world.clock.hour);
  }

  /** By night the condemned are in their cells. */
  #keepHours(hour: number): void {
    const open = hour >= DAWN && hour < DUSK;
    if (open === this.#open || !this.#escort) return;
    this.#open = open;
    hudText(t(open ? 'arena.pit.dayOpen' : 'arena.pit.nightShut'));
    this.#feed();
    this.#escort.openDoors();
    if (open) return;
    this.#escort.walkUntil = this.#milliseconds + WALK_MS;
    this.#escort.enterCell();
  }

  /** The house wants its fighters fed and rested. */
  #feed(): void {
    arrive(this.world.player, this.world.clock.minutes);
  }

  async #fightForFreedom(scene: InnerScene, term: PitTerm): Promise<void> {
    const { world } = this;
    const day = dayOfTerm(term, world.clock.minutes);
    term.calledOn = day;
    this.#feed();
    lendPitArms(world.player);
    hudText(t('arena.pit.armed'));
    world.body.place([...this.#mark(scene, OWN_SIDE).position]);
    const { foes } = TIERS[Math.min(TIERS.length - 1, Math.floor(world.player.level / 4))]!;
    await this.#begin(foes[day % foes.length]!, world.player.level, null);
  }

  #release(term: PitTerm): void {
    const { world } = this;
    this.#term = null;
    const free = endTerm(world.player, term);
    hudText(t(free ? 'arena.pit.free' : 'arena.pit.served'));
    hudText(t('arena.pit.returned'));
    void world.controller.leave();
  }

  #play(sound: number): void {
    this.world.playAt(sound, this.world.body.eye, 0.8);
  }

  get section(): SaveSection {
    return {
      key: 'arena',
      timeStamps: ['term.since'],
      write: (): Json => JSON.parse(JSON.stringify({ progress: this.#progress, term: this.#term })) as Json,
      load: (raw) => {
        const { progress, term } = (raw ?? {}) as { readonly progress?: unknown; readonly term?: unknown };
        this.#progress = sanitizeArenaProgress(progress);
        this.#term = readTerm(term);
      },
    };
  }

  end(): void {
    this.#led.end();
    for (const undo of this.#undo) undo();
  }
}
