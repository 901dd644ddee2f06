/** Statements for foes: placing, spawning and commands. */

import type { Quest, QuestTask } from '../machine/quest';
import type { FoeResource } from '../machine/resources';
import { isAtSite, waitAt } from '../machine/whereabouts';
import { awaitedBy } from './operands';
import { type QuestAction, type StatementType, statement } from './statement';

/** Maximum number of living creatures of a spawner. It waits until some have died. */
const MAX_SPAWNED = 24;
const PLAYERS_TEAM = 1;
const SPAWNERS = ['CreateFoe', 'SendFoe'];
/** Statements that bring foes into the world. */
export const FOE_ARRIVALS = ['PlaceFoe', ...SPAWNERS];

/** Whether foes that came to fight have let the player go. No more of them come, as they would only stand there. */
export const haveMadePeace = ({ restrained, team, spawned, leftBehind = 0 }: FoeResource): boolean =>
  restrained && team !== PLAYERS_TEAM && spawned + leftBehind > 0;

/** Returns false if there is no room now. */
function spawn(quest: Quest, foe: FoeResource): boolean {
  if (foe.spawned + foe.count > MAX_SPAWNED) return false;
  if (!quest.host.spawnFoes(quest.orders(foe), foe.count)) return false;
  foe.spawned += foe.count;
  return true;
}

/** Statements that set another task. */
const STARTS = ['PickOneOf', 'StartTask', 'SetVar'];

/** The tasks that must be set for this one, and those that have started it. */
function causesOf(quest: Quest, task: QuestTask): ReadonlySet<string> {
  const causes = new Set([task.symbol]);
  // The loop also reaches what it adds.
  for (const symbol of causes)
    for (const other of quest.tasks.values()) {
      const hasStarted = ({ typeName, fields, isComplete }: QuestAction) =>
        isComplete && STARTS.includes(typeName) && [fields['task'], fields['tasks']].flat().includes(symbol);
      if (other.work.some(hasStarted)) causes.add(other.symbol);
    }
  for (const symbol of awaitedBy(task)) causes.add(symbol);
  return causes;
}

/**
 * The place for which a spawner was started, if only a friend is or was there. The friend's own game sends the foes, and
 * they do not look for players who are elsewhere.
 */
export function friendsPlace(quest: Quest, action: QuestAction): string | null {
  const task = quest.together && quest.taskOf(action);
  if (!task) return null;
  for (const symbol of causesOf(quest, task)) {
    const visits = [...quest.tasks.values()].flatMap((other) =>
      other.work
        .filter(({ typeName, fields }) => typeName === 'PcAt' && fields['task'] === symbol)
        .map(({ memory, fields }) => ({ memory, place: fields['place'], isWatched: quest.taskIsSet(other) })),
    );
    if (!visits[0] || visits.some(({ memory }) => memory['inside'])) continue;
    const wasNeverThere = visits.every(({ memory, isWatched }) => isWatched && !memory['said']);
    if (quest.isSet(symbol) || wasNeverThere) return String(visits[0].place);
  }
  return null;
}

interface Spawner {
  readonly foe: string;
  readonly minutes: number;
  /** 0 for no limit. */
  readonly times: number;
  readonly percent: number;
  readonly message?: number;
}

/** Whether an endless spawner is paused: if its task has `when` conditions and none of them holds. */
export function isResting(quest: Quest, action: QuestAction): boolean {
  if (action.fields['times'] !== 0) return false;
  const whens = quest.taskOf(action)?.conditions.filter(({ typeName }) => typeName === 'When') ?? [];
  return whens.length > 0 && !whens.some((when) => when.type.body.holds?.(when.fields, quest, when));
}

/**
 * Whether the quest spawns foes of this kind in the current dungeon and counts several deaths. Then residents of the same
 * kind count as well, because players cannot tell them apart.
 */
export function isHuntedHere(quest: Quest, { symbol }: FoeResource): boolean {
  const tasks = [...quest.tasks.values()];
  const isHere = [...quest.resources.values()].some(
    (one) =>
      one.kind === 'Place' &&
      one.siteDetails.siteType === 'Dungeon' &&
      isAtSite(quest.commons.here, one.siteDetails),
  );
  const areSent = (line: QuestAction) =>
    SPAWNERS.includes(line.typeName) &&
    line.fields['foe'] === symbol &&
    !line.isComplete &&
    !isResting(quest, line);
  const areMany = ({ typeName, fields }: QuestAction) =>
    typeName === 'KilledFoe' && fields['foe'] === symbol && Number(fields['count']) > 1;
  return (
    isHere &&
    tasks.some((task) => quest.taskIsSet(task) && task.work.some(areSent)) &&
    tasks.some(({ conditions }) => conditions.some(areMany))
  );
}

function runSpawner(
  { foe: symbol, minutes, times, percent, message = 0 }: Spawner,
  quest: Quest,
  action: QuestAction,
): boolean {
  const foe = quest.getFoe(symbol);
  if (!foe) return false;
  if (friendsPlace(quest, action) !== null) return true;
  const { memory } = action;
  const now = quest.commons.time;
  const pause = times === 0 ? Math.max(minutes, 1) : minutes;
  memory['next'] ??= now + pause;
  memory['left'] ??= times;
  if (quest.commons.jumping || haveMadePeace(foe)) return true;
  // Without an interval all tries happen at once.
  while (now >= memory['next']) {
    if (isResting(quest, action)) return true;
    if (memory['due'] || quest.host.random() * 100 < percent) {
      const isSent = spawn(quest, foe);
      // If there was no room for the foes, retry until there is. That does not use up one of the limited tries.
      if (times > 0) memory['due'] = isSent ? 0 : 1;
      if (!isSent) return true;
      quest.cry(message);
    }
    // Tries skipped during a rest or journey are neither made up for nor counted.
    if (pause > 0) memory['next'] += Math.floor((now - memory['next']) / pause + 1) * pause;
    if (times > 0 && --memory['left'] === 0) return false;
  }
  return true;
}

/**
 * Some or all of the foes that a spawner had created are gone. It gets the tries for them back, so that they can still be
 * killed.
 */
export function sendAgain(quest: Quest, foe: FoeResource, gone: number): void {
  const { spawned, leftBehind = 0 } = foe;
  foe.spawned = Math.max(0, spawned - gone);
  foe.leftBehind = Math.min(leftBehind, Math.max(0, spawned + leftBehind - gone));
  let lost = Math.ceil(gone / foe.count);
  for (const task of quest.tasks.values()) {
    for (const line of task.work) {
      const { typeName, fields, memory } = line;
      if (!SPAWNERS.includes(typeName) || fields['foe'] !== foe.symbol) continue;
      const left = memory['left'] ?? Number(fields['times']);
      const back = Math.min(lost, Number(fields['times']) - left);
      if (back <= 0) continue;
      lost -= back;
      memory['left'] = left + back;
      if (line.isComplete) task.unfinished++;
      line.isComplete = false;
    }
  }
}

/** Ends running spawners of a foe that is removed. Otherwise it would still come, for example after a journey. */
function callOff(quest: Quest, foe: string): void {
  for (const task of quest.tasks.values()) {
    if (!quest.taskIsSet(task)) continue;
    for (const line of task.work) {
      const isRunning = !line.isComplete && line.memory['next'] !== undefined;
      if (!isRunning || !SPAWNERS.includes(line.typeName) || line.fields['foe'] !== foe) continue;
      line.isComplete = true;
      task.unfinished--;
    }
  }
}

const command = (quest: Quest, foe: FoeResource) => quest.host.commandFoes(quest.orders(foe));

export const FOES: readonly StatementType[] = [
  statement(
    'PlaceFoe',
    ['place foe {foe} at {place}[ (marker|questmarker) {marker}]', 'place foe {foe} at {place} anymarker'],
    {
      role: 'action',
      run({ foe, place, marker }, quest) {
        const group = quest.getFoe(foe);
        // The dead stay where they fell, with all that they carried.
        if (!group || group.waiting === 0 || !quest.getPlace(place)) return;
        group.waiting ??= group.count;
        if (group.at !== null && group.at !== place) group.spells.splice(0, group.spellsOfPlace ?? 0);
        group.spellsOfPlace = group.spells.length;
        group.at = place;
        group.marker = marker;
        quest.host.mountCurrentSite();
      },
    },
  ),
  statement(
    'CreateFoe',
    [
      'create foe {foe} every {minutes} minutes {times} times with {percent}(%|) success[ msg {message}]',
      'create foe {foe} every {minutes} minutes indefinitely with {percent}(%|) success[ msg {message}]',
    ],
    { role: 'action', run: runSpawner },
  ),
  statement('SendFoe', ['send {foe} every {minutes} minutes[ {times} times] with {percent}(%|) success'], {
    role: 'action',
    run: runSpawner,
  }),
  statement('RemoveFoe', ['remove foe {foe}'], {
    role: 'action',
    forEach: true,
    run({ foe }, quest, { isComplete }) {
      const group = quest.getFoe(foe);
      // Lines of a friend are complete before they run here, and the foes may wait at a place again.
      if (!group || (isComplete && group.at !== null)) return;
      callOff(quest, foe);
      group.at = group.waiting = null;
      group.spawned = group.leftBehind = 0;
      group.wounds = [];
      quest.host.removeFoes(quest.ref(foe));
    },
  }),
  statement('KillFoe', ['kill foe {foe}'], {
    role: 'action',
    run({ foe }, quest) {
      const group = quest.getFoe(foe);
      const dying = (group?.waiting ?? 0) + (group?.spawned ?? 0);
      if (!group || dying === 0) return;
      quest.host.killFoes(quest.ref(foe));
      if (group.waiting !== null) group.waiting = 0;
      group.spawned = 0;
      group.killCount += dying;
      quest.commons.raiseEvent({ kind: 'killed', uid: quest.uid, symbol: foe, counted: true });
    },
  }),
  statement('RestrainFoe', ['restrain foe {foe}'], {
    role: 'action',
    run({ foe }, quest) {
      const group = quest.getFoe(foe);
      if (!group) return true;
      group.restrained = true;
      command(quest, group);
      return false;
    },
  }),
  statement('ChangeFoe', ['change foe {foe} team {team}', 'change foe {foe} infighting true'], {
    role: 'action',
    run({ foe, team }, quest) {
      const group = quest.getFoe(foe);
      if (!group) return;
      if (team > 0) group.team = team;
      else group.infighting = true;
      command(quest, group);
    },
  }),
  statement('CastSpellOn', ['cast {spell} spell on {target}'], {
    role: 'action',
    run({ spell, target }, quest) {
      const group = quest.getFoe(target);
      const id = quest.tables.id('spells', spell);
      if (!group || id === undefined) return;
      group.spells.push(id);
      command(quest, group);
    },
  }),
  statement('Enemies', ['enemies {readiness}'], {
    role: 'action',
    run({ readiness }, quest) {
      for (const foe of quest.resources.values()) {
        if (foe.kind !== 'Foe') continue;
        // Foes of the same quest at other places stay restrained.
        const site = waitAt(quest, foe);
        if (readiness === 'makehostile' && site && !isAtSite(quest.commons.here, site)) continue;
        foe.restrained = readiness === 'clear';
        command(quest, foe);
      }
    },
  }),
];
