/** Quests that begin with a letter: which may start, and when. */

import { MINUTES_PER_DAY } from '../../../core/clock';
import type { QuestEngine } from '../../../quests/machine/engine';
import { skillOf } from '../../../rules/character/attributes';
import type { Entity, RacialOverride } from '../../../rules/entity';
import { membershipIn } from '../../../rules/guilds/guilds';
import { isInReach } from '../../inReach';
import type { Uses } from '../../uses';

const THIEVES_TEST = 'O0A0AL00';
const BROTHERHOOD_TEST = 'L0A01L00';
const CURES = { vampire: '_CUREVAM', werewolf: '_CUREWER', wereboar: '_CUREWER' } as const;

/** Task that ends the quest of a cure if another cure was faster. */
const CURED = '_cured';

/** Skills from which the Thieves Guild and the Dark Brotherhood write to the player. */
const [DEFT, DEADLY] = [30, 40];
/** Minimum level for their letters. */
const MIN_LEVEL = 2;
const CLAN_TEST_AFTER = 3 * MINUTES_PER_DAY;
/** The clans send their messengers between these hours. */
const [NIGHT_FALLS, DAY_BREAKS] = [20, 5];
const CLAN_PAUSE = 10 * MINUTES_PER_DAY;
const THIEVES_RETRY_AFTER = 30 * MINUTES_PER_DAY;
const HUNTER_INTERVAL = 30 * MINUTES_PER_DAY;
/** Completed quests per rank in a vampire clan. */
const ERRANDS_PER_RANK = 3;

type Past = Pick<QuestEngine, 'time' | 'host' | 'ended' | 'shelved' | 'library'> & {
  readonly quests: ReadonlyMap<number, { readonly definition: { readonly key: string } }>;
};

function guildLetters(player: Entity, { time, ended }: Past): string[] {
  const letters: string[] = [];
  if (player.level < MIN_LEVEL) return letters;
  const thieves = ended.findLast(({ key }) => key === THIEVES_TEST);
  const isDeft = skillOf(player, 'Pickpocket') >= DEFT;
  if (isDeft && !membershipIn(player, 'ThievesGuild')) {
    if (!thieves || time - thieves.endedAt >= THIEVES_RETRY_AFTER) letters.push(THIEVES_TEST);
  }
  const isDeadly = Math.max(skillOf(player, 'Backstabbing'), skillOf(player, 'CriticalStrike')) >= DEADLY;
  if (isDeadly && !membershipIn(player, 'DarkBrotherhood')) {
    if (!ended.some(({ key }) => key === BROTHERHOOD_TEST)) letters.push(BROTHERHOOD_TEST);
  }
  return letters;
}

/** A clan tests new vampires and then offers quests, one at a time. */
function clanLetters(since: number, { time, ended, quests, library }: Past): string[] {
  const rows = library.rows.filter(({ group }) => group === 'Vampires');
  const keys = rows.map(({ name }) => name);
  if ([...quests.values()].some(({ definition }) => keys.includes(definition.key))) return [];
  const past = ended.filter(({ key, endedAt }) => endedAt >= since && keys.includes(key));
  const last = past.at(-1);
  const wasGiven = (name: string) => past.some(({ key }) => key === name);
  const tests = rows.filter(({ membership }) => membership === 'P').map(({ name }) => name);
  if (!last) return time - since >= CLAN_TEST_AFTER ? tests : [];
  const isIn = past.some(({ key, outcome }) => outcome === 'won' && tests.includes(key));
  if (!isIn || time - last.endedAt < CLAN_PAUSE) return [];
  const rank = Math.floor(past.filter(({ outcome }) => outcome === 'won').length / ERRANDS_PER_RANK);
  return rows
    .filter(({ membership, minReq }) => membership === 'M' && minReq <= rank)
    .filter(({ name, flag }) => flag !== '1' || !wasGiven(name))
    .map(({ name }) => name);
}

/** The hunter who can cure the player. Writes again after each failed hunt, so that a cure stays possible. */
function hunterLetters({ kind, since = 0 }: RacialOverride, { time, ended }: Past): string[] {
  const last = ended.findLast(({ key, endedAt }) => key === CURES[kind] && endedAt >= since);
  return time - (last?.endedAt ?? since) >= HUNTER_INTERVAL ? [CURES[kind]] : [];
}

/** Quests that may start by letter now. */
export function lettersFor(player: Entity, past: Past): readonly string[] {
  // The player can take up a quest again that they have given up, so it needs no second letter.
  const known = new Set([
    ...[...past.quests.values()].map(({ definition }) => definition.key),
    ...[...past.shelved.values()].map(({ key }) => key),
  ]);
  const { racialOverride: curse } = player;
  const isCursed = curse !== undefined && !curse.ended;
  const hour = ((past.host.sharedMinutes() ?? past.time) % MINUTES_PER_DAY) / 60;
  const isDark = hour >= NIGHT_FALLS || hour < DAY_BREAKS;
  return [
    ...guildLetters(player, past),
    ...(isCursed && isDark && curse.kind === 'vampire' ? clanLetters(curse.since ?? 0, past) : []),
    ...(isCursed ? hunterLetters(curse, past) : []),
  ].filter((key) => !known.has(key));
}

/** Ends the hunter's quest if the player was cured in another way. */
export function callOffHunt(engine: QuestEngine, { racialOverride: curse }: Entity): void {
  if (curse && !curse.ended) return;
  for (const key of new Set(Object.values(CURES))) {
    const hunt = engine.running(key);
    if (!hunt || hunt.won) continue;
    hunt.won = true;
    hunt.setTask(CURED);
    engine.handle();
  }
}

export class QuestLetters {
  /** Day of the last letter, and the hour of the last check. */
  #day = -1;
  #hour = -1;
  /** The player has slept since the last check. The quests get no time before they wake. */
  #hasSlept = false;
  readonly end: () => void;

  constructor(
    private readonly world: Uses<
      'body' | 'combat' | 'controller' | 'doors' | 'events' | 'groundHeight' | 'player' | 'sea'
    >,
    private readonly engine: QuestEngine,
  ) {
    this.end = world.events.liesDown.on(() => {
      this.#hasSlept = true;
    });
  }

  /** At most one letter per day, and none for those whom no courier reaches. */
  update(): void {
    const { engine } = this;
    const day = Math.floor(engine.time / MINUTES_PER_DAY);
    const hour = Math.floor(engine.time / 60);
    if (hour === this.#hour) return;
    this.#hour = hour;
    callOffHunt(engine, this.world.player);
    const hasSlept = this.#hasSlept;
    this.#hasSlept = false;
    if (day === this.#day || !isInReach(this.world)) return;
    // The Brotherhood puts its letter on a sleeper's breast.
    const letters = lettersFor(this.world.player, engine).filter(
      (key) => key !== BROTHERHOOD_TEST || hasSlept,
    );
    while (letters.length > 0) {
      const [key = ''] = letters.splice(Math.floor(engine.host.random() * letters.length), 1);
      if (!engine.startQuest(key)) continue;
      this.#day = day;
      return;
    }
  }
}
