/** What the journal shows and does, what the player has put out of sight or pinned, and the notes that outlast a quest. */

import { isRecord, type Json, type SaveSection } from '../../core/saveSection';
import { journalActions } from '../../quests/journal/journalActions';
import { type JournalModel, journalModel } from '../../quests/journal/journalModel';
import { type NotebookLine, notebookPlaceLine, placesOf } from '../../quests/journal/notebook';
import { timeLeftOf } from '../../quests/journal/taskAnalysis';
import type { QuestEngine } from '../../quests/machine/engine';
import type { Quest } from '../../quests/machine/quest';
import { isAtSite } from '../../quests/machine/whereabouts';
import type { QuestSite, QuestText } from '../../quests/questHost';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { t } from '../../text/textManager';
import type { JournalHost, Note } from '../../ui/journal/questJournal';
import type { TrackedQuest } from '../../ui/journal/questTracker';

/** Notes kept; the oldest make room. */
const MOST_NOTES = 200;
/** The day that an entry begins with. */
const DATED = /^\d+[^:.]{2,40}:\s*/;

export class QuestJournalHost implements JournalHost {
  readonly #hidden = new Set<number>();
  #notes: Note[] = [];
  /** The quest that the player follows, by uid as text; null follows whatever changed last. */
  pinned: string | null = null;
  #changed = 0;
  readonly #actions;

  constructor(
    private readonly engine: QuestEngine,
    private readonly isOnMap: (site: QuestSite) => boolean,
  ) {
    this.#actions = journalActions(engine, this);
  }

  model(): JournalModel {
    const { quests, ended } = this.engine;
    return journalModel(
      { active: quests.values(), finished: ended, hidden: [...this.#hidden] },
      { timeLeft: timeLeftOf, places: (quest) => this.#places(quest) },
    );
  }

  #places(quest: Quest): readonly NotebookLine[] {
    const { host, here } = this.engine;
    return placesOf(quest).flatMap((site) => {
      const isHere = isAtSite(here, site);
      const line = notebookPlaceLine(
        {
          buildingName: site.buildingName,
          locationName: site.locationName,
          regionName: site.regionName,
          here: isHere,
          onMap: this.isOnMap(site),
          find:
            here.mapId === site.mapId
              ? null
              : t('quest.notebook.find', {
                  direction: host.directionTo(site),
                  days: Math.ceil(site.daysAway),
                }),
        },
        {
          somewhere: (region) => t('quest.notebook.somewhere', { region }),
          located: (location, region) =>
            location === region ? location : t('quest.notebook.located', { location, region }),
          here: t('quest.notebook.here'),
          offMap: t('quest.notebook.offMap'),
        },
      );
      return line ?? [];
    });
  }

  shelved() {
    return [...this.engine.shelved].map(([id, { key }]) => ({ id, name: key }));
  }

  notes(): readonly Note[] {
    return this.#notes;
  }

  write(text: QuestText): void {
    this.#notes.push({ at: this.engine.time, rows: paragraphsOf(text) });
    if (this.#notes.length > MOST_NOTES) this.#notes.shift();
  }

  strike(note: Note): void {
    this.#notes = this.#notes.filter((other) => other !== note);
  }

  hide(uid: number): void {
    this.#hidden.add(uid);
    if (this.pinned === String(uid)) this.pinned = null;
  }

  show = (uid: number) => void this.#hidden.delete(uid);
  unhideQuest = this.show;
  restart = (uid: number) => this.#actions.restart(uid).text;
  reclaim = (uid: number) => this.#actions.reclaim(uid).text;
  repair = () => t('quest.journal.repaired', { n: this.#actions.repair().items });

  pin(uid: number | null): void {
    this.pinned = uid === null ? null : String(uid);
  }

  /** A quest began, or its journal has a new entry. */
  touched(uid: number): void {
    this.#changed = uid;
  }

  /** The quest that the screen shows: the pinned one, else the one that changed last. */
  tracked(): TrackedQuest | null {
    const { active } = this.model();
    const entry =
      active.find(({ id }) => String(id) === this.pinned) ?? active.find(({ id }) => id === this.#changed);
    if (!entry) return null;
    const newest = entry.entries.at(-1);
    const text = newest ? paragraphsOf(newest).join(' ').replace(DATED, '') : '';
    return { id: entry.id, name: entry.name, text, timeLeft: entry.timeLeft };
  }

  get section(): SaveSection {
    return {
      key: 'questJournal',
      timeStamps: ['notes.*.at'],
      write: () => ({
        hidden: [...this.#hidden],
        pinned: this.pinned,
        changed: this.#changed,
        notes: this.#notes.map(({ at, rows }) => ({ at, rows: [...rows] })),
      }),
      load: (raw) => this.#load(raw),
    };
  }

  #load(raw: Json | undefined): void {
    const { hidden, pinned, changed, notes } = isRecord(raw) ? raw : {};
    this.#hidden.clear();
    for (const uid of Array.isArray(hidden) ? hidden : []) if (typeof uid === 'number') this.#hidden.add(uid);
    this.pinned = typeof pinned === 'string' ? pinned : null;
    this.#changed = typeof changed === 'number' ? changed : 0;
    this.#notes = (Array.isArray(notes) ? notes : []).flatMap((note) => {
      if (!isRecord(note) || typeof note['at'] !== 'number' || !Array.isArray(note['rows'])) return [];
      return { at: note['at'], rows: note['rows'].map(String) };
    });
  }
}
