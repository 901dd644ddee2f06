/**
 * The player's companions: they follow, fight, come through doors and on journeys, and can be helped up when
 * knocked down. Features list their companions with `keep` and subscribe to `lost`.
 */

import * as v from 'valibot';
import type { Fighter } from '../../combat/battlefield';
import { isInDeepWater } from '../../combat/foes/enemySteering';
import { figureArchive } from '../../core/codes/people';
import { Emitter } from '../../core/emitter';
import { copyPoint } from '../../core/maths/points';
import { refill, savedForm, section } from '../../core/saveSection';
import { book, count, moment, type Value, within } from '../../core/schema';
import type { MutableVec3 } from '../../core/units';
import { coatedArchive } from '../../life/towns/coats';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { SPAWN_EYE, SpawnSearch } from '../../scenes/foes/spawnSearch';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { Companion, type Fellow } from './companion';

/** Seconds between updates of companions' positions and targets. */
const UPDATE_INTERVAL_S = 0.4;
/** Game minutes until a companion who is down dies. */
const MAX_DOWN_MIN = 60;
/** Metres from which a companion counts as left behind, and seconds until they are moved to the player. */
const LOST_AFTER_M = 16;
const RETURN_AFTER_S = 4;
/** Where they appear: behind the player if there is room. */
const SPAWN_RANGE = { minDistance: 1.3, maxDistance: 4.5, lineOfSightCheck: false } as const;
const HIDDEN_VIEW = 150;
const DEFENCE_RANGE_M = 28;

const COMPANION = v.object({
  level: v.optional(count(1000)),
  health: v.optional(within(0, 1), 1),
  down: v.nullable(moment('minutes')),
});
/** By id. */
const SAVED = savedForm('company', book(COMPANION, 20));

/** The position itself, or free floor beside it if furniture is there: companions would stand on their chair. */
function besideSeat({ collider, random }: FightStage, at: MutableVec3): MutableVec3 | null {
  const [x, y, z] = at;
  if (collider.sphereOverlaps([x, y + 0.5, z], 0.3).length === 0) return at;
  const isOnTable = (_x: number, floor: number) => Math.abs(floor - y) > 0.2;
  const search = new SpawnSearch(collider, [x, y + SPAWN_EYE, z], 0, 0, isOnTable, random);
  return search.find({ minDistance: 0.6, maxDistance: 1.6, lineOfSightCheck: false }, 40);
}

export class Company {
  /** A companion has died or was left behind while down. */
  readonly lost = new Emitter<[who: Fellow]>();
  readonly #companions: Companion[] = [];
  readonly #kept = new Map<string, readonly Fellow[]>();
  /** Saved state of companions whose feature has not added them again yet. */
  readonly #saved = new Map<string, Value<typeof COMPANION>>();
  #stage: FightStage | null = null;
  #untilUpdate = 0;
  #minute: number;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { played, doors, events, hud } = world;
    this.#minute = world.clock.ownMinutes;
    hud.party.answer('company', () => this.#companions);
    world.journeys.luggage.answer('company', () =>
      this.#companions.filter(({ who }) => !who.isVision).map(({ name }) => ({ name, comes: true })),
    );
    doors.barredIn.answer('wounded', () => this.#downMessage('company.notWithout'));
    this.#undo = [
      events.foeDied.on((foe) => this.#fallen(foe)),
      played.on((seconds) => this.#update(seconds)),
    ];
  }

  /** Sets the companions of a feature. Those who are no longer listed leave. */
  keep(feature: string, fellows: readonly Fellow[]): void {
    this.#kept.set(feature, fellows);
    const wanted = new Map([...this.#kept.values()].flat().map((who) => [who.id, who]));
    for (const companion of [...this.#companions]) {
      if (wanted.delete(companion.id)) continue;
      if (companion.who.staysBehind?.()) this.#leaveBehind(companion);
      this.#release(companion);
    }
    for (const who of wanted.values()) this.#companions.push(this.#join(who));
  }

  #join(who: Fellow): Companion {
    const saved = this.#saved.get(who.id);
    this.#saved.delete(who.id);
    const companion = new Companion(who, saved?.level ?? this.world.player.level);
    companion.health = saved?.health ?? 1;
    companion.down = saved?.down ?? null;
    return companion;
  }

  /** Their figure stands here until the player is far away or leaves the scene. */
  #leaveBehind(companion: Companion): void {
    const { foe } = companion;
    if (!foe || foe.dead) return;
    foe.leader = null;
    foe.ai.companion = 'unarmed';
    foe.stays = 'never';
    // Without a leader they would walk back to where they came in.
    foe.ai.place(foe.feet);
    companion.foe = null;
  }

  #release(companion: Companion): void {
    this.#companions.splice(this.#companions.indexOf(companion), 1);
    this.#takeDown(companion);
  }

  // --- Updates

  #update(seconds: number): void {
    // A boat under sail has no deck to stand on, so companions are hidden while the player steers.
    if (this.world.sea.steers()) for (const companion of this.#companions) this.#takeDown(companion);
    for (const { thing, foe } of this.#companions) if (thing && foe) copyPoint(thing.position, foe.shown);
    this.#untilUpdate -= seconds;
    if (this.#untilUpdate > 0 || this.#companions.length === 0) return;
    this.#untilUpdate = UPDATE_INTERVAL_S;
    const { stage } = this.fights;
    const now = this.world.clock.ownMinutes;
    if (stage !== this.#stage) this.#followInto(stage);
    const isQuiet = !this.fights.enemiesNearby;
    for (const companion of [...this.#companions]) {
      if (companion.down !== null) this.#updateDown(companion, now - companion.down, isQuiet);
      if (!companion.foe) void this.#spawn(companion);
      else if (companion.down === null) this.#keepUp(companion, companion.foe);
      if (isQuiet) companion.heal(now - this.#minute);
    }
    this.#minute = now;
    if (stage) this.#defend(stage);
  }

  /** Companions follow into the new scene. Those who are down are lost. */
  #followInto(stage: FightStage | null): void {
    for (const companion of [...this.#companions]) {
      const isLeft = companion.foe !== null && companion.down !== null;
      this.#takeDown(companion);
      if (isLeft) this.#lose(companion);
    }
    this.#stage = stage;
  }

  /** Moves a companion who has lost the way behind the player. */
  #keepUp(companion: Companion, { ai, dead }: Foe): void {
    const { pos } = this.world.body;
    const away = Math.hypot(ai.feet[0] - pos[0], (ai.feet[1] - pos[1]) * 3, ai.feet[2] - pos[2]);
    companion.behind = away < LOST_AFTER_M || ai.target ? 0 : companion.behind + UPDATE_INTERVAL_S;
    if (dead || companion.behind < RETURN_AFTER_S) return;
    const spot = this.#spot();
    if (spot) ai.place(spot);
    // There is no room, for example on a boat or for a rider: hidden until there is.
    else this.#takeDown(companion);
  }

  /** Companions attack the nearest foe that targets the player or one of them. */
  #defend(stage: FightStage): void {
    const ours = new Set<Fighter>([stage.player, ...this.#companions.flatMap(({ foe }) => foe?.ai ?? [])]);
    const foes = stage.fighters.filter(({ target, ourSide }) => !ourSide && target && ours.has(target));
    if (foes.length === 0) return;
    for (const { foe, isArmed } of this.#companions) {
      if (!foe || foe.dead || !isArmed) continue;
      const away = ({ feet }: (typeof foes)[number]) =>
        Math.hypot(feet[0] - foe.feet[0], feet[2] - foe.feet[2]);
      const nearest = foes.reduce((best, one) => (away(one) < away(best) ? one : best));
      if (away(nearest) < DEFENCE_RANGE_M) foe.ai.struckBy(nearest, 0, stage);
    }
  }

  // --- Figures in the scene

  /** A free place near the player. Null while riding, swimming, steering or in narrow places. */
  #spot(): MutableVec3 | null {
    const { body, control, combat, mount, sea } = this.world;
    const { stage } = this.fights;
    if (!stage || body.isPlayerSwimming || mount.rides() || sea.steers() || combat.alone()) return null;
    const [x, y, z] = body.pos;
    const isTaken = (px: number, py: number, pz: number) =>
      isInDeepWater(stage, [px, py, pz]) ||
      stage.fighters.some(({ feet }) => Math.hypot(feet[0] - px, feet[2] - pz) < 0.8);
    const search = (view: number) =>
      new SpawnSearch(
        stage.collider,
        [x, y + SPAWN_EYE, z],
        control.camera.yaw,
        view,
        isTaken,
        stage.random,
      ).find(SPAWN_RANGE);
    return search(HIDDEN_VIEW) ?? search(0);
  }

  async #spawn(companion: Companion): Promise<void> {
    const { stage } = this.fights;
    if (!stage || companion.isLoading || companion.who.isVision) return;
    const { look, coat } = companion.who;
    const archive = companion.figure ?? coatedArchive(figureArchive(look), coat);
    companion.isLoading = true;
    await stage.stage.art.showArchives([archive]).finally(() => {
      companion.isLoading = false;
    });
    if (stage.life.over || !this.#companions.includes(companion)) return;
    const spot = (companion.beginsAt && besideSeat(stage, companion.beginsAt())) ?? this.#spot();
    companion.beginsAt = null;
    if (!spot) return;
    companion.growTo(this.world.player.level);
    const { pos } = this.world.body;
    const yaw = Math.atan2(pos[0] - spot[0], pos[2] - spot[2]);
    const foe = stage.add(companion.entity, { feet: spot, yaw, owner: 'companion', archive });
    foe.ai.ourSide = true;
    foe.ai._armedTargeting = false;
    foe.ai.companion = companion.isArmed ? 'armed' : 'unarmed';
    foe.leader = stage.player;
    foe.letsBy = true;
    companion.foe = foe;
    companion.behind = 0;
    companion.thing = this.#thing(companion, foe);
    stage.stage.things.add(companion.thing);
    this.#leaveThings(foe);
  }

  #thing(companion: Companion, foe: Foe): Thing {
    return {
      // Not `person`: people count as witnesses of crimes.
      kind: 'creature',
      position: [...foe.shown],
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => (companion.down === null ? companion.name : t('company.helpUp', { name: companion.name })),
      use: () => (companion.down === null ? companion.who.speak() : this.#helpUp(companion)),
    };
  }

  #takeDown(companion: Companion): void {
    const { foe, thing } = companion;
    if (thing) this.#stage?.stage.things.remove(thing);
    if (foe) this.#stage?.remove(foe);
    companion.foe = null;
    companion.thing = null;
  }

  // --- Knocked down and helped up

  #fallen(foe: Foe): void {
    const companion = this.#companions.find((one) => one.foe === foe);
    if (!companion) return;
    this.#leaveThings(foe);
    companion.down = this.world.clock.ownMinutes;
    hudText(t('company.falls', { name: companion.name }));
  }

  /** A companion who is down keeps their items: removes the loot that their fall created. */
  #leaveThings({ pile }: Foe): void {
    if (pile) this.#stage?.piles.removePile(pile);
  }

  #updateDown(companion: Companion, minutes: number, isQuiet: boolean): void {
    if (companion.who.isEssential ? isQuiet : minutes > MAX_DOWN_MIN) this.#lose(companion);
  }

  /** Why the player cannot rest now. Null if they can. */
  get restRefusal(): string | null {
    return this.#downMessage('company.noRest');
  }

  /** Names the companion who is down: leaving or sleeping would let them die by mistake. */
  #downMessage(why: string): string | null {
    const down = this.#companions.find(({ down, who }) => down !== null && !who.isEssential);
    return down ? t(why, { name: down.name }) : null;
  }

  /** Call before the player is moved: companions who are down would be lost. */
  helpAllUp(): void {
    for (const companion of this.#companions) if (companion.down !== null) this.#helpUp(companion);
  }

  #helpUp(companion: Companion): void {
    const { foe, name } = companion;
    if (foe) this.#stage?.setDead(foe, false);
    companion.getUp();
    hudText(t('company.up', { name }));
  }

  #lose(companion: Companion): void {
    const { who, foe, name } = companion;
    if (who.isEssential) {
      this.#helpUp(companion);
      return;
    }
    // The body stays in this scene.
    foe?.leaveOwner();
    companion.foe = null;
    this.#release(companion);
    hudText(t('company.lost', { name }));
    this.lost.emit(who);
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () =>
      Object.fromEntries(
        this.#companions.map(({ id, level, health, down }) => [id, { level, health, down }]),
      ),
    load: (saved) => {
      refill(this.#saved, Object.entries(saved));
      this.#minute = this.world.clock.ownMinutes;
      // The features add their companions again when all sections are loaded.
      this.#kept.clear();
      for (const companion of [...this.#companions]) this.#release(companion);
    },
  });

  end(): void {
    for (const undo of this.#undo) undo();
    for (const companion of [...this.#companions]) this.#release(companion);
  }
}
