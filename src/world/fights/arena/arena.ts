/**
 * The arena under the town hall: bouts for gold, and sentences to fight there. `Sand` runs a bout, `Pit` a
 * sentence, and `Keepers` the guards.
 */

import * as v from 'valibot';
import { BUILDING } from '../../../core/codes/places';
import { savedForm, section } from '../../../core/saveSection';
import { flag, part } from '../../../core/schema';
import {
  type ArenaProgress,
  type Bout,
  endBout,
  freshArenaProgress,
  nextBout,
  payBout,
  progressOf,
  SAVED_PROGRESS,
  TIERS,
} from '../../../rules/arena/ladder';
import { SAVED_TERM } from '../../../rules/arena/pit';
import type { Entity } from '../../../rules/entity';
import { foeRow } from '../../../rules/foes/foeTable';
import type { ItemRecord } from '../../../rules/items/item';
import { endLastingDamage } from '../../../rules/magic/activeEffects';
import { nameOf } from '../../../rules/tableNames';
import { t } from '../../../text/textManager';
import { mountArenaWindow } from '../../../ui/arena/arenaWindow';
import { arenaHallLines, type Ladder, tierName } from '../../../ui/arena/hallLines';
import { hudText, messageBox } from '../../../ui/notify';
import type { TownServices } from '../../towns/townServices';
import type { WorldRuntime } from '../../worldRuntime';
import type { Fights } from '../fights';
import { ArenaHouse, OWN_SIDE } from './arenaHouse';
import { Keepers } from './keepers';
import { Pit } from './pit';
import { Sand } from './sand';
import { Stands } from './stands';

/** Health fraction after a lost bout. */
const REVIVED_HEALTH = 0.3;

const SAVED = savedForm('arena', {
  progress: part(SAVED_PROGRESS.entries),
  fights: flag(),
  term: v.nullable(SAVED_TERM),
});

/** After a defeat that does not end the game. `share` is a fraction of the maximum health. */
export function revive(player: Entity, share = REVIVED_HEALTH): void {
  endLastingDamage(player);
  player.health = Math.max(1, Math.round(player.maxHealth * share));
}

export class Arena {
  #progress: ArenaProgress = freshArenaProgress();
  /** A ladder bout is running. Saved, so that the bout restarts after loading. */
  #fights = false;
  readonly #house: ArenaHouse;
  readonly #sand: Sand;
  readonly #keepers: Keepers;
  readonly #pit: Pit;
  readonly #stands: Stands;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    fights: Fights,
    services: TownServices,
  ) {
    this.#house = new ArenaHouse(world);
    this.#sand = new Sand(world, fights, this.#house);
    this.#keepers = new Keepers(world, fights, this.#house);
    this.#pit = new Pit(world, fights, this.#house, this.#sand, this.#keepers);
    this.#stands = new Stands(world, fights, this.#house);
    services.counters.set(BUILDING.Town4, () => [
      {
        label: t('arena.ladder.topic'),
        answer: () => {
          this.#show();
          return null;
        },
      },
      {
        label: t('arena.hallTopic'),
        answer: () => {
          void this.#showHall();
          return null;
        },
      },
    ]);
    const { controller, played, doors, combat } = world;
    const isBusy = () => this.#pit.holds || (this.#sand.busy && this.#house.scene !== null);
    doors.barredIn.answer('arena', () => (isBusy() ? t('arena.pit.exitBarred') : null));
    combat.savedFromDeath.answer('arena', () => {
      if (!isBusy()) return null;
      this.#spare();
      return true;
    });
    combat.alone.answer('arena', () => this.#house.scene !== null);
    this.#undo = [
      played.on((seconds) => {
        if (this.#fights && !this.#sand.busy) this.#resumeBout();
        this.#sand.update(seconds);
        this.#pit.update(seconds);
        if (!isBusy()) this.#stands.update(seconds);
      }),
      controller.left.on(() => {
        for (const part of [this.#sand, this.#keepers, this.#pit, this.#stands]) part.leave();
      }),
    ];
  }

  /** Whether this town has an arena. */
  get isHere(): boolean {
    return this.#house.isHere;
  }

  /** Places the player on one side of the sand. False if there is no arena. */
  stepOntoSand(side: 0 | 1): Promise<boolean> {
    return this.#house.enter((scene) => this.#house.mark(scene, side));
  }

  /** Starts a sentence of `days`. False if there is no arena. */
  sentence(days: number): Promise<boolean> {
    return this.#pit.sentence(days);
  }

  /** The player's things that the court holds during a sentence. */
  get heldItems(): ItemRecord[] {
    return this.#pit.term?.held ?? [];
  }

  /** Days that a player who has fled did not serve. */
  get daysOwed(): number {
    return this.#pit.daysOwed;
  }

  /** Game minutes until a sleeping player is called to fight. Infinity without a sentence. */
  get wakesIn(): number {
    return this.#pit.wakesIn;
  }

  // --- The ladder of bouts

  get #ladder(): Ladder {
    const champions = TIERS.map(({ champion }) => nameOf('foe', foeRow(champion).name));
    return { progress: this.#progress, champions, you: this.world.player.name };
  }

  #show(): void {
    const bout = nextBout(this.#progress);
    const { player } = this.world;
    mountArenaWindow({
      ...this.#ladder,
      bout,
      foe: bout ? nameOf('foe', foeRow(bout.foe).name) : '',
      gold: player.gold,
      others: this.world.others.arenaBoards(),
      fight: () => {
        if (bout) void this.#beginBout(bout);
      },
      watch: () => void this.#stands.enter(),
    });
  }

  async #showHall(): Promise<void> {
    const hall = await this.world.others.arenaHall();
    if (this.world.life.over) return;
    const lines = arenaHallLines(this.#ladder, hall);
    const trouble = hall ? [] : ['', t('account.refusal.offline')];
    await messageBox([...lines, ...trouble].join('\n'), { title: t('arena.ladder.hall') });
  }

  /** The fee is paid once the opponent has appeared. */
  async #beginBout(bout: Bout): Promise<void> {
    const { player, controller } = this.world;
    if (bout.fee > player.gold) {
      hudText(t('trade.refuse.tooPoor'));
      return;
    }
    if (!(await this.#house.enter((scene) => this.#house.mark(scene, OWN_SIDE)))) return;
    if (!(await this.#fight(bout))) {
      hudText(t('arena.ladder.closed'));
      void controller.leave();
      return;
    }
    player.gold -= bout.fee;
    payBout(this.#progress);
  }

  /** Returns false if no opponent could be placed. */
  async #fight(bout: Bout): Promise<boolean> {
    const level = Math.max(this.world.player.level, bout.tier.level);
    const foe = await this.#sand.begin(bout.foe, level, (won) => this.#ended(bout, won));
    this.#fights = foe !== null;
    if (!foe) return false;
    const name = nameOf('foe', foe.entity.name);
    hudText(t(bout.champion ? 'arena.ladder.champion' : 'arena.ladder.begins', { name }));
    return true;
  }

  #resumeBout(): void {
    this.#fights = false;
    const bout = nextBout(this.#progress);
    // A spell may have teleported the player out of the arena.
    if (bout && this.#house.scene) void this.#fight(bout);
  }

  #ended(bout: Bout, won: boolean): void {
    this.#fights = false;
    const { tier } = this.#progress;
    endBout(this.#progress, bout, won);
    if (!won) return;
    this.world.player.gold += bout.purse;
    hudText(t('arena.ladder.won', { gold: bout.purse }));
    if (this.#progress.grand) hudText(t('arena.ladder.grand'));
    else if (this.#progress.tier > tier)
      hudText(t('arena.ladder.risen', { tier: tierName(this.#progress.tier) }));
  }

  // --- Defeats: the player survives

  #spare(): void {
    // Even those whom nobody spares wake up in their cell: death does not end a sentence.
    const dies = this.#pit.holds && this.#sand.busy && !this.#sand.pardons;
    revive(this.world.player, dies ? 0 : REVIVED_HEALTH);
    const how = dies ? 'killed' : this.#sand.busy ? 'beaten' : 'dragged';
    hudText(t(`arena.pit.${how}`));
    this.#keepers.standDown();
    this.#sand.lose();
    const { scene } = this.#house;
    if (scene) this.world.body.place([...this.#house.cell(scene).position]);
    if (dies) hudText(t('arena.pit.wokeDown'));
  }

  readonly section = section(SAVED, {
    write: () => ({ progress: this.#progress, fights: this.#fights, term: this.#pit.term }),
    load: ({ progress, fights, term }) => {
      this.#progress = progressOf(progress);
      this.#fights = fights;
      this.#pit.term = term;
    },
  });

  end(): void {
    this.#keepers.leave();
    for (const undo of this.#undo) undo();
  }
}
