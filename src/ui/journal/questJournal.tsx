/** The journal: active quests, notes, and finished quests with their outcome. */

import { type Signal, useSignal } from '@preact/signals';
import type { Hunt } from '../../quests/journal/hunts';
import type { ActiveEntry, FinishedEntry, JournalModel } from '../../quests/journal/journalModel';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { withKeys } from '../../systems/input/keyOf';
import { PlayerWindow } from '../classic/playerWindow';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { dateText, timeLeftText } from './dates';
import './journal.css';

/** A note that a quest added to the notebook. */
export interface Note {
  /** Game minutes. */
  readonly at: number;
  readonly rows: readonly string[];
}

/** Accepted work that is no quest, such as a cargo. */
export interface Promised {
  readonly name: string;
  readonly task: string;
  /** Game minutes left. Null without a deadline. */
  readonly timeLeft: number | null;
}

export interface JournalHost {
  model(): JournalModel;
  notes(): readonly Note[];
  /** Help for new players, page by page. Each page begins with its heading. */
  advice(): readonly (readonly string[])[];
  strike(note: Note): void;
  /** The tracked quest's uid as text; null to track the one that changed last. */
  readonly pinned: string | null;
  /** Uid of the tracked quest. */
  readonly followed: number | null;
  pin(id: number | null): void;
  /** Hidden quests and those whose script is missing, each with a line about it. */
  shelved(): readonly { readonly id: number; readonly line: string }[];
  hide(id: number): void;
  show(id: number): void;
  /** Both return a message for the player. */
  restart(id: number): string;
  reclaim(id: number): string;
  /** Hides a quest or gives up a bounty. Returns a message. */
  abandon(id: number | string): string;
  /**
   * Returns the function that shares a quest with the party; null if there is no party or nothing to share.
   */
  share(id: number): (() => string) | null;
  promised(): readonly Promised[];
  /** Accepted bounties. */
  hunts(): readonly Hunt[];
  /** Deletes finished quests that cannot have consequences any more. */
  clearArchive(): void;
}

export type JournalPage = 'lasting' | 'ended' | 'notes' | 'advice';
type Act = (work: () => string | undefined) => () => void;

type QuestAction = 'restart' | 'abandon';

/** A button that needs a second press to confirm. */
function ConfirmButton(props: {
  readonly deed: QuestAction;
  readonly armed: QuestAction | null;
  press(): void;
}) {
  const { deed, armed, press } = props;
  const isArmed = armed === deed;
  const label = isArmed ? t(`chronicle.quests.${deed}ArmedLabel`) : t(`chronicle.quests.${deed}Label`);
  return (
    <Button
      onPress={press}
      ignoresDoublePress={isArmed}
      label={label}
      title={t(`chronicle.quests.${deed}Title`)}
    >
      {isArmed ? t(`chronicle.quests.${deed}Armed`) : t(`chronicle.quests.${deed}`)}
    </Button>
  );
}

/** The button that shows everything that was said and written in a quest. */
function PagesButton({ isOpen }: { readonly isOpen: Signal<boolean> }) {
  return (
    <Button onPress={() => (isOpen.value = !isOpen.value)}>
      {t(isOpen.value ? 'quest.journal.closePages' : 'quest.journal.pages')}
    </Button>
  );
}

/** Scrolls to what has opened below a button, which may be at the lower end of the window. */
const showOpened = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

export const Pages = ({ pages }: { readonly pages: readonly (readonly string[])[] }) =>
  pages.map((rows, at) => (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys go from page to page, not past them
    <blockquote key={at} class="page" tabIndex={0} ref={at === 0 ? showOpened : null}>
      {rows.map((row) => row !== '' && <p key={row}>{withKeys(row)}</p>)}
    </blockquote>
  ));

function Active(props: { readonly entry: ActiveEntry; readonly host: JournalHost; readonly act: Act }) {
  const { entry, host, act } = props;
  /** The action that waits for its second press. */
  const armed = useSignal<QuestAction | null>(null);
  const more = useSignal(false);
  const reads = useSignal(false);
  const { id, name, next, entries, pages, companions, timeLeft, places } = entry;
  const share = host.share(id);
  const isPinned = host.pinned === String(id);
  const twice = (deed: QuestAction) => () => {
    if (armed.value === deed) act(() => host[deed](id))();
    armed.value = armed.value === deed ? null : deed;
  };
  return (
    <section class="quest">
      <h3>{name}</h3>
      {next && <p class="next">{next}</p>}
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
      {companions.length > 0 && <p class="author">{t('quest.journal.companions', { names: companions })}</p>}
      {timeLeft !== null && <p class="author">{timeLeftText(timeLeft)}</p>}
      <div class="buttons">
        <Button onPress={act(() => void host.pin(isPinned ? null : id))}>
          {t(isPinned ? 'quest.journal.unpin' : 'quest.journal.pin')}
        </Button>
        {share && <Button onPress={act(share)}>{t('pause.journal.share')}</Button>}
        {pages.length > 0 && <PagesButton isOpen={reads} />}
        <Button onPress={() => (more.value = !more.value)}>{t('quest.journal.more')}</Button>
      </div>
      {more.value && (
        <div class="buttons" ref={showOpened}>
          <Button onPress={act(() => void host.hide(id))}>{t('pause.journal.hide')}</Button>
          <ConfirmButton deed="restart" armed={armed.value} press={twice('restart')} />
          {!entry.isMainStory && (
            <ConfirmButton deed="abandon" armed={armed.value} press={twice('abandon')} />
          )}
        </div>
      )}
      {reads.value && <Pages pages={pages.map(paragraphsOf)} />}
    </section>
  );
}

/**
 * The tracked quest, then main quests and errands, the newest first and each kind under a heading. If there is only one
 * kind, the headings are omitted.
 */
function Lasting(props: {
  readonly entries: readonly ActiveEntry[];
  readonly host: JournalHost;
  readonly act: Act;
}) {
  const { entries: active, ...rest } = props;
  const followed = active.find(({ id }) => id === props.host.followed);
  const entries = active.filter((entry) => entry !== followed).reverse();
  const parts = [
    ['pause.journal.main', entries.filter(({ isMainStory }) => isMainStory)],
    ['pause.journal.side', entries.filter(({ isMainStory }) => !isMainStory)],
  ] as const;
  return (
    <>
      {followed && <Active key={followed.id} entry={followed} {...rest} />}
      {parts.map(
        ([heading, part]) =>
          part.length > 0 && (
            <section key={heading}>
              {part.length < entries.length && <h2 class="part">{t(heading)}</h2>}
              {part.map((entry) => (
                <Active key={entry.id} entry={entry} {...rest} />
              ))}
            </section>
          ),
      )}
    </>
  );
}

function Bounty(props: { readonly hunt: Hunt; readonly host: JournalHost; readonly act: Act }) {
  const { hunt, host, act } = props;
  const armed = useSignal(false);
  const abandon = () => {
    if (armed.value) act(() => host.abandon(hunt.id))();
    armed.value = !armed.value;
  };
  return (
    <section class="quest">
      <h3>{hunt.name}</h3>
      <p>{hunt.text}</p>
      <div class="buttons">
        <Button onPress={abandon} ignoresDoublePress={armed.value}>
          {t(`pause.journal.${armed.value ? 'abandonArmed' : 'abandon'}`)}
        </Button>
      </div>
    </section>
  );
}

const ENDINGS = {
  won: 'pause.journal.completedAt',
  lost: 'quest.journal.lostAt',
  otherwise: 'quest.journal.otherwiseAt',
  over: 'pause.journal.endedAt',
} as const;

function Finished(props: { readonly entry: FinishedEntry; readonly host: JournalHost; readonly act: Act }) {
  const { entry, host, act } = props;
  const { id, name, verdict, pages, endedAt, beginsAgain, giver, region } = entry;
  const reads = useSignal(false);
  return (
    <section class="quest">
      <h3>{name}</h3>
      <p class="author">
        {t(ENDINGS[verdict], { when: dateText(endedAt) })}
        {giver && ` · ${t('quest.journal.forGiver', { giver, region })}`}
      </p>
      <div class="buttons">
        {beginsAgain && <Button onPress={act(() => host.restart(id))}>{t('quest.journal.restart')}</Button>}
        {pages.length > 0 && <PagesButton isOpen={reads} />}
      </div>
      {reads.value && <Pages pages={pages} />}
    </section>
  );
}

function Notes(props: { readonly notes: readonly Note[]; readonly host: JournalHost; readonly act: Act }) {
  const { notes, host, act } = props;
  /** The note that a second press deletes. */
  const armed = useSignal<Note | null>(null);
  if (notes.length === 0) return <p>{t('quest.notebook.empty')}</p>;
  const strike = (note: Note) => () => {
    if (armed.value === note) act(() => void host.strike(note))();
    armed.value = armed.value === note ? null : note;
  };
  return notes.toReversed().map((note) => (
    <section key={`${note.at} ${note.rows[0]}`} class="quest">
      <p class="author">{dateText(note.at)}</p>
      {note.rows.map((row) => (
        <p key={row}>{row}</p>
      ))}
      <div class="buttons">
        <Button onPress={strike(note)} ignoresDoublePress={armed.value === note}>
          {t(armed.value === note ? 'pause.journal.removeArmed' : 'pause.journal.remove')}
        </Button>
      </div>
    </section>
  ));
}

const Advice = ({ pages }: { readonly pages: readonly (readonly string[])[] }) =>
  pages.map(([heading = '', ...rows]) => (
    <section key={heading} class="quest">
      <h3 class="heading">{heading}</h3>
      {rows.map((row) => (
        <p key={row}>{row}</p>
      ))}
    </section>
  ));

function Journal(props: { readonly host: JournalHost; readonly first: JournalPage; close(): void }) {
  const { host, first, close } = props;
  const page = useSignal(first);
  const changes = useSignal(0);
  // Subscribes the page to changes.
  void changes.value;
  /** The result of the last action. It is shown here because the window covers the HUD's messages. */
  const notice = useNotice();
  const act: Act = (work) => () => {
    notice.say(work() ?? '');
    changes.value++;
  };
  const clearing = useSignal(false);
  const showsHidden = useSignal(false);
  const clear = () => {
    if (clearing.value) act(() => void host.clearArchive())();
    clearing.value = !clearing.value;
  };
  const { active, finished, hidden } = host.model();
  const hunts = host.hunts();
  const promised = host.promised();
  const shelved = host.shelved();
  const isLasting = page.value === 'lasting';
  const isEnded = page.value === 'ended';
  const isEmpty = isLasting
    ? active.length + hidden.length + shelved.length + hunts.length + promised.length === 0
    : isEnded && finished.length === 0;
  return (
    <PlayerWindow
      next="travelMap"
      title={t('pause.journal.title')}
      action={first === 'notes' ? 'notebook' : 'logBook'}
      onClose={close}
      tabs={{
        list: [
          { id: 'lasting', label: t('pause.tab.quests') },
          { id: 'ended', label: t('pause.journal.archived') },
          { id: 'notes', label: t('quest.notebook.title') },
          { id: 'advice', label: t('quest.advice.title') },
        ],
        active: page.value,
        onSelect: (id) => (page.value = id),
      }}
      footer={
        <>
          {isEnded && finished.length > 0 && (
            <Button onPress={clear} ignoresDoublePress={clearing.value}>
              {t(clearing.value ? 'pause.journal.clearArmed' : 'pause.journal.clear', { n: finished.length })}
            </Button>
          )}
          <NoticeLine of={notice} />
        </>
      }
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse scrolls it by keys */}
      <article class="book" tabIndex={0} data-first="">
        {isEmpty && <p>{t(isLasting ? 'quest.journal.nothing' : 'quest.journal.nothingEnded')}</p>}
        {isLasting && <Lasting entries={active} host={host} act={act} />}
        {isLasting &&
          promised.map(({ name, task, timeLeft }) => (
            <section key={task} class="quest">
              <h3>{name}</h3>
              <p class="next">{task}</p>
              {timeLeft !== null && <p class="author">{timeLeftText(timeLeft)}</p>}
            </section>
          ))}
        {isLasting && hunts.map((hunt) => <Bounty key={hunt.id} hunt={hunt} host={host} act={act} />)}
        {isLasting && hidden.length > 0 && (
          <div class="buttons">
            <Button onPress={() => (showsHidden.value = !showsHidden.value)}>
              {t(`pause.journal.${showsHidden.value ? 'hideHidden' : 'showHidden'}`, { n: hidden.length })}
            </Button>
          </div>
        )}
        {isLasting &&
          showsHidden.value &&
          hidden.map(({ id, name }, at) => (
            <p key={id} class="author" ref={at === 0 ? showOpened : null}>
              {name} <Button onPress={act(() => void host.show(id))}>{t('pause.journal.unhide')}</Button>
            </p>
          ))}
        {isLasting &&
          shelved.map(({ id, line }) => (
            <p key={id} class="author">
              {line} <Button onPress={act(() => host.reclaim(id))}>{t('quest.journal.reclaim')}</Button>
            </p>
          ))}
        {isEnded &&
          finished
            .toReversed()
            .map((entry) => <Finished key={entry.id} entry={entry} host={host} act={act} />)}
        {page.value === 'notes' && <Notes notes={host.notes()} host={host} act={act} />}
        {page.value === 'advice' && <Advice pages={host.advice()} />}
      </article>
    </PlayerWindow>
  );
}

export function showQuestJournal(host: JournalHost, page: JournalPage, onClose: () => void): () => void {
  return showWindow((close) => <Journal host={host} first={page} close={close} />, onClose);
}
