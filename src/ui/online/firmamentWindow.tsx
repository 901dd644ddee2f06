/** The star chart: stars that are lit, those that can be lit next, and their bonuses. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { numberOf } from '../../core/loose';
import { type AccountService, refusalText } from '../../net/account/accountService';
import {
  firmamentBuildCode,
  STARS,
  type Star,
  starOf,
  starRefusal,
  starsAt,
  starsOfCode,
} from '../../rules/online/firmamentBook';
import { labelled } from '../../text/compose';
import { attributeName } from '../character/characterWords';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { useMounted } from './useMounted';
import './firmament.css';

/**
 * Draws the chart from the service's answers and sends the player's changes back to it. On mount
 * the window asks once for the lit stars and the renown, and until that answer arrives the sky is
 * null and a press on a star does nothing. Each change goes through one function that takes the
 * new set from the reply instead of working it out here, then hands it to the host through shine.
 * The rules of the book decide locally which stars look open, so most refusals need no request.
 */
export interface FirmamentHost {
  readonly service: AccountService;
  readonly character: string;
  /** Called with the new set of lit stars. */
  shine(lit: readonly string[]): void;
}

interface Sky {
  readonly lit: readonly string[];
  readonly renown: number;
}

/**
 * The field comes from a reply and may be anything: a value that is no array gives an empty list,
 * and keys the book does not know are dropped. The order is kept, because the first lit star
 * becomes the start of the build code.
 */
export const starsOf = ({ stars }: { readonly stars: unknown }): readonly string[] =>
  Array.isArray(stars) ? stars.filter((key) => starOf(key)) : [];

/** Text keys for the service's error codes. */
const FAILS: Readonly<Record<string, string>> = {
  auth: 'session',
  offline: 'offline',
  maintenance: 'offline',
  firmClosed: 'closed',
  notFound: 'missing',
};
/**
 * Codes without an entry in FAILS use the text for "other" and still pass the code along as its
 * reason. For example, "maintenance" reads the key firm.readFail.offline.
 */
const failText = ({ code }: { readonly code: string }): string =>
  t(`firm.readFail.${FAILS[code] ?? 'other'}`, { why: code });

const signName = ({ sign }: Star): string => t(`firm.sign.${sign}`);
const giftText = ({ attribute, points }: Star): string =>
  t('firm.gives', { attribute: attributeName(attribute), points });

function Firmament({ host, close }: { readonly host: FirmamentHost; close(): void }) {
  const { service, character, shine } = host;
  const sky = useSignal<Sky | null>(null);
  const notice = useNotice();
  // The star described beside the chart. It follows the focus and begins with the first star, the
  // same one that carries data-first.
  const seen = useSignal<Star>(STARS[0]!);
  /** A friend's star code that is being previewed. */
  const theirs = useSignal<string | null>(null);
  const alive = useMounted();

  // Runs once, when the window opens. An answer that arrives after the window has closed is
  // dropped before it touches the state.
  useEffect(() => {
    void service.ask('stars', { character }).then((answer) => {
      if (!alive.current) return;
      if (answer.ok) sky.value = { lit: starsOf(answer), renown: numberOf(answer['renown'], 1) };
      else notice.refuse(failText(answer));
    });
  }, []);
  // The host is told before the check for a closed window, since a granted change holds even if
  // nobody is looking at the chart any more. Moving that line below the check would leave the host
  // with the old stars.
  const change = async (request: 'lightStar' | 'putOutStars', star = '') => {
    const answer = await service.ask(request, { character, star });
    if (answer.ok) shine(starsOf(answer));
    if (!alive.current || !sky.value) return;
    if (answer.ok) sky.value = { ...sky.value, lit: starsOf(answer) };
    // A granted change passes an empty text, so that an earlier refusal does not stay in the
    // footer.
    notice.refuse(answer.ok ? '' : refusalText(answer));
  };
  const putOut = async () => {
    const buttons = [t('firm.putOut'), t('keys.cancel')];
    // The message box answers with the index of the pressed button: 0 is the first one, which puts
    // the stars out, and any other result changes nothing.
    if ((await messageBox(t('firm.putOutAsk'), { title: t('firm.putOut'), buttons })) === 0)
      await change('putOutStars');
  };

  const { lit, renown } = sky.value ?? { lit: [], renown: 1 };
  // With room for 5 stars at this renown and 2 of them lit, 3 are left.
  const left = starsAt(renown) - lit.length;
  const code = firmamentBuildCode({ start: lit[0] ?? null, keys: lit.slice(1) });
  // A code that cannot be read, such as one half typed, marks no stars. A readable one only adds a
  // class to its stars; it lights nothing.
  const shown = starsOfCode(theirs.value ?? '') ?? [];
  // The test for lit stars comes first, so the rules are asked only about the others. No refusal
  // means open, and any refusal means dark.
  const stateOf = ({ key }: Star) =>
    lit.includes(key) ? 'lit' : starRefusal(lit, key, renown) === null ? 'open' : 'dark';
  const press = (star: Star) => {
    const refusal = starRefusal(lit, star.key, renown);
    // Lit stars and presses before the first answer end here silently. Only a star that could not
    // be lit gets a refusal text.
    if (lit.includes(star.key) || !sky.value) return;
    if (refusal) notice.refuse(t(`account.refusal.${refusal}`));
    else void change('lightStar', star.key);
  };
  return (
    <Window
      title={t('pause.door.firmament')}
      size="large"
      action="firmament"
      onClose={close}
      footer={
        <>
          {lit.length > 0 && <Button onPress={() => void putOut()}>{t('firm.putOut')}</Button>}
          <NoticeLine of={notice} or={sky.value ? t('firm.left', { n: left, renown }) : ''} />
        </>
      }
    >
      <div class="firmament">
        <div class="sky">
          <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
            {STARS.map((star) => {
              // Each line joins a star to the one it comes after and takes the state of the later
              // star. Stars without a known predecessor have no line.
              const from = starOf(star.after ?? '');
              if (!from) return null;
              // The coordinates are percentages. The drawing's box is 100 by 100 and stretches
              // with the sky, so x = 25 falls on the same place as the button's left of 25%.
              const line = { x1: from.x, y1: from.y, x2: star.x, y2: star.y };
              return <line key={star.key} {...line} class={stateOf(star)} />;
            })}
          </svg>
          {STARS.map((star, place) => (
            <button
              key={star.key}
              type="button"
              class={`choosable star ${stateOf(star)}${shown.includes(star.key) ? ' theirs' : ''}`}
              style={{ left: `${star.x}%`, top: `${star.y}%` }}
              aria-label={labelled(signName(star), giftText(star))}
              aria-pressed={lit.includes(star.key)}
              data-first={place === 0 ? '' : undefined}
              data-tells=""
              onFocus={() => (seen.value = star)}
              onClick={() => press(star)}
            />
          ))}
        </div>
        <div class="about">
          <h3>{signName(seen.value)}</h3>
          <p>{giftText(seen.value)}</p>
          <p>{t(`firm.state.${stateOf(seen.value)}`)}</p>
          <p class="note">{t('firm.how')}</p>
          <input
            class="choosable field"
            maxLength={40}
            spellcheck={false}
            aria-label={t('firm.code')}
            placeholder={t('firm.code')}
            value={theirs.value ?? code ?? ''}
            onInput={(event) => (theirs.value = event.currentTarget.value)}
          />
          <p class="note">{t('firm.codeWhy')}</p>
        </div>
      </div>
    </Window>
  );
}

export const showFirmament = (host: FirmamentHost): (() => void) =>
  showWindow((close) => <Firmament host={host} close={close} />);
