/**
 * Spawns revenants, foes that have killed a companion of the player: outdoors when they are due, and in their
 * lairs.
 */

import { foeRow } from '../../rules/foes/foeTable';
import {
  nextRevenantOut,
  recordRevenant,
  revenantAtLair,
  revenantNotice,
  revenantWithdraws,
} from '../../rules/foes/revenants';
import type { LairPixel, Revenant } from '../../rules/lifeRecords';
import { nameOf } from '../../rules/tableNames';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Foe } from '../../scenes/foes/foe';
import { readSetting } from '../../systems/settings/settings';
import { labelled } from '../../text/compose';
import { t } from '../../text/textManager';
import { showNewsCard } from '../../ui/hud/newsCard';
import type { Company } from '../company/company';
import { canBeMet } from '../inReach';
import type { Uses } from '../uses';
import { type Fights, isNearTown } from './fights';

/** Seconds between checks. */
const CHECK_INTERVAL_S = 20;
/** Additional levels per rank. */
const LEVELS_PER_RANK = 1;
/** Range of the factor for their attack windup: faster than normal. */
const WINDUP_RANGE = [0.75, 1] as const;
/** Second phase: the fraction of health below which it begins, and a further factor on the windup. */
const [ENRAGED_BELOW, ENRAGED_WINDUP] = [0.5, 0.8] as const;

/** "Orc, slayer of Bryn", or "Orc" if Bryn is alive. */
function nameOfRevenant({ mobileType, felled, lives }: Revenant): string {
  const kind = nameOf('foe', foeRow(mobileType).name);
  return lives ? kind : t('revenant.name', { kind, ally: felled });
}

export class Revenants {
  #untilCheck = CHECK_INTERVAL_S;
  /** Revenants in this scene, including foes that have just killed a companion. */
  readonly #known = new Map<Foe, Revenant>();
  /** The scene that was already searched for foes with a revenant of an earlier visit. */
  #searched: FightStage | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      | 'body'
      | 'clock'
      | 'combat'
      | 'controller'
      | 'daylight'
      | 'departing'
      | 'doors'
      | 'events'
      | 'groundHeight'
      | 'hud'
      | 'played'
      | 'player'
      | 'sea'
      | 'streamer'
      | 'townOn'
    >,
    private readonly fights: Fights,
    company: Pick<Company, 'lost'>,
  ) {
    const { events, controller, played, departing } = world;
    this.#undo = [
      company.lost.on(({ name }) => {
        for (const revenant of world.player.revenants ?? [])
          if (revenant.felled === name) delete revenant.lives;
      }),
      events.foeDied.on((foe, _byPlayer, killer) => this.#fallen(foe, killer)),
      events.foeStruck.on(({ entity }) => {
        if (entity.health >= entity.maxHealth * ENRAGED_BELOW) return;
        const foe = [...this.#known].find(([known, { out }]) => known.entity === entity && out)?.[0];
        if (foe) foe.ai.revenant = { ...foe.ai.revenant, p2: { windup: ENRAGED_WINDUP } };
      }),
      controller.entered.on(({ mode }) => {
        if (mode === 'dungeon') void this.#waitAtLair();
      }),
      controller.left.on(() => this.#withdrawAll()),
      departing.on(() => this.#withdrawAll()),
      played.on((seconds) => this.#update(seconds)),
    ];
  }

  get #now(): number {
    return this.world.clock.ownMinutes;
  }

  get #pixel(): LairPixel {
    const { x, y } = this.world.streamer.current;
    return { px: x, py: y };
  }

  #fallen(foe: Foe, killer: Foe | null): void {
    const { world } = this;
    const { player, controller } = world;
    const revenant = this.#known.get(foe);
    if (revenant) {
      revenant.defeated = true;
      this.#known.delete(foe);
      // No message for a foe that is killed before it ever came back.
      if (revenant.out && !revenant.lives)
        this.#tell(revenant, t('revenant.defeated', { ally: revenant.felled }));
    }
    if (!foe.ai.ourSide || !killer || killer.ai.ourSide) return;
    // Only companions have a name of their own. Guards and other helpers are not avenged.
    if (foe.entity.name === foeRow(foe.entity.careerIndex).name) return;
    const lair = controller.mode === 'dungeon' ? this.#pixel : null;
    const known = this.#known.get(killer) ?? null;
    const recorded = recordRevenant(player, killer, foe.entity, lair, { now: this.#now }, known);
    if (!recorded) return;
    // Companions who are down can still be helped up.
    const isWounded = world.hud.party
      .all()
      .some((party) => party.some(({ name }) => name === foe.entity.name));
    if (!known && isWounded) recorded.lives = true;
    this.#known.set(killer, recorded);
    killer.entity.revenants = [recorded];
    // It comes back as a revenant, so a later visit must not find it in its old place as well.
    if (killer.owner === 'place' && readSetting('Gameplay', 'Revenants')) killer.saved = false;
  }

  /**
   * Finds foes that had killed a companion before the game was saved, or on an earlier visit. Otherwise they would come
   * back after their death.
   */
  #recognise({ foes }: FightStage): void {
    for (const foe of foes) {
      const [own] = foe.entity.revenants ?? [];
      const recorded = this.world.player.revenants?.find(
        ({ felled, felledAt, out }) => !out && felled === own?.felled && felledAt === own.felledAt,
      );
      if (recorded && !foe.dead) this.#known.set(foe, recorded);
    }
  }

  /** Revenants that came for the player withdraw. Those recorded just now stay as they are. */
  #withdrawAll(): void {
    this.#spareYielded();
    for (const revenant of this.#known.values()) if (revenant.out) revenantWithdraws(revenant, this.#now);
    this.#known.clear();
  }

  /** Those that the player has outrun come back another day. Until then others can come. */
  #withdrawOutrun(): void {
    for (const [foe, revenant] of this.#known) {
      if (!revenant.out || this.fights.stage?.foes.includes(foe) !== false) continue;
      revenantWithdraws(revenant, this.#now);
      this.#known.delete(foe);
    }
  }

  /** Foes that have surrendered do not come back. */
  #spareYielded(): void {
    for (const [foe, revenant] of this.#known) if (foe.yielded) revenant.defeated = true;
  }

  #update(seconds: number): void {
    const { stage } = this.fights;
    if (stage && stage !== this.#searched) {
      this.#searched = stage;
      void this.fights.peopled.then(() => stage.life.over || this.#recognise(stage));
    }
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    this.#spareYielded();
    this.#withdrawOutrun();
    if (!readSetting('Gameplay', 'Revenants')) return;
    const { player } = this.world;
    const news = revenantNotice(player, this.#now);
    // The others speak of a death.
    if (news && (news.notice === 'slew' || !news.revenant.lives)) {
      const { felled } = news.revenant;
      this.#tell(news.revenant, t(`revenant.${news.notice}`, { ally: felled, character: player.name }));
    }
    if (!canBeMet(this.world) || isNearTown(this.world)) return;
    const next = nextRevenantOut(player, { now: this.#now, isDay: this.world.daylight() > 0.5 });
    if (next) void this.#spawn(next, false);
  }

  #tell(revenant: Revenant, text: string): void {
    const name = nameOfRevenant(revenant);
    showNewsCard({ foe: revenant.mobileType, name, text, line: labelled(name, text) });
  }

  async #waitAtLair(): Promise<void> {
    if (!readSetting('Gameplay', 'Revenants')) return;
    const revenant = revenantAtLair(this.world.player, this.#pixel, { now: this.#now });
    if (revenant) await this.#spawn(revenant, true);
  }

  /** Spawns a revenant with a higher level, a name and a rank. */
  async #spawn(revenant: Revenant, atLair: boolean): Promise<void> {
    const level = this.world.player.level + revenant.rank * LEVELS_PER_RANK;
    const foe = await this.fights
      .spawnChallenger(revenant.mobileType, level, atLair)
      .catch((error: unknown) => console.warn('[foes] spawning a revenant failed:', error));
    if (!foe) {
      revenantWithdraws(revenant, this.#now);
      return;
    }
    const { ai, entity } = foe;
    entity.gender = revenant.gender;
    // Others are called by their kind and rank, in the language of each player.
    if (!revenant.lives) entity.name = nameOfRevenant(revenant);
    ai.elite = true;
    entity.rank = revenant.rank;
    ai.revenant = { edge: { wind: WINDUP_RANGE } };
    revenant.lairKnown ||= atLair;
    this.#known.set(foe, revenant);
    if (!atLair) this.#tell(revenant, t('revenant.comes'));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
