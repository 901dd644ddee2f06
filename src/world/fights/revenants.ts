/** Brings the player's revenants into the world: in the open when they are due, and where they live. */

import {
  type LairPixel,
  nextRevenantOut,
  type Revenant,
  recordRevenant,
  revenantAtLair,
  revenantNotice,
  revenantWithdraws,
} from '../../rules/foes/revenants';
import type { Foe } from '../../scenes/foes/foe';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Fights } from './fights';

/** Real seconds between two thoughts of them. */
const EVERY = 20;
/** Levels that each rank adds. */
const LEVELS_A_RANK = 1;
/** They strike sooner than others of their kind. */
const WIND = [0.75, 1] as const;

export class Revenants {
  #left = EVERY;
  readonly #out = new Map<Foe, Revenant>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { hooks, controller, played } = world;
    this.#undo = [
      hooks.foeDied.on((foe, _byPlayer, killer) => this.#fallen(foe, killer)),
      controller.entered.on(({ mode }) => {
        if (mode === 'dungeon') void this.#waitAtLair();
      }),
      controller.left.on(() => {
        for (const revenant of this.#out.values()) revenantWithdraws(revenant, this.#now);
        this.#out.clear();
      }),
      played.on((seconds) => this.#pass(seconds)),
    ];
  }

  get #now(): number {
    return this.world.clock.minutes;
  }

  get #pixel(): LairPixel {
    const { x, y } = this.world.streamer.current;
    return { px: x, py: y };
  }

  #fallen(foe: Foe, killer: Foe | null): void {
    const { player, controller } = this.world;
    const revenant = this.#out.get(foe);
    if (revenant) {
      revenant.defeated = true;
      this.#out.delete(foe);
      hudText(t('revenant.defeated', { name: foe.entity.name }));
    }
    if (!foe.ai.ourSide || !killer || killer.ai.ourSide) return;
    const lair = controller.mode === 'dungeon' ? this.#pixel : null;
    recordRevenant(player, killer, foe.entity, lair, { now: this.#now }, this.#out.get(killer) ?? null);
  }

  #pass(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    const { player, controller } = this.world;
    const news = revenantNotice(player, this.#now);
    if (news) {
      const { felled } = news.revenant;
      hudText(t(`revenant.${news.notice}`, { ally: felled, character: player.name }));
    }
    if (controller.mode !== 'exterior' || this.fights.enemiesNearby) return;
    const next = nextRevenantOut(player, { now: this.#now, isDay: this.world.daylight() > 0.5 });
    if (next) void this.#bring(next, false);
  }

  async #waitAtLair(): Promise<void> {
    const revenant = revenantAtLair(this.world.player, this.#pixel, { now: this.#now });
    if (revenant) await this.#bring(revenant, true);
  }

  /** It stands before the player's way, a little more than its kind. */
  async #bring(revenant: Revenant, atLair: boolean): Promise<void> {
    const level = this.world.player.level + revenant.rank * LEVELS_A_RANK;
    const foe = await this.fights.challenge(revenant.mobileType, level, atLair);
    if (!foe) {
      revenantWithdraws(revenant, this.#now);
      return;
    }
    const { ai, entity } = foe;
    entity.gender = revenant.gender;
    entity.name = t('revenant.name', { kind: entity.name, ally: revenant.felled });
    ai.elite = true;
    ai.rank = revenant.rank;
    ai.revenant = { edge: { wind: WIND } };
    revenant.lairKnown ||= atLair;
    this.#out.set(foe, revenant);
    if (!atLair) hudText(t('revenant.comes', { name: entity.name }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
