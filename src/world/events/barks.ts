/** What robbers, bands and raiders shout in a fight: somebody speaks up when something happens to them or their friends. */

import type { Fighter } from '../../combat/battlefield';
import { mobileTeamOf } from '../../combat/foes/enemyTargets';
import { flatDistance } from '../../core/maths/points';
import { pick } from '../../core/random';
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

/** Each has up to three lines for an occasion: orcs, outlaws, and people who only want the road. */
const SPEAKERS = {
  orc: ['orc1', 'orc2', 'orc3'],
  out: ['out1', 'out2', 'out3'],
  drifter: ['dr1', 'dr2', 'dr3'],
} as const;

/** Who lives by their wits and their blades, and has something to say. */
const TALKERS: ReadonlySet<FoeOwner> = new Set(['camp', 'raid', 'traveller', 'wanderer']);
const HEARD_WITHIN = 30;
/** Real seconds between two lines, between two looks at who does what, and until a call is answered. */
const PAUSE = 5;
const EVERY = 0.4;
const ANSWERS_AFTER = 1.6;
/** How often a wound is worth a word. */
const COMPLAINS = 0.2;
/** Part of their health at which somebody calls for help. */
const NEEDS_HELP = 0.4;
/** Metres at which somebody stoops over remains. */
const STOOPS = 4;
/** Real seconds after the player's fall until somebody goes through their pockets. */
const SEARCHES_AFTER = 1.2;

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
  /** What each of them was last seen doing. */
  readonly #deeds = new WeakMap<Foe, 'idle' | 'fights' | 'flees'>();
  /** Remains that somebody has had a word for. */
  readonly #searched = new WeakSet<Foe>();
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<'body' | 'events' | 'played' | 'player' | 'sharesLand'>,
    private readonly fights: Fights,
  ) {
    const { events, played } = world;
    this.#undo = [
      played.on((seconds) => this.#look(seconds)),
      events.foeStruck.on((fighter) => this.#complain(fighter)),
      events.foeDied.on((dead, byPlayer) => {
        const friend = this.#friendOf(dead);
        if (friend) this.#bark(friend, byPlayer && Math.random() < 0.5 ? 'avenge' : 'down', dead);
      }),
      fights.fallen.on(() => this.#triumph()),
    ];
  }

  #complain(fighter: Fighter): void {
    const foe = this.fights.stage?.foes.find(({ ai }) => ai === fighter);
    if (!foe || foe.dead || Math.random() > COMPLAINS) return;
    const { health, maxHealth } = foe.ai.entity;
    const friend = health < maxHealth * NEEDS_HELP ? this.#friendOf(foe) : undefined;
    if (!this.#bark(foe, friend ? 'help' : 'hurt') || !friend) return;
    this.#later(ANSWERS_AFTER, friend, 'coming');
  }

  /** The victors laugh, and then they look at what the player has. */
  #triumph(): void {
    const victor = this.fights.stage?.foes.find((foe) => !foe.dead && foe.ai.target?.entity.isPlayer);
    if (!victor) return;
    // Whoever rises again has something left.
    const takes = this.world.sharesLand ? 'spare' : this.world.player.gold > 0 ? 'loot' : 'strip';
    this.#silentFor = PAUSE;
    this.#bark(victor, 'laugh');
    this.#later(SEARCHES_AFTER, victor, takes);
  }

  #later(after: number, foe: Foe, occasion: Occasion): void {
    const say = () => {
      this.#silentFor = PAUSE;
      if (!foe.dead) this.#bark(foe, occasion);
    };
    this.#next = { after, say };
  }

  #look(seconds: number): void {
    this.#silentFor += seconds;
    this.#left -= seconds;
    const next = this.#next;
    if (next) next.after -= seconds;
    if (next && next.after <= 0) {
      this.#next = null;
      next.say();
    }
    if (this.#left > 0) return;
    this.#left = EVERY;
    const foes = this.fights.stage?.foes ?? [];
    for (const foe of foes) {
      if (foe.dead || !TALKERS.has(foe.owner)) continue;
      const deed = foe.ai.flees ? 'flees' : foe.ai.target?.entity.isPlayer ? 'fights' : 'idle';
      const before = this.#deeds.get(foe) ?? 'idle';
      this.#deeds.set(foe, deed);
      if (deed === 'idle') this.#scavenge(foe, foes);
      if (deed === before) continue;
      if (deed === 'flees') this.#bark(foe, 'run');
      else if (deed === 'fights' && before === 'idle') this.#bark(foe, 'spot');
    }
  }

  /** Whoever comes past somebody's remains has a word for them. */
  #scavenge(foe: Foe, foes: readonly Foe[]): void {
    const found = foes.find(
      (other) =>
        other.dead &&
        other.owner !== foe.owner &&
        !this.#searched.has(other) &&
        flatDistance(other.feet, foe.feet) < STOOPS,
    );
    if (found && this.#bark(foe, 'scav')) this.#searched.add(found);
  }

  #friendOf(foe: Foe): Foe | undefined {
    return this.fights.stage?.foes.find(
      (other) =>
        other !== foe &&
        !other.dead &&
        other.owner === foe.owner &&
        flatDistance(other.ai.feet, foe.ai.feet) < HEARD_WITHIN,
    );
  }

  /** `about` is the friend that the line speaks of. False when nobody says or hears anything. */
  #bark(foe: Foe, occasion: Occasion, about?: Foe): boolean {
    const speaker = speakerOf(foe);
    const { pos } = this.world.body;
    if (!speaker || !TALKERS.has(foe.owner) || this.#silentFor < PAUSE) return false;
    if (flatDistance(foe.ai.feet, pos) > HEARD_WITHIN) return false;
    const lines = SPEAKERS[speaker]
      .map((line) => `lw.voice.${occasion}.${line}`)
      .filter((key) => hasText(key) && key !== this.#lastLine);
    if (lines.length === 0) return false;
    this.#silentFor = 0;
    const { fights } = this;
    const name = about ? fights.foeName(about.ai.entity) : '';
    this.#lastLine = pick(Math.random, lines);
    const line = t(this.#lastLine, { name });
    hudText(t('lw.voice.said', { who: fights.foeName(foe.ai.entity), line }));
    return true;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
