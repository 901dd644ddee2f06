/** Data and actions of the quest journal: hidden and pinned quests, notes, and the quest on the tracker. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { savedForm, section } from '../../core/saveSection';
import { list, moment, text } from '../../core/schema';
import { abandonHunt, huntEntries } from '../../quests/journal/hunts';
import { journalActions } from '../../quests/journal/journalActions';
import { type ActiveEntry, type JournalModel, journalModel } from '../../quests/journal/journalModel';
import { nextStep } from '../../quests/journal/nextStep';
import { type NotebookLine, notebookPlaceLine, placesOf } from '../../quests/journal/notebook';
import { stepText } from '../../quests/journal/steps';
import { timeLeftOf } from '../../quests/journal/taskAnalysis';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import { putAside } from '../../quests/machine/questSaves';
import { isAtSite } from '../../quests/machine/whereabouts';
import type { QuestSite, QuestText } from '../../quests/questHost';
import { townNameOf } from '../../quests/siteNames';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { t } from '../../text/textManager';
import type { JournalHost, Note, Promised } from '../../ui/journal/questJournal';
import type { TrackedQuest } from '../../ui/journal/questTracker';
import { tutorialPages } from './host/tutorial';

/** The date at the start of an entry. */
const DATE_PREFIX = /^\d+[^:.]{2,40}:\s*/;

export interface Meanwhile {
  readonly name: string;
  readonly text: string;
  readonly site: QuestSite | null;
}

/** A duty that comes before any quest. */
export interface Pressing extends Meanwhile {
  readonly timeLeft: number | null;
}

const SAVED = savedForm('questJournal', {
  hidden: list(v.number(), 500),
  pinned: v.nullable(text(20)),
  changed: v.optional(v.number(), 0),
  chosen: v.optional(v.number(), 0),
  clearedAt: v.optional(moment('minutes'), -1),
  notes: list(v.object({ at: moment('minutes'), rows: list(text(500), 20) }), 1000),
});

/** Days of travel that still count as near: three hours. */
const NEARBY_DAYS = 1 / 8;

const hasRunningClock = ({ resources }: Quest): boolean =>
  [...resources.values()].some((resource) => resource.kind === 'Clock' && resource.endsAt !== null);

export class QuestJournalHost implements JournalHost {
  readonly #hidden = new Set<number>();
  #notes: Note[] = [];
  /** Uid of the quest that the player follows. Null follows the one that changed last. */
  pinned: string | null = null;
  /** Destination of the tracked quest. */
  goal: QuestSite | null = null;
  /** Id of the person to speak to there; empty for other steps. */
  sought = '';
  /** Uid of the tracked quest. */
  followed: number | null = null;
  #changed = 0;
  /** The quest that the player last said yes to, or did something for. */
  #chosen = 0;
  /** Quests that ended before this time have been removed from the archive. */
  #clearedAt = -1;
  /** Game minutes that each quest had left when `onLastDay` was last called. */
  #timeLeft: ReadonlyMap<number, number> = new Map();
  readonly #actions;

  constructor(
    private readonly engine: QuestEngine,
    private readonly isOnMap: (site: QuestSite) => boolean,
    /** What to do while every quest can only wait. */
    private readonly meanwhile: () => Meanwhile | null,
    /** Returns a function that shares a quest with the party, or null if that is not possible. */
    private readonly sharing: (uid: number) => (() => string) | null = () => null,
    /** A duty that comes before all quests. */
    private readonly pressing: () => Pressing | null = () => null,
    readonly promised: () => readonly Promised[] = () => [],
  ) {
    this.#actions = journalActions(engine, this);
  }

  model(): JournalModel {
    const { quests, ended } = this.engine;
    const model = journalModel(
      { active: quests.values(), finished: ended, hidden: [...this.#hidden] },
      {
        next: (quest) => this.#next(quest),
        timeLeft: timeLeftOf,
        places: (quest) => this.#places(quest),
        regionText: (name) => this.engine.host.regionText(name),
      },
    );
    const finished = model.finished.filter(
      ({ endedAt, beginsAgain }) => beginsAgain || endedAt > this.#clearedAt,
    );
    return { ...model, finished };
  }

  /** Quests whose last day has begun since the last call. */
  onLastDay(): readonly ActiveEntry[] {
    const before = this.#timeLeft;
    const timed = this.model().active.filter(({ timeLeft }) => timeLeft !== null);
    this.#timeLeft = new Map(timed.map(({ id, timeLeft }) => [id, timeLeft!]));
    return timed.filter(
      ({ id, timeLeft }) => timeLeft! < MINUTES_PER_DAY && (before.get(id) ?? 0) >= MINUTES_PER_DAY,
    );
  }

  share = (uid: number): (() => string) | null => this.sharing(uid);

  clearArchive(): void {
    this.#clearedAt = this.engine.time;
  }

  hunts = huntEntries;

  abandon(uid: number | string): string {
    if (typeof uid === 'string') return abandonHunt(uid) ? t('pause.journal.abandoned') : '';
    const quest = this.engine.getQuest(uid);
    if (!quest) return '';
    putAside(this.engine, quest);
    if (this.pinned === String(uid)) this.pinned = null;
    return t('quest.journal.abandoned', { name: quest.title });
  }

  /** Whether the player can do something for it now. Quests that only need a higher level have to wait. */
  #isActionable({ id }: { readonly id: number }): boolean {
    const quest = this.engine.getQuest(id);
    const step = quest && nextStep(quest);
    return Boolean(step && step.deed !== 'rise');
  }

  /** It has paid, and goes on only until its last clock has run out. */
  #isSettled({ id, next, companions, isMainStory }: ActiveEntry): boolean {
    return !isMainStory && next === null && companions.length === 0 && this.engine.getQuest(id)?.won === true;
  }

  #mostPressing(active: readonly ActiveEntry[]): ActiveEntry | null {
    const timed = active.filter((one) => one.timeLeft !== null && this.#isActionable(one));
    return timed.sort((a, b) => a.timeLeft! - b.timeLeft!)[0] ?? null;
  }

  #next(quest: Quest): string | null {
    const step = nextStep(quest);
    return step && stepText(step, this.engine.here);
  }

  #places(quest: Quest): readonly NotebookLine[] {
    const { host, here } = this.engine;
    return placesOf(quest).flatMap((site) => {
      const days = host.daysTo(site);
      const isHere = isAtSite(here, site);
      const line = notebookPlaceLine(
        {
          buildingName: site.buildingName,
          locationName: townNameOf(site),
          regionName: host.regionText(site.regionName),
          here: isHere,
          onMap: this.isOnMap(site),
          find:
            here.mapId === site.mapId
              ? null
              : t('quest.notebook.find', {
                  direction: t(`talk.direction.${host.directionTo(site)}`),
                  days: days > NEARBY_DAYS ? Math.ceil(days) : 0,
                }),
        },
        {
          somewhere: (region) => t('quest.notebook.somewhere', { region }),
          located: (location, region) =>
            location === region ? location : t('quest.notebook.located', { location, region }),
          here: (where) => t('quest.notebook.here', { where }),
          offMap: t('quest.notebook.offMap'),
        },
      );
      return line ?? [];
    });
  }

  advice = () => tutorialPages(this.engine.library);

  shelved() {
    return [...this.engine.shelved].map(([id, { key }]) => {
      const definition = this.engine.library.definition(key);
      const name = definition?.displayName || key;
      return { id, line: t(`quest.journal.${definition ? 'aside' : 'shelved'}`, { name }) };
    });
  }

  notes(): readonly Note[] {
    return this.#notes;
  }

  write(text: QuestText): void {
    this.#notes.push({ at: this.engine.time, rows: paragraphsOf(text) });
  }

  strike(note: Note): void {
    this.#notes = this.#notes.filter((other) => other !== note);
  }

  hide(uid: number): void {
    this.#hidden.add(uid);
    if (this.pinned === String(uid)) this.pinned = null;
  }

  isHidden = (uid: number): boolean => this.#hidden.has(uid);
  show = (uid: number) => void this.#hidden.delete(uid);
  unhideQuest = this.show;
  restart = (uid: number) => this.#actions.restart(uid).text;
  reclaim = (uid: number) => this.#actions.reclaim(uid).text;
  repair = () => t('quest.journal.repaired', { n: this.#actions.repair() });

  pin(uid: number | null): void {
    this.pinned = uid === null ? null : String(uid);
    this.followed = uid ?? this.followed;
  }

  /** A quest began or has a new journal entry. */
  noteChange(uid: number, isByPlayer = false): void {
    this.#changed = uid;
    if (isByPlayer) this.#chosen = uid;
  }

  /**
   * The quest on the tracker: the pinned one, otherwise the one that the player chose to do. Without such a quest, the
   * side quest that changed last, the one with the nearest deadline, the main quest, and finally any that does not wait.
   */
  tracked(): TrackedQuest | null {
    const active = this.model().active.filter((one) => !this.#isSettled(one));
    // A quest stays pinned when it has ended, as it may be restarted.
    const pinned = active.find(({ id }) => String(id) === this.pinned);
    const pressing = pinned ? null : this.pressing();
    this.followed = null;
    this.sought = '';
    if (pressing) {
      this.goal = pressing.site;
      return pressing;
    }
    const changed = active.find(({ id }) => id === this.#changed);
    const chosen = active.find(({ id }) => id === this.#chosen);
    const entry =
      pinned ??
      (chosen && (!chosen.isMainStory || this.#isActionable(chosen)) ? chosen : null) ??
      (changed?.isMainStory === false ? changed : null) ??
      this.#mostPressing(active) ??
      (changed && this.#isActionable(changed) ? changed : null) ??
      active.findLast((one) => one.isMainStory && this.#isActionable(one)) ??
      active.findLast((one) => this.#isActionable(one)) ??
      changed ??
      active.find(({ isMainStory }) => isMainStory) ??
      active.at(-1);
    const quest = entry && this.engine.getQuest(entry.id);
    const next = quest ? nextStep(quest) : null;
    this.goal = next?.site ?? null;
    // Without a next step, quests show their latest entry if somebody gave them, or if the player has to find out
    // alone how they continue. Others give way to work.
    const isErrand =
      !entry?.isMainStory && Boolean(quest?.questor || (quest && !next && !hasRunningClock(quest)));
    const waits = !entry || (!isErrand && !this.#isActionable(entry));
    const meanwhile = waits && !pinned ? this.meanwhile() : null;
    if (meanwhile) {
      this.goal = meanwhile.site;
      return { ...meanwhile, timeLeft: null };
    }
    if (!entry) return null;
    this.followed = entry.id;
    this.sought = next?.npc ?? '';
    const [newest] = entry.entries;
    const told = newest ? paragraphsOf(newest).join(' ').replace(DATE_PREFIX, '') : '';
    return { name: entry.name, text: entry.next ?? told, timeLeft: entry.timeLeft };
  }

  /** Places of the next steps of all other quests, if the map has them. */
  get otherGoals(): readonly QuestSite[] {
    const sites = this.model().active.flatMap(({ id }) => {
      const quest = this.engine.getQuest(id);
      return (quest && nextStep(quest)?.site) ?? [];
    });
    const others = sites.filter((site) => site.mapId !== this.goal?.mapId && this.isOnMap(site));
    return [...new Map(others.map((site) => [site.mapId, site])).values()];
  }

  readonly section = section(SAVED, {
    write: () => ({
      hidden: [...this.#hidden],
      pinned: this.pinned,
      changed: this.#changed,
      chosen: this.#chosen,
      clearedAt: this.#clearedAt,
      notes: this.#notes,
    }),
    load: ({ hidden, pinned, changed, chosen, clearedAt, notes }) => {
      this.#hidden.clear();
      for (const uid of hidden) this.#hidden.add(uid);
      this.pinned = pinned;
      this.#changed = changed;
      this.#chosen = chosen;
      this.#clearedAt = clearedAt;
      this.#notes = notes;
    },
  });
}
