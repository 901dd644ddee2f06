/** The journal: what people expect of the player, as written down on the way, and how it ended. */

import { useSignal } from '@preact/signals';
import type { ActiveEntry, FinishedEntry, JournalModel } from '../../quests/journal/journalModel';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { hudText } from '../notify';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { dateText } from './dates';
import './journal.css';

const MINUTES_A_DAY = 1440;

/** Something that a quest had the player write down. */
export interface Note {
  /** Game minutes. */
  readonly at: number;
  readonly rows: readonly string[];
}

export interface JournalHost {
  model(): JournalModel;
  notes(): readonly Note[];
  strike(note: Note): void;
  /** The quest that shows on the screen, by uid as text; null for whichever changed last. */
  readonly pinned: string | null;
  pin(id: number | null): void;
  /** Quests whose script is gone. */
  shelved(): readonly { readonly id: number; readonly name: string }[];
  hide(id: number): void;
  show(id: number): void;
  /** These answer what the player reads of it. */
  restart(id: number): string;
  reclaim(id: number): string;
  repair(): string;
}

export type JournalPage = 'lasting' | 'ended' | 'notes';
type Act = (work: () => string | undefined) => () => void;

function Active(props: { readonly entry: ActiveEntry; readonly host: JournalHost; readonly act: Act }) {
  const { entry, host, act } = props;
  const armed = useSignal(false);
  const { id, name, entries, companions, timeLeft, places } = entry;
  const isPinned = host.pinned === String(id);
  const restart = () => {
    if (armed.value) act(() => host.restart(id))();
    armed.value = !armed.value;
  };
  return (
    <section class="quest">
      <h3>{name}</h3>
      {entries
        .flatMap((text) => paragraphsOf(text))
        .map((row) => (
          <p key={row}>{row}</p>
        ))}
      {places.map(({ where, note, find }) => (
        <p key={where} class="place">
          {where}
          {note && <i> {note}</i>}
          {find && <i> {find}</i>}
        </p>
      ))}
      {companions.length > 0 && (
        <p class="author">{t('quest.journal.companions', { names: companions.join(', ') })}</p>
      )}
      {timeLeft !== null && (
        <p class="author">{t('quest.journal.timeLeft', { days: Math.floor(timeLeft / MINUTES_A_DAY) })}</p>
      )}
      <div class="buttons">
        <Button onPress={act(() => void host.pin(isPinned ? null : id))}>
          {t(isPinned ? 'quest.journal.unpin' : 'quest.journal.pin')}
        </Button>
        <Button onPress={act(() => void host.hide(id))}>{t('pause.journal.hide')}</Button>
        <Button onPress={restart}>
          {t(armed.value ? 'quest.journal.restartArmed' : 'quest.journal.restart')}
        </Button>
      </div>
    </section>
  );
}

function Finished(props: { readonly entry: FinishedEntry; readonly host: JournalHost; readonly act: Act }) {
  const { entry, host, act } = props;
  const { id, name, won, endedAt, beginsAgain } = entry;
  return (
    <section class="quest">
      <h3>{name}</h3>
      <p class="author">
        {t(won ? 'quest.journal.won' : 'quest.journal.lost')}, {dateText(endedAt)}
      </p>
      {beginsAgain && (
        <div class="buttons">
          <Button onPress={act(() => host.restart(id))}>{t('quest.journal.restart')}</Button>
        </div>
      )}
    </section>
  );
}

function Notes(props: { readonly notes: readonly Note[]; readonly host: JournalHost; readonly act: Act }) {
  const { notes, host, act } = props;
  if (notes.length === 0) return <p>{t('quest.notebook.empty')}</p>;
  return notes.toReversed().map((note) => (
    <section key={`${note.at} ${note.rows[0]}`} class="quest">
      <p class="author">{dateText(note.at)}</p>
      {note.rows.map((row) => (
        <p key={row}>{row}</p>
      ))}
      <div class="buttons">
        <Button onPress={act(() => void host.strike(note))}>{t('quest.notebook.strike')}</Button>
      </div>
    </section>
  ));
}

function Journal(props: { readonly host: JournalHost; readonly first: JournalPage; close(): void }) {
  const { host, first, close } = props;
  const page = useSignal(first);
  const changes = useSignal(0);
  // Reading it draws the page anew after every change.
  void changes.value;
  const act: Act = (work) => () => {
    const line = work();
    if (line) hudText(line);
    changes.value++;
  };
  const { active, finished, hidden } = host.model();
  const shelved = host.shelved();
  const isLasting = page.value === 'lasting';
  const isEnded = page.value === 'ended';
  const isEmpty = isLasting
    ? active.length + hidden.length + shelved.length === 0
    : isEnded && finished.length === 0;
  return (
    <Window
      title={t('pause.journal.title')}
      action={first === 'notes' ? 'notebook' : 'logBook'}
      onClose={close}
      tabs={{
        list: [
          { id: 'lasting', label: t('quest.journal.lasting') },
          { id: 'ended', label: t('quest.journal.ended') },
          { id: 'notes', label: t('quest.notebook.title') },
        ],
        active: page.value,
        onSelect: (id) => (page.value = id),
      }}
      footer={
        active.length > 0 && <Button onPress={act(() => host.repair())}>{t('quest.journal.repair')}</Button>
      }
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse scrolls it by keys */}
      <article class="book" tabIndex={0} data-first="">
        {isEmpty && <p>{t(isLasting ? 'quest.journal.nothing' : 'quest.journal.nothingEnded')}</p>}
        {isLasting && active.map((entry) => <Active key={entry.id} entry={entry} host={host} act={act} />)}
        {isLasting &&
          hidden.map(({ id, name }) => (
            <p key={id} class="author">
              {name} <Button onPress={act(() => void host.show(id))}>{t('pause.journal.unhide')}</Button>
            </p>
          ))}
        {isLasting &&
          shelved.map(({ id, name }) => (
            <p key={id} class="author">
              {t('quest.journal.shelved', { name })}{' '}
              <Button onPress={act(() => host.reclaim(id))}>{t('quest.journal.reclaim')}</Button>
            </p>
          ))}
        {isEnded && finished.map((entry) => <Finished key={entry.id} entry={entry} host={host} act={act} />)}
        {page.value === 'notes' && <Notes notes={host.notes()} host={host} act={act} />}
      </article>
    </Window>
  );
}

export function showQuestJournal(host: JournalHost, page: JournalPage, onClose: () => void): () => void {
  return showWindow((close) => <Journal host={host} first={page} close={close} />, onClose);
}
