/** The journal: what people expect of the player, as written down on the way, and how it ended. */

import { useSignal } from '@preact/signals';
import type { ActiveEntry, FinishedEntry, JournalModel } from '../../quests/journal/journalModel';
import { paragraphsOf } from '../../quests/talk/paragraphs';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { dateText } from './dates';
import './journal.css';

const MINUTES_A_DAY = 1440;

function Active({ name, entries, timeLeft }: ActiveEntry) {
  return (
    <section class="quest">
      <h3>{name}</h3>
      {entries
        .flatMap((entry) => paragraphsOf(entry))
        .map((row) => (
          <p key={row}>{row}</p>
        ))}
      {timeLeft !== null && (
        <p class="author">{t('quest.journal.timeLeft', { days: Math.floor(timeLeft / MINUTES_A_DAY) })}</p>
      )}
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

function Journal({ model, close }: { readonly model: JournalModel; close(): void }) {
  const page = useSignal<'lasting' | 'ended'>('lasting');
  const isLasting = page.value === 'lasting';
  const entries = isLasting ? model.active : model.finished;
  return (
    <Window
      title={t('pause.journal.title')}
      onClose={close}
      tabs={{
        list: [
          { id: 'lasting', label: t('quest.journal.lasting') },
          { id: 'ended', label: t('quest.journal.ended') },
        ],
        active: page.value,
        onSelect: (id) => (page.value = id),
      }}
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse scrolls it by keys */}
      <article class="book" tabIndex={0} data-first="">
        {entries.length === 0 && (
          <p>{t(isLasting ? 'quest.journal.nothing' : 'quest.journal.nothingEnded')}</p>
        )}
        {isLasting
          ? model.active.map((entry) => <Active key={entry.id} {...entry} />)
          : model.finished.map((entry) => <Finished key={entry.id} {...entry} />)}
      </article>
    </Window>
  );
}

export function showQuestJournal(model: JournalModel): () => void {
  return showWindow((close) => <Journal model={model} close={close} />);
}
