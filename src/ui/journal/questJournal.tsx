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

export interface JournalHost {
  model(): JournalModel;
  /** Quests whose script is gone. */
  shelved(): readonly { readonly id: number; readonly name: string }[];
  hide(id: number): void;
  show(id: number): void;
  /** These answer what the player reads of it. */
  restart(id: number): string;
  reclaim(id: number): string;
  repair(): string;
}

type Act = (work: () => string | undefined) => () => void;

function Active(props: { readonly entry: ActiveEntry; readonly host: JournalHost; readonly act: Act }) {
  const { entry, host, act } = props;
  const armed = useSignal(false);
  const { id, name, entries, companions, timeLeft } = entry;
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
      {companions.length > 0 && (
        <p class="author">{t('quest.journal.companions', { names: companions.join(', ') })}</p>
      )}
      {timeLeft !== null && (
        <p class="author">{t('quest.journal.timeLeft', { days: Math.floor(timeLeft / MINUTES_A_DAY) })}</p>
      )}
      <div class="buttons">
        <Button onPress={act(() => void host.hide(id))}>{t('pause.journal.hide')}</Button>
        <Button onPress={restart}>
          {t(armed.value ? 'quest.journal.restartArmed' : 'quest.journal.restart')}
        </Button>
      </div>
    </section>
  );
}

function Finished({ name, won, endedAt }: FinishedEntry) {
  return (
    <section class="quest">
      <h3>{name}</h3>
      <p class="author">
        {t(won ? 'quest.journal.won' : 'quest.journal.lost')}, {dateText(endedAt)}
      </p>
    </section>
  );
}

function Journal({ host, close }: { readonly host: JournalHost; close(): void }) {
  const page = useSignal<'lasting' | 'ended'>('lasting');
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
  const isEmpty = isLasting ? active.length + hidden.length + shelved.length === 0 : finished.length === 0;
  return (
    <Window
      title={t('pause.journal.title')}
      action="logBook"
      onClose={close}
      tabs={{
        list: [
          { id: 'lasting', label: t('quest.journal.lasting') },
          { id: 'ended', label: t('quest.journal.ended') },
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
        {!isLasting && finished.map((entry) => <Finished key={entry.id} {...entry} />)}
      </article>
    </Window>
  );
}

export function showQuestJournal(host: JournalHost): () => void {
  return showWindow((close) => <Journal host={host} close={close} />);
}
