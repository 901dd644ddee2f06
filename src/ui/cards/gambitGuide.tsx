/** The rules and terms of the army game. */

import { useSignal } from '@preact/signals';
import { MAX_UNITS, OWN_ARMY, RANGED_SURCHARGE } from '../../rules/cards/gambit/army';
import { ACTIONS, BLOW, HAZARD_ROUNDS, HAZARDS, HEALS, MOVE, RANGE } from '../../rules/cards/gambit/battle';
import { IDLE_TURNS, TURN_SECONDS } from '../../rules/online/tables';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { STAKES } from './gambitSetup';
import '../journal/journal.css';

/**
 * The sections of the rules page in reading order, by kind of opponent. Each id completes two text
 * keys, for the head and the body, so a new id needs both texts.
 */
const PARTS = {
  regular: ['regular', 'stake', 'army', 'turn', 'strike', 'ground', 'win'],
  players: ['rarezi', 'rareziFun', 'rareziGold', 'army', 'turn', 'strike', 'ground', 'win'],
} as const;
/**
 * Also indexes `OPENING`, so both tables need the same kinds of opponent.
 */
type Against = keyof typeof PARTS;

/** Terms that are explained first, by the kind of opponent. */
const OPENING = {
  regular: ['regular', 'tier', 'blunder', 'leastStake', 'stake', 'forFun', 'forfeit'],
  players: ['ready', 'clock', 'stake', 'pot', 'forFun', 'forfeit', 'rated', 'season', 'grandmaster'],
} as const;

/** Terms of every game, in the order in which players meet them. */
const TERMS = [
  'army',
  'points',
  'autofill',
  'level',
  'health',
  'attack',
  'melee',
  'ranged',
  'king',
  'crown',
  'layout',
  'ground',
  'round',
  'action',
  'move',
  'reach',
  'range',
  'potion',
  'warning',
  'hazard',
  'fallen',
] as const;

/** Stakes in gold for games between players. */
export const PLAYERS_STAKES = [25, 100, 500] as const;

/**
 * Rounds because a share times 100 may miss the whole number: 0.29 gives 28.999999999999996, shown
 * as 29.
 */
const percent = (share: number) => Math.round(share * 100);
/**
 * Values for the placeholders in the guide's texts, worked out once on loading. Most come from the
 * constants of the rules, so the guide follows when those change. `HAZARDS` is spread last, so a
 * key of the same name there would replace one above.
 */
const FIGURES = {
  s: TURN_SECONDS,
  idle: IDLE_TURNS,
  stakes: PLAYERS_STAKES.join(' / '),
  a: STAKES[0],
  b: STAKES[1],
  c: STAKES[2],
  pay: 2,
  units: MAX_UNITS,
  points: OWN_ARMY.points,
  potions: OWN_ARMY.potions,
  pct: percent(RANGED_SURCHARGE),
  actions: ACTIONS,
  move: MOVE,
  heal: HEALS,
  range: RANGE,
  low: percent(BLOW[0]),
  high: percent(BLOW[1]),
  every: HAZARD_ROUNDS,
  ...HAZARDS,
};

/**
 * Both pages are turned into the same pairs of head and body, so one piece of markup draws either.
 * The head is also the key of its section, so heads within a page have to differ.
 */
function Guide({ close, against }: { close(): void; readonly against: Against }) {
  const page = useSignal<'rules' | 'words'>('rules');
  // The glossary puts the terms for this kind of opponent before those of every game. The bodies
  // get all the figures, whichever of them a text uses.
  const entries =
    page.value === 'rules'
      ? PARTS[against].map(
          (part) =>
            [
              t(`cards.kingsGambit.guide.${part}.head`),
              t(`cards.kingsGambit.guide.${part}.body`, FIGURES),
            ] as const,
        )
      : [...OPENING[against], ...TERMS].map(
          (term) =>
            [
              t(`cards.kingsGambit.words.${term}.term`),
              t(`cards.kingsGambit.words.${term}.meaning`, FIGURES),
            ] as const,
        );
  return (
    <Window
      title={t('tutorials.kingsGambit.title')}
      onClose={close}
      tabs={{
        list: [
          { id: 'rules', label: t('cards.kingsGambit.head.guide') },
          { id: 'words', label: t('cards.kingsGambit.head.words') },
        ],
        active: page.value,
        // Setting the signal is enough to redraw, as `Guide` reads its value while drawing.
        onSelect: (id) => (page.value = id),
      }}
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse scrolls it by keys */}
      <article class="book" tabIndex={0} data-first="">
        {entries.map(([head, body]) => (
          <section key={head} class="quest">
            <h3>{head}</h3>
            <p>{body}</p>
          </section>
        ))}
      </article>
    </Window>
  );
}

/**
 * Passes on the function that `showWindow` returns. Without an argument it explains the game
 * against the regulars.
 */
export const showGambitGuide = (against: Against = 'regular'): (() => void) =>
  showWindow((close) => <Guide close={close} against={against} />);
