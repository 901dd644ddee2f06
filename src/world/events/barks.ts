/** Lines that bandits, travellers and raiders shout in a fight. */

import type { Fighter } from '../../combat/battlefield';
import { mobileTeamOf } from '../../combat/foes/enemyTargets';
import { flatDistance } from '../../core/maths/points';
import { textSeed } from '../../core/maths/seed';
import { pick, seededRandom } from '../../core/random';
import { drawName } from '../../rules/character/names';
import type { Foe } from '../../scenes/foes/foe';
import type { FoeOwner } from '../../scenes/foes/foeOwner';
import { hasText, t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';

type Occasion =
  | 'spot'
  | 'hurt'
  | 'down'
  | 'avenge'
  | 'help'
  | 'coming'
  | 'run'
  | 'laugh'
  | 'loot'
  | 'strip'
  | 'spare'
  | 'scav';

/** Each kind of speaker has up to three lines per occasion. */
const SPEAKERS = {
  orc: ['orc1', 'orc2', 'orc3'],
  out: ['out1', 'out2', 'out3'],
  drifter: ['dr1', 'dr2', 'dr3'],
} as const;

/** Only these groups speak. */
const TALKERS: ReadonlySet<FoeOwner> = new Set(['camp', 'raid', 'traveller', 'wanderer']);
const HEARING_DISTANCE = 30;
/**
 * Real seconds between two lines, between checks of what everybody does, and until a call for help is
 * answered.
 */
const MIN_PAUSE_S = 5;
const CHECK_INTERVAL_S = 0.4;
const ANSWER_DELAY_S = 1.6;
/** Chance of a line when a foe is hit. */
const HURT_CHANCE = 0.2;
/** Fraction of health below which a foe calls for help. */
const HELP_HEALTH = 0.4;
/** Metres at which a foe comments on a body. */
const BODY_DISTANCE = 4;
/** Real seconds after the player's death until a foe searches them. */
const SEARCH_DELAY_S = 1.2;

function speakerOf({ ai, owner }: Foe): keyof typeof SPEAKERS | null {
  const team = mobileTeamOf(ai.entity.careerIndex);
  if (team === 'orcs') return 'orc';
  if (team !== 'people') return null;
  return owner === 'traveller' ? 'drifter' : 'out';
}

export class Barks {
  #silentFor = 0;
  #lastLine = '';
  #left = 0;
  #next: { after: number; readonly say: () => void } | null = null;
  /** What each of them did at the last check. */
  readonly #lastActions = new WeakMap<Foe, 'idle' | 'fights' | 'flees'>();
  /** Bodies that were already commented on. */
  readonly #commentedBodies = new WeakSet<Foe>();
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'combat' | 'events' | 'played' | 'player' | 'sharesLand'>,
    private readonly fights: Fights,
  ) {
    const { events, played } = world;
    this.#undo = [
      played.on((seconds) => this.#update(seconds)),
      events.foeStruck.on((fighter) => this.#onStruck(fighter)),
      events.foeDied.on((dead, byPlayer) => {
        const friend = this.#friendOf(dead);
        if (friend) this.#bark(friend, byPlayer && Math.random() < 0.5 ? 'avenge' : 'down', dead);
      }),
      fights.fallen.on(() => this.#onPlayerDeath()),
    ];
  }

  #onStruck(fighter: Fighter): void {
    const foe = this.fights.stage?.foes.find(({ ai }) => ai === fighter);
    if (!foe || foe.dead || Math.random() > HURT_CHANCE) return;
    const { health, maxHealth } = foe.ai.entity;
    const friend = health < maxHealth * HELP_HEALTH ? this.#friendOf(foe) : undefined;
    if (!this.#bark(foe, friend ? 'help' : 'hurt') || !friend) return;
    this.#sayLater(ANSWER_DELAY_S, friend, 'coming');
  }

  /** The player has died: one of the victors laughs, then comments on the player's things. */
  #onPlayerDeath(): void {
    const victor = this.fights.stage?.foes.find((foe) => !foe.dead && foe.ai.target?.entity.isPlayer);
    if (!victor) return;
    // In the shared world the player rises again and keeps them.
    const takes = this.world.sharesLand ? 'spare' : this.world.player.gold > 0 ? 'loot' : 'strip';
    this.#silentFor = MIN_PAUSE_S;
    this.#bark(victor, 'laugh');
    this.#sayLater(SEARCH_DELAY_S, victor, takes);
  }

  #sayLater(after: number, foe: Foe, occasion: Occasion): void {
    const say = () => {
      this.#silentFor = MIN_PAUSE_S;
      if (!foe.dead) this.#bark(foe, occasion);
    };
    this.#next = { after, say };
  }

  #update(seconds: number): void {
    this.#silentFor += seconds;
    this.#left -= seconds;
    const next = this.#next;
    if (next) next.after -= seconds;
    if (next && next.after <= 0) {
      this.#next = null;
      next.say();
    }
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    const foes = this.fights.stage?.foes ?? [];
    for (const foe of foes) {
      if (foe.dead || !TALKERS.has(foe.owner)) continue;
      const deed = foe.ai.flees ? 'flees' : foe.ai.target?.entity.isPlayer ? 'fights' : 'idle';
      const before = this.#lastActions.get(foe) ?? 'idle';
      this.#lastActions.set(foe, deed);
      if (deed === 'idle') this.#commentOnBody(foe, foes);
      if (deed === before) continue;
      if (deed === 'flees') this.#bark(foe, 'run');
      else if (deed === 'fights' && before === 'idle') this.#bark(foe, 'spot');
    }
  }

  /** Comments on the body of a stranger near by. */
  #commentOnBody(foe: Foe, foes: readonly Foe[]): void {
    const found = foes.find(
      (other) =>
        other.dead &&
        other.owner !== foe.owner &&
        !this.#commentedBodies.has(other) &&
        flatDistance(other.feet, foe.feet) < BODY_DISTANCE,
    );
    if (found && this.#bark(foe, 'scav')) this.#commentedBodies.add(found);
  }

  #friendOf(foe: Foe): Foe | undefined {
    return this.fights.stage?.foes.find(
      (other) =>
        other !== foe &&
        !other.dead &&
        other.owner === foe.owner &&
        flatDistance(other.ai.feet, foe.ai.feet) < HEARING_DISTANCE,
    );
  }

  /** The name by which friends call a foe. Only members of bands have one on their label; others are a "Rogue". */
  #nameAmongFriends(foe: Foe): string {
    const own = this.world.combat.foeCall.first(foe);
    if (own) return own.name;
    const race = speakerOf(foe) === 'orc' ? 'orc' : 'breton';
    const [first = ''] = drawName(race, foe.entity.gender, seededRandom(textSeed(foe.key))).split(' ');
    return first;
  }

  /**
   * Says a line. `about` is the friend that it mentions. Returns false if there is nothing to say or the
   * player is out of earshot.
   */
  #bark(foe: Foe, occasion: Occasion, about?: Foe): boolean {
    const speaker = speakerOf(foe);
    const { pos } = this.world.body;
    if (!speaker || !TALKERS.has(foe.owner) || this.#silentFor < MIN_PAUSE_S) return false;
    if (flatDistance(foe.ai.feet, pos) > HEARING_DISTANCE) return false;
    const lines = SPEAKERS[speaker]
      .map((line) => `lw.voice.${occasion}.${line}`)
      .filter((key) => hasText(key) && key !== this.#lastLine);
    if (lines.length === 0) return false;
    this.#silentFor = 0;
    const { fights } = this;
    const name = about ? this.#nameAmongFriends(about) : '';
    this.#lastLine = pick(Math.random, lines);
    const line = t(this.#lastLine, { name });
    hudText(t('lw.voice.said', { who: fights.foeName(foe.ai.entity), line }));
    return true;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
