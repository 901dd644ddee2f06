/** Letters from other players, newest first, and a form to write one. */

import { useSignal } from '@preact/signals';
import { useEffect, useMemo } from 'preact/hooks';
import type { Emitter } from '../../core/emitter';
import { numberOf } from '../../core/loose';
import { type AccountService, refusalText } from '../../net/account/accountService';
import {
  formatPastTime,
  type Letter,
  MAX_BODY_LENGTH,
  MAX_SUBJECT_LENGTH,
  type Reported,
  readLetters,
  readReported,
} from '../../rules/online/letters';
import { Button } from '../parts/button';
import { draftOf, forgetDraft } from '../parts/drafts';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { GuestNote, useIsGuest } from './guestNote';
import { useMounted } from './useMounted';
import './onlineWindow.css';

/**
 * The same host is handed on to the sheets and to the form, so a letter sent from any of them is
 * announced through the emitter that the open list listens to.
 */
interface LettersHost {
  readonly service: AccountService;
  readonly character: string;
  /** Fires when a letter has arrived or was sent, with what the window should say about it. */
  readonly changed: Emitter<[news: string]>;
}

export const showLetters = (host: LettersHost): (() => void) =>
  showWindow((close) => <Letters host={host} close={close} />);

function Letters({ host, close }: { readonly host: LettersHost; close(): void }) {
  const { service, character, changed } = host;
  const isGuest = useIsGuest();
  // Null means that no list has arrived yet and is drawn as asking. An empty array is an answer
  // too, and leads to the text that there are no letters.
  const letters = useSignal<readonly Letter[] | null>(null);
  const reported = useSignal(0);
  const notice = useNotice();
  const alive = useMounted();
  // A refusal leaves the old list standing and shows its reason. A success empties the notice
  // line, so anything to be told about a reload has to be said after it.
  const load = async () => {
    const answer = await service.ask('letters', { character });
    // The window may have been closed while the service was answering; then there is nothing left
    // to update.
    if (!alive.current) return;
    if (answer.ok) {
      letters.value = readLetters(answer.letters);
      reported.value = numberOf(answer.reported);
    }
    notice.refuse(answer.ok ? '' : refusalText(answer));
  };
  // Runs once, when the window appears. News is said only after loading, because load would wipe
  // it from the notice line again; an empty text just reloads the list. What changed.on returns
  // serves as the effect's cleanup and ends the subscription when the window goes.
  useEffect(() => {
    void load();
    return changed.on((news) => void load().then(() => news !== '' && notice.say(news)));
  }, []);
  // The sheet shows the letter as already loaded, so it needn't wait for the service to note that
  // it was opened. The list is loaded again when the sheet closes, which brings in the read mark
  // or drops a burnt letter.
  const open = (letter: Letter) => {
    void service.ask('openLetter', { character, letter: letter.id });
    showWindow(
      (shut) => <Sheet letter={letter} host={host} close={shut} />,
      () => void load(),
    );
  };
  // Unread letters have their time in bold. Guests can't write, and they see the note about
  // needing an account in place of the text for an empty list.
  return (
    <Window
      title={t('letters.title')}
      page={letters.value ? 'list' : 'asking'}
      size="middle"
      onClose={close}
      footer={
        <Button
          disabled={isGuest}
          title={isGuest ? t('letters.needAccount') : undefined}
          onPress={() => write(host, '')}
        >
          {t('letters.write')}
        </Button>
      }
    >
      <GuestNote first why={t('letters.needAccount')} />
      <NoticeLine of={notice} />
      {reported.value > 0 && (
        <ActionRow
          label={t('letters.reports')}
          value={String(reported.value)}
          onPress={() => showReports(host, () => void load())}
        />
      )}
      {letters.value?.length === 0 && !isGuest && <p class="message">{t('letters.none')}</p>}
      {letters.value?.map((letter) => (
        <ActionRow
          key={letter.id}
          label={letter.subject || t('letters.noSubject')}
          note={letter.name}
          value={letter.read ? formatPastTime(letter.at) : <b>{formatPastTime(letter.at)}</b>}
          onPress={() => open(letter)}
        />
      ))}
    </Window>
  );
}

function Sheet(props: { readonly letter: Letter; readonly host: LettersHost; close(): void }) {
  const { letter, host, close } = props;
  const notice = useNotice();
  // Only a confirmed burning closes the sheet, and that closing makes the list load again. A
  // refusal keeps the letter open with the reason below its title.
  const burn = async () => {
    const answer = await host.service.ask('burnLetter', { character: host.character, letter: letter.id });
    if (answer.ok) close();
    else notice.refuse(refusalText(answer));
  };
  return (
    <Window
      title={letter.subject || t('letters.noSubject')}
      size="small"
      onClose={close}
      footer={
        <>
          <Button onPress={() => void burn()}>{t('letters.burn')}</Button>
          <Button
            main
            first
            onPress={() => {
              // The letter closes first, so that the form takes its place and doesn't lie on top
              // of it. The sender's name becomes the recipient.
              close();
              write(host, letter.name);
            }}
          >
            {t('letters.answer')}
          </Button>
        </>
      }
    >
      <NoticeLine of={notice} />
      <p class="letter">{letter.body}</p>
      <p>{t('letters.signed', { name: letter.name, time: formatPastTime(letter.at) })}</p>
    </Window>
  );
}

const showReports = (host: LettersHost, closed: () => void): void => {
  showWindow((close) => <Reports host={host} close={close} />, closed);
};

/** For moderators: an entry for each player who was reported. */
function Reports({ host, close }: { readonly host: LettersHost; close(): void }) {
  // As with the letters, null is still asking and an empty array is an answer without reports.
  const entries = useSignal<readonly Reported[] | null>(null);
  const notice = useNotice();
  const alive = useMounted();
  const load = async () => {
    const answer = await host.service.ask('reports');
    if (!alive.current) return;
    if (answer.ok) entries.value = readReported(answer.reports);
    notice.refuse(answer.ok ? '' : refusalText(answer));
  };
  // The void matters: an effect must return nothing or a cleanup function, and load returns a
  // promise.
  useEffect(() => void load(), []);
  // Closing an entry loads the list again, whether or not it was settled, so that settled reports
  // don't stay on show.
  const open = (entry: Reported) =>
    showWindow(
      (shut) => <ReportSheet entry={entry} host={host} close={shut} />,
      () => void load(),
    );
  // The time is that of the entry's first line. An entry without lines falls back to 0, the start
  // of the epoch, so that it can still be drawn.
  return (
    <Window
      title={t('letters.reports')}
      page={entries.value ? 'list' : 'asking'}
      size="middle"
      onClose={close}
    >
      <NoticeLine of={notice} />
      {entries.value?.length === 0 && <p class="message">{t('letters.reportsNone')}</p>}
      {entries.value?.map((entry) => (
        <ActionRow
          key={entry.about}
          label={entry.name}
          note={t('market.reports', { n: entry.count })}
          value={formatPastTime(entry.lines[0]?.at ?? 0)}
          onPress={() => open(entry)}
        />
      ))}
    </Window>
  );
}

function ReportSheet(props: { readonly entry: Reported; readonly host: LettersHost; close(): void }) {
  const { entry, host, close } = props;
  const notice = useNotice();
  // Settling names the reported player, not a single line, so the request stands for the entry as
  // a whole.
  const settle = async () => {
    const answer = await host.service.ask('settleReports', { who: entry.about });
    if (answer.ok) close();
    else notice.refuse(refusalText(answer));
  };
  // Writing to the player leaves this sheet open, since the moderator may still want to settle the
  // reports. Name and time together form the key, as one player may have reported more than once.
  return (
    <Window
      title={entry.name}
      size="small"
      onClose={close}
      footer={
        <>
          <Button onPress={() => void settle()}>{t('letters.reportsDone')}</Button>
          <Button first onPress={() => write(host, entry.name)}>
            {t('letters.write')}
          </Button>
        </>
      }
    >
      <NoticeLine of={notice} />
      {entry.lines.map(({ name, body, at }) => (
        <div key={`${name} ${at}`}>
          <Section title={t('letters.signed', { name, time: formatPastTime(at) })} />
          <p class="letter">{body}</p>
        </div>
      ))}
    </Window>
  );
}

/**
 * All three texts are present even where the form asks for fewer. In a report, recipient and
 * subject simply stay empty.
 */
interface Written {
  readonly to: string;
  readonly subject: string;
  readonly body: string;
}

/**
 * One form serves both letters and reports. What differs is passed in: the extra fields, the note
 * above them, and the function that sends.
 */
interface EmptySheet {
  /** Id of the character who writes. Another one on this device has other drafts. */
  readonly from: string;
  readonly title: string;
  /** An explanation above the form. */
  readonly note?: string;
  /** Fields besides the text. */
  readonly asks: readonly ('to' | 'subject')[];
  /**
   * A name here fills in the recipient and moves the starting place to the text. It is also part
   * of the key under which the draft is kept.
   */
  readonly to: string;
  /** Resolves to null once sent, otherwise to the error message. */
  send(letter: Written): Promise<string | null>;
}

/**
 * With an empty recipient this starts a fresh letter; with a name it is an answer, though the name
 * can still be altered in the form.
 */
const write = ({ service, character, changed }: LettersHost, to: string): void =>
  showWriting({
    from: character,
    title: t('letters.write'),
    asks: ['to', 'subject'],
    to,
    async send(letter) {
      const answer = await service.ask('sendLetter', { character, ...letter });
      // Announced only after the service has accepted the letter. An open list then loads again
      // and shows this text; the recipient is named as typed.
      if (answer.ok) changed.emit(t('letters.sent', { name: letter.to }));
      return answer.ok ? null : refusalText(answer);
    },
  });

/** Reports a player to the service's moderators. */
export const writeReport = (
  from: string,
  name: string,
  send: (words: string) => Promise<string | null>,
): void =>
  showWriting({
    from,
    title: t('online.reportAbout', { name }),
    note: t('online.reportNote'),
    asks: [],
    to: '',
    // Only the body is passed on, as the form has asked for nothing else.
    send: ({ body }) => send(body),
  });

const showWriting = (sheet: EmptySheet): void => {
  showWindow((close) => <Writing sheet={sheet} close={close} />);
};

/**
 * Limits for the single-line fields, looked up by the same names that stand in asks. A further
 * field there needs an entry here.
 */
const MAX_LENGTHS = { to: 60, subject: MAX_SUBJECT_LENGTH } as const;

function Writing({ sheet, close }: { readonly sheet: EmptySheet; close(): void }) {
  // The title is part of the key because reports have no recipient: a report about Ann and one
  // about Bob differ only there. For letters it is the recipient that keeps two answers apart.
  const key = `${sheet.from} ${sheet.title} ${sheet.to}`;
  // Memoized by key, so that typing doesn't look the draft up again at each drawing. Closing the
  // window doesn't discard the draft; only a successful sending does.
  const letter = useMemo(() => draftOf<Written>(key, { to: sheet.to, subject: '', body: '' }), [key]);
  // Replaces the whole object, since changing a field inside it would not redraw the form. Within
  // this component the name hides the function that opens a new letter.
  const write = (words: Partial<Written>) => (letter.value = { ...letter.value, ...words });
  const notice = useNotice();
  const isSending = useSignal(false);
  const send = async () => {
    // Submitting again while a request is under way is ignored, which keeps one letter from being
    // sent twice. The flag is cleared in finally, so a rejected promise doesn't leave the form
    // locked.
    if (isSending.value) return;
    isSending.value = true;
    const refusal = await sheet.send(letter.value).finally(() => (isSending.value = false));
    // Null is the sign of success. With a refusal the draft and the window both stay, so the text
    // can be corrected and sent again.
    if (refusal === null) {
      forgetDraft(key);
      close();
    } else notice.refuse(refusal);
  };
  // Exactly one field carries data-first. It is the recipient if that is asked for and was not
  // given, and otherwise the text, as in answers and reports.
  return (
    <Window title={sheet.title} size="small" onClose={close} footer={<NoticeLine of={notice} />}>
      {sheet.note && <p class="message">{sheet.note}</p>}
      <form
        class="account"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void send();
        }}
      >
        {sheet.asks.map((name) => (
          <label class="entry-field" key={name}>
            <span>{t(`letters.${name}`)}</span>
            <input
              class="choosable field"
              type="text"
              data-first={name === 'to' && sheet.to === '' ? '' : undefined}
              maxLength={MAX_LENGTHS[name]}
              spellcheck={false}
              value={letter.value[name]}
              onInput={(event) => write({ [name]: event.currentTarget.value })}
            />
          </label>
        ))}
        <label class="entry-field">
          <span>{t(sheet.asks.length > 0 ? 'letters.body' : 'online.reportWords')}</span>
          <textarea
            class="choosable field"
            rows={6}
            data-first={sheet.asks.length === 0 || sheet.to !== '' ? '' : undefined}
            maxLength={MAX_BODY_LENGTH}
            value={letter.value.body}
            onInput={(event) => write({ body: event.currentTarget.value })}
          />
        </label>
        <button type="submit" class="choosable button main" disabled={isSending.value}>
          {t('letters.send')}
        </button>
      </form>
    </Window>
  );
}
