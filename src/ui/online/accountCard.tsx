/** The player's account: sign-in, registration, password, recovery codes and honours. */

import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect } from 'preact/hooks';
import { isRecord, type UnknownRecord } from '../../core/loose';
import type { AccountClient } from '../../net/account/accountClient';
import { type AccountService, type Refused, refusalText } from '../../net/account/accountService';
import {
  type AccountRecord,
  isEmail,
  isUsername,
  MIN_PASSWORD_LENGTH,
  readAccountRecord,
} from '../../rules/online/account';
import { AURAS, GLYPHS, TITLES } from '../../rules/online/honours';
import { renownLevel, renownProgress } from '../../rules/online/renown';
import { currentLanguage, numberText, percentText } from '../../text/textManager';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type Agreed, Agreement, NOT_AGREED } from './agreement';
import { useMounted } from './useMounted';
import './onlineWindow.css';

/** Sends one request at a time. Shows a refusal and returns null. */
type Ask = <Granted extends { readonly ok: true }>(
  button: string,
  request: () => Promise<Granted | Refused>,
) => Promise<Granted | null>;

/**
 * 'codes' is the form that asks for new recovery codes, 'code' the screen that shows them. 'in' is
 * the account itself.
 */
type Screen = 'login' | 'register' | 'in' | 'password' | 'recover' | 'codes' | 'code';

/**
 * The one list of input fields. The type `Field` and the empty values are derived from it, so a
 * new field starts here.
 */
const FIELDS = ['handle', 'password', 'oldPassword', 'code', 'newPassword', 'confirm'] as const;
type Field = (typeof FIELDS)[number];
type Values = Readonly<Record<Field, string>> & Agreed;

/**
 * The cast is needed because `Object.fromEntries` forgets which keys it was given.
 */
const EMPTY: Values = {
  ...(Object.fromEntries(FIELDS.map((field) => [field, ''])) as Record<Field, string>),
  ...NOT_AGREED,
};

/**
 * `blurb` and `act` are the ends of text keys. `act` also names the button in `ask`, by which the
 * button shows that its request is running.
 */
interface Form {
  readonly fields: readonly Field[];
  readonly blurb?: string;
  readonly act: string;
  send(service: AccountService, values: Values): Promise<{ readonly ok: true } | Refused>;
}

/**
 * One entry for each screen with inputs. The fields appear in the order given, and `send` turns
 * the values into the service's request. `confirm` is only compared here and is not sent.
 */
const FORMS: Readonly<Record<Exclude<Screen, 'in' | 'code'>, Form>> = {
  login: {
    fields: ['handle', 'password'],
    act: 'signIn',
    send: (service, { handle, password }) => service.ask('signIn', { name: handle, password }),
  },
  register: {
    fields: ['handle', 'newPassword', 'confirm'],
    act: 'createAccount',
    // Registration also sends what the player agreed to, which comes from `Agreement` and not from
    // an input field.
    send: (service, { handle, newPassword, terms, privacy, documents }) =>
      service.ask('register', { name: handle, password: newPassword, terms, privacy, documents }),
  },
  password: {
    fields: ['oldPassword', 'newPassword', 'confirm'],
    blurb: 'password',
    act: 'changePassword',
    send: (service, { oldPassword, newPassword }) =>
      service.ask('changePassword', { old: oldPassword, password: newPassword }),
  },
  recover: {
    fields: ['handle', 'code', 'newPassword', 'confirm'],
    blurb: 'recover',
    act: 'setPassword',
    send: (service, { handle, code, newPassword }) =>
      service.ask('recover', { name: handle, code, password: newPassword }),
  },
  codes: {
    fields: ['password', 'code'],
    blurb: 'codes',
    act: 'makeCodes',
    send: (service, { password, code }) => service.ask('newCodes', { password, code }),
  },
};

/** The text of the first input error; null if the form may be sent. */
export function formFault(screen: keyof typeof FORMS, values: Values): string | null {
  // Checks only the fields that the screen shows, roughly from top to bottom, and stops at the
  // first fault. On 'recover' with a handle but a blank code, the player reads about the code even
  // if the new password is empty too.
  const { fields } = FORMS[screen];
  const asks = (field: Field) => fields.includes(field);
  const { handle, newPassword } = values;
  if (asks('handle') && handle.trim() === '') return t('account.local.handleEmpty');
  // For an e-mail address the service's own message explains why it is refused.
  if (screen === 'register' && !isUsername(handle.trim()) && !isEmail(handle.trim()))
    return t('account.local.handleShape');
  // Passwords are compared as typed, without trimming, because spaces may belong to them.
  if ((asks('password') && values.password === '') || (asks('oldPassword') && values.oldPassword === ''))
    return t('account.local.passwordEmpty');
  if (asks('code') && values.code.trim() === '') return t('account.local.codeEmpty');
  if (asks('newPassword') && newPassword === '') return t('account.local.passwordEmpty');
  // Comes after the check for an empty password, so that this has its own text instead of the one
  // about length.
  if (asks('newPassword') && newPassword.length < MIN_PASSWORD_LENGTH)
    return t('account.local.passwordShort', { min: MIN_PASSWORD_LENGTH });
  // Follows the checks of the new password, so a mismatch is reported only once that password is
  // acceptable by itself.
  if (asks('confirm') && values.confirm !== newPassword) return t('account.local.confirmMismatch');
  if (screen === 'register' && !values.terms) return t('account.local.termsUnticked');
  if (screen === 'register' && !values.privacy) return t('account.local.privacyUnticked');
  return null;
}

/**
 * Lists the fields that may be read on screen. A field added later is therefore hidden like a
 * password unless it is named here.
 */
const isSecret = (field: Field) => field !== 'handle' && field !== 'code';
/**
 * `newPassword` has the same label as `password`; no form shows both.
 */
const LABELS = {
  handle: 'handle',
  password: 'password',
  oldPassword: 'oldPassword',
  code: 'code',
  newPassword: 'password',
  confirm: 'confirm',
} as const satisfies Record<Field, string>;
/**
 * The handle's hint is missing here because it depends on the screen: the card shows it only for
 * registration.
 */
const HINTS: Readonly<Partial<Record<Field, string>>> = { newPassword: 'passwordHint', code: 'codeHint' };

/**
 * Keeps no text of its own: the value comes from the card and every keystroke goes back to it, so
 * clearing the card's values empties the field.
 */
function Input(props: {
  readonly field: Field;
  readonly first: boolean;
  readonly value: string;
  readonly hint: string | null;
  onInput(value: string): void;
}) {
  const { field, first, value, hint, onInput } = props;
  // Shared by both kinds of input. The `id` must match the label's `for`, so that a press on the
  // label focuses the field.
  const common = {
    id: `account-${field}`,
    class: 'choosable field',
    maxLength: 200,
    autocomplete: 'off',
    spellcheck: false,
    'data-first': first ? '' : undefined,
    value,
    onInput: (event: { readonly currentTarget: HTMLInputElement }) => onInput(event.currentTarget.value),
  } as const;
  return (
    <label class="entry-field" for={`account-${field}`}>
      <span>{t(`account.field.${LABELS[field]}`)}</span>
      {isSecret(field) ? <input {...common} type="password" /> : <input {...common} type="text" />}
      {hint && <small>{hint}</small>}
    </label>
  );
}

function Codes({
  codes,
  name,
  onNotice,
}: {
  readonly codes: readonly string[];
  readonly name: string;
  onNotice(text: string): void;
}) {
  // Browsers may refuse access to the clipboard. Both outcomes end in a notice, so the caller need
  // not handle a rejection.
  const copy = () =>
    navigator.clipboard.writeText(codes.join('\n')).then(
      () => onNotice(t('account.codes.copied')),
      () => onNotice(t('account.codes.copyRefused')),
    );
  const save = () => {
    // Keeps letters and digits of any script as well as `_`, `.` and `-`, since other characters
    // may not be allowed in file names. "Ann B/2" becomes "AnnB2-codes.txt".
    const file = `${name.replace(/[^\p{L}\p{N}_.-]/gu, '')}-codes.txt`;
    try {
      // The empty entries give a blank line before the codes and a line break at the end.
      const text = [
        t('account.codes.fileHead', { name }),
        t('account.codes.fileNote'),
        '',
        ...codes,
        '',
      ].join('\n');
      // A link with `download` makes the browser store the text as a file instead of opening it.
      const link = document.createElement('a');
      link.href = URL.createObjectURL(new Blob([text], { type: 'text/plain' }));
      link.download = file;
      link.click();
      // The browser may read the address after the click has returned, so it is released only ten
      // seconds later.
      setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
      onNotice(t('account.codes.saved', { name: file }));
    } catch {
      onNotice(t('account.codes.saveRefused'));
    }
  };
  return (
    <>
      <p class="message">{t('account.card.blurb.code')}</p>
      <ul class="codes">
        {codes.map((code) => (
          <li key={code}>{code}</li>
        ))}
      </ul>
      <div class="prompt">
        <Button onPress={() => void copy()}>{t('account.card.act.copyCodes')}</Button>
        <Button onPress={save}>{t('account.card.act.saveCodes')}</Button>
      </div>
    </>
  );
}

/**
 * Takes minutes, unlike the function of the same name for saves: 45 stays 45 minutes, and 135
 * becomes 2 hours and 15 minutes.
 */
const playedText = (minutes: number): string =>
  minutes < 60
    ? t('account.card.playedMinutes', { m: minutes })
    : t('account.card.playedHours', { h: Math.floor(minutes / 60), m: minutes % 60 });

const dayText = (time: number): string =>
  new Intl.DateTimeFormat(currentLanguage(), { dateStyle: 'long' }).format(time);

/** Duels are shown separately, with the percentage won. */
const ROWS = ['gates', 'hours', 'raids', 'serpents'] as const;

type RecordRow = readonly [label: string, value: ComponentChildren];

const RecordRows = ({ rows }: { readonly rows: readonly RecordRow[] }) => (
  <dl class="record">
    {rows.map(([label, value], at) => (
      // Some rows have no label of their own.
      <div key={at}>
        <dt>{label}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);

/**
 * Builds two tables from the account's record: who it is, and what it has done. The function is
 * only a value, so `Record` in a type still means TypeScript's own.
 */
function Record({ record }: { readonly record: AccountRecord }) {
  const { name, guest, deeds, renown, registeredAt } = record;
  const { duels, duelsWon } = deeds;
  const account: RecordRow[] = [
    guest
      ? [t('account.card.name'), t('account.card.guestName', { name })]
      : [t('account.card.username'), name],
    [t('account.card.kind'), t(guest ? 'account.card.kindGuest' : 'account.card.kindRegistered')],
  ];
  // Without a registration date the row is left out rather than shown empty.
  if (registeredAt !== null) account.push([t('account.card.registered'), dayText(registeredAt)]);
  if (!guest)
    account.push([t('account.card.recoveryCodes'), t('account.card.codesLeft', { n: record.codesLeft })]);
  const rows: RecordRow[] = [
    [t('account.card.characters'), record.characters],
    [t('account.card.played'), playedText(record.minutesPlayed)],
    [t('account.card.silver'), numberText(record.silver)],
    ...ROWS.map((deed): RecordRow => [t(`account.card.${deed}`), deeds[deed]]),
    [t('account.card.duels'), duels],
  ];
  // The first entry is presented as the best, so the order of `renown` matters. With an empty list
  // there is no renown row at all.
  const [best] = renown;
  const whoIs = (who: string) => who || t('account.card.aCharacter');
  if (best) {
    const text = t('account.card.renownWhose', { level: renownLevel(best.xp), name: whoIs(best.name) });
    rows.push([t('account.card.renown'), text]);
  }
  for (const { name: who, xp } of renown) {
    // `percentText` is given a share, so a progress of 40 goes in as 0.4.
    const progress = percentText(renownProgress(xp) / 100);
    rows.push(['', t('account.card.renownRow', { name: whoIs(who), level: renownLevel(xp), progress })]);
  }
  // Without a duel there is no percentage, and the condition avoids a division by zero. 3 won of 8
  // are 37.5, shown as 38.
  if (duels > 0) {
    const percent = Math.round((100 * duelsWon) / duels);
    rows.push(['', t('account.card.duelsWon', { percent })]);
  }
  return (
    <>
      <RecordRows rows={account} />
      <Section title={t('account.card.record')} />
      <RecordRows rows={rows} />
    </>
  );
}

/**
 * `made` and `registers` only set where the card begins and when it closes; without them it is the
 * ordinary account window.
 */
interface CardProps {
  readonly service: AccountClient;
  /** Recovery codes to show at first. */
  readonly made?: readonly string[];
  /** Opened by a guest to register, and closed afterwards. */
  readonly registers?: boolean;
  close(): void;
}

/**
 * One window for all screens. `screen` says which is shown, `turn` changes it, and every request
 * but `load` goes through `ask`. The forms share one set of values.
 */
function AccountCard({ service, made = [], registers = false, close }: CardProps) {
  // `registers` comes before the session, because a guest who registers already has one.
  const first = registers ? 'register' : service.session ? 'in' : 'login';
  // Codes that were handed over are shown before anything else.
  const screen = useSignal<Screen>(made.length > 0 ? 'code' : first);
  const values = useSignal(EMPTY);
  const notice = useNotice();
  // The name of the button whose request is running, empty if none is.
  const busy = useSignal('');
  const codes = useSignal(made);
  const record = useSignal<AccountRecord | null>(null);
  // The honours the account owns, as sent by the service. They stay unchecked here; `Wear` checks
  // each list before use.
  const held = useSignal<UnknownRecord>({});
  const alive = useMounted();

  // The handle is kept, so a player who goes from sign-in to recovery need not type it again. A
  // notice must be set after this call, since it clears the old one.
  const turn = (to: Screen) => {
    // Passwords and codes are cleared on every change of screen.
    values.value = { ...EMPTY, handle: values.value.handle };
    notice.say();
    screen.value = to;
  };
  // Callers take null as a reason to stop: the request was refused, another was still running, or
  // the card is gone. The refusal has been shown by then.
  const ask: Ask = async (button, request) => {
    if (busy.value !== '') return null;
    busy.value = button;
    // A refusal must arrive as an answer, not as a rejected promise, because `busy` is reset only
    // after this line.
    const answer = await request();
    if (!alive.current) {
      // The service sends recovery codes only once, so they are shown even if this card was closed meanwhile.
      const { codes: late }: UnknownRecord = answer;
      if (Array.isArray(late)) showCodes(service, late.map(String));
      return null;
    }
    busy.value = '';
    if (answer.ok) return answer;
    notice.refuse(refusalText(answer));
    // Set directly and not by `turn`, which would clear the refusal just shown.
    if (answer.code === 'auth') screen.value = 'login';
    return null;
  };
  // Does not go through `ask`, so reading the record neither blocks the buttons nor is dropped
  // while another request runs.
  const load = async () => {
    const answer = await service.ask('record');
    if (!alive.current) return;
    if (answer.ok) {
      record.value = readAccountRecord(answer);
      held.value = isRecord(answer['held']) ? answer['held'] : {};
    } else {
      notice.refuse(refusalText(answer));
      // Other refusals stay on this screen. Only without a session is there nothing to show here,
      // so the player must sign in.
      if (!service.session) screen.value = 'login';
    }
  };
  // Reads the record on every arrival at this screen, so it is current after a change of password
  // or new codes. Until the answer comes, an earlier record stays visible.
  useEffect(() => {
    if (screen.value === 'in') void load();
  }, [screen.value]);

  // With no dependencies the cleanup runs only on unmounting. It reads the signals at that moment,
  // so it sees the last screen and the last codes. The timeout lets the closing finish before a
  // window opens again.
  useEffect(
    () => () => {
      // They are sent only once: if the card closes because the player dies or is moved elsewhere, it opens again.
      if (screen.value === 'code') setTimeout(() => showCodes(service, codes.value));
    },
    [],
  );

  // Checks the form, sends it and chooses the next screen from the answer. The screen is passed
  // in, because `screen` may have changed by the time the answer arrives.
  const send = async (from: keyof typeof FORMS) => {
    const fault = formFault(from, values.value);
    // Without a fault this also removes the text of an earlier one.
    notice.refuse(fault ?? '');
    if (fault !== null) return;
    const form = FORMS[from];
    const answer: UnknownRecord | null = await ask(form.act, () => form.send(service, values.value));
    if (!answer) return;
    // Decided by the answer, not by the form: whichever request brings codes, they are shown
    // before anything else happens.
    if (Array.isArray(answer['codes'])) {
      codes.value = answer['codes'].map(String);
      turn('code');
    } else if (from === 'login') close();
    else {
      // After a recovery the player signs in with the new password, and the handle is still filled
      // in. The notice follows `turn`, which would otherwise erase it.
      turn(from === 'recover' ? 'login' : 'in');
      notice.say(
        from === 'recover'
          ? t('account.flow.recoveredLeft', { n: Number(answer['left'] ?? 0) })
          : t('account.flow.passwordChanged'),
      );
      if (from === 'recover') service.forget();
    }
  };
  // `everywhere` is passed on to the service and chooses the closing notice. Only a guest is asked
  // first, and any answer but button 0 keeps the session.
  const signOut = async (everywhere: boolean) => {
    const { session } = service;
    if (session?.guest) {
      const title = t('account.card.act.signOut');
      const buttons = [title, t('keys.cancel')];
      const question = t('account.card.guestLeaves', { name: session.name });
      if ((await messageBox(question, { title, buttons })) !== 0) return;
    }
    if (!(await ask('signingOut', () => service.ask('signOut', { everywhere })))) return;
    // The local session is dropped only once the service has agreed. After a refusal the player
    // stays signed in.
    service.forget();
    turn('login');
    notice.say(t(everywhere ? 'account.flow.signedOutAll' : 'account.flow.signedOut'));
  };

  const at = screen.value;
  const guest = service.session?.guest === true;
  // On these screens going back closes the card. A guest who came to 'register' from the account
  // screen has `registers` false and returns to that screen instead.
  const isLast = at === 'login' || at === 'in' || (registers && at === 'register');
  const back = isLast ? close : () => turn(service.session ? 'in' : 'login');
  // Null unless this very button is waiting for its request, so callers add the usual label with
  // `??`.
  const label = (act: string) =>
    busy.value === act
      ? t(act === 'signingOut' ? 'account.card.act.signingOut' : 'account.card.act.working')
      : null;
  const form = at === 'in' || at === 'code' ? null : FORMS[at];
  // The code screen gets no `onClose`, so it offers no ordinary way back, only the button that
  // confirms the codes were written down.
  return (
    <Window
      title={at === 'register' && guest ? t('account.card.act.giveUsername') : t(`account.card.title.${at}`)}
      subtitle={at === 'code' ? t('account.card.tag.code') : undefined}
      page={at}
      size="small"
      {...(at === 'code' ? {} : { onClose: back })}
      {...(back === close ? {} : { closeLabel: t('account.card.act.back') })}
      footer={
        at === 'code' ? (
          <Button
            main
            first
            onPress={() => {
              // `turn` must come before `close`: if the card closed while still on 'code', its
              // cleanup would open the codes again.
              turn('in');
              if (registers) close();
            }}
          >
            {t('account.card.act.wroteIt')}
          </Button>
        ) : (
          // Visible wherever the player has scrolled to.
          <NoticeLine of={notice} />
        )
      }
    >
      {at === 'code' && (
        <>
          <Codes codes={codes.value} name={service.session?.name ?? ''} onNotice={notice.say} />
          <NoticeLine of={notice} />
        </>
      )}
      {form && at !== 'in' && at !== 'code' && (
        <form
          class="account"
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load the page anew, ending
            // the game.
            event.preventDefault();
            void send(at);
          }}
        >
          {form.blurb && <p>{t(`account.card.blurb.${form.blurb}`)}</p>}
          {at === 'register' && guest && <p>{t('account.card.guestNote')}</p>}
          {form.fields.map((field, place) => (
            <Input
              key={`${at}.${field}`}
              field={field}
              first={place === 0}
              value={values.value[field]}
              hint={
                field === 'handle' && at === 'register'
                  ? t('account.field.handleHint')
                  : HINTS[field]
                    ? t(`account.field.${HINTS[field]}`, { min: MIN_PASSWORD_LENGTH })
                    : null
              }
              onInput={(value) => {
                // A new object each time, because the signal notices only a new value and not a
                // change inside the old one.
                values.value = { ...values.value, [field]: value };
              }}
            />
          ))}
          {at === 'register' && (
            <Agreement
              service={service}
              agreed={values.value}
              onChange={(change) => {
                values.value = { ...values.value, ...change };
              }}
            />
          )}
          <div class="prompt">
            <button type="submit" class="choosable button main" disabled={busy.value !== ''}>
              {label(form.act) ??
                t(`account.card.act.${at === 'register' && guest ? 'giveUsername' : form.act}`)}
            </button>
            {at === 'login' && (
              <>
                <Button onPress={() => turn('register')}>{t('account.card.act.createAccount')}</Button>
                <Button onPress={() => turn('recover')}>{t('account.card.act.lostPassword')}</Button>
              </>
            )}
          </div>
          {at === 'login' && (
            <>
              <Button
                onPress={() =>
                  void ask('guest', () => service.ask('guest')).then((answer) => answer && close())
                }
              >
                {label('guest') ?? t('online.guest')}
              </Button>
              <small>{t('online.guestLimits')}</small>
            </>
          )}
        </form>
      )}
      {at === 'in' && (
        <>
          {record.value ? <Record record={record.value} /> : <p>{t('account.card.title.loading')}</p>}
          <Wear service={service} held={held.value} ask={ask} showMessage={notice.say} />
          {guest ? (
            <ActionRow
              label={t('account.card.act.giveUsername')}
              note={t('account.card.guestNote')}
              onPress={() => turn('register')}
            />
          ) : (
            <>
              <ActionRow label={t('account.card.act.changePassword')} onPress={() => turn('password')} />
              <ActionRow label={t('account.card.act.makeCodes')} onPress={() => turn('codes')} />
            </>
          )}
          <ActionRow
            label={label('signingOut') ?? t('account.card.act.signOut')}
            onPress={() => void signOut(false)}
          />
          {!guest && (
            <ActionRow label={t('account.card.act.signOutAll')} onPress={() => void signOut(true)} />
          )}
        </>
      )}
    </Window>
  );
}

/** The account's glyphs, auras and titles to choose from. */
function Wear(props: {
  readonly service: AccountClient;
  readonly held: UnknownRecord;
  /**
   * The card's own `ask`, so a change of honours waits its turn with the card's other requests and
   * shows refusals in the same place.
   */
  readonly ask: Ask;
  showMessage(text: string): void;
}) {
  const { service, held, ask, showMessage } = props;
  // Held in a signal so that the switches can be redrawn after a change; the session itself
  // belongs to the service.
  const worn = useSignal(service.session);
  // `held` comes unchecked from the service. Anything that is not a list counts as owning nothing.
  const holds = (list: unknown, one: string) => Array.isArray(list) && list.includes(one);
  // Filtering the known glyphs, not the service's list, gives a fixed order and leaves out names
  // the game does not know.
  const glyphs = GLYPHS.filter((glyph) => holds(held['glyphs'], glyph));
  const auras = AURAS.filter((aura) => holds(held['auras'], aura)).map(
    (aura) => [aura, t(`account.aura.${aura}`)] as const,
  );
  const titles = TITLES.filter((title) => holds(held['titles'], title)).map(
    (title) => [title, t(`account.title.${title}`)] as const,
  );
  // The kind becomes the key of the request: an aura switched on is sent as `aura` with its name
  // and `on` true.
  const wear = async (what: 'glyph' | 'aura' | 'title', one: string, on: boolean, told: string) => {
    const answer = await ask('wear', () => service.ask('wear', { [what]: one, on }));
    if (!answer) return;
    // The service takes over the new honours first; only then does its session show what is worn
    // now.
    service.updateHonours(answer);
    worn.value = service.session;
    showMessage(told);
  };
  return (
    <>
      {glyphs.length > 0 && <Section title={t('account.wear.glyphs')} />}
      {glyphs.map((glyph) => {
        // Several glyphs can be shown at once, so this looks in a list. Aura and title below are
        // compared with a single name.
        const on = worn.value?.glyphs.includes(glyph) === true;
        return (
          <SwitchRow
            key={glyph}
            label={t(`account.glyph.${glyph}`)}
            note={t(on ? 'account.wear.glyphShown' : 'account.wear.glyphHidden')}
            on={on}
            onChange={(now) =>
              void wear('glyph', glyph, now, t(now ? 'account.flow.glyphShown' : 'account.flow.glyphHidden'))
            }
          />
        );
      })}
      {(['aura', 'title'] as const).map((what) => {
        const own = what === 'aura' ? auras : titles;
        return (
          <>
            {own.length > 0 && <Section title={t(`account.wear.${what}`)} />}
            {own.map(([one, name]) => {
              const on = worn.value?.[what] === one;
              // Worded for the state after the press, and shown only if the service agrees.
              const told = (now: boolean) =>
                now ? t('account.flow.wearing', { what: name }) : t(`account.flow.${what}Removed`);
              return (
                <SwitchRow
                  key={one}
                  label={on ? name : t('account.wear.wear', { name })}
                  note={on ? t('account.wear.worn') : undefined}
                  on={on}
                  onChange={(now) => void wear(what, one, now, told(now))}
                />
              );
            })}
          </>
        );
      })}
    </>
  );
}

export const showAccountCard = (service: AccountClient, onClose?: () => void): (() => void) =>
  showWindow((close) => <AccountCard service={service} close={close} />, onClose);

/** For a guest who registers while playing. */
export const showRegistration = (service: AccountClient): (() => void) =>
  showWindow((close) => <AccountCard service={service} registers close={close} />);

/** Shows recovery codes that arrived after the card was closed. */
function showCodes(service: AccountClient, made: readonly string[]): void {
  // Opens a fresh card, which begins on the code screen because `made` is not empty. The player
  // did not ask for this window, and `mayComeUnasked` says so to the window stack.
  showWindow((close) => <AccountCard {...{ service, made, close }} />, undefined, { mayComeUnasked: true });
}
