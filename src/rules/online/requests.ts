/**
 * Requests to the service of the shared world, one row each. The game and the service read the same rows, so a request
 * that has no answer, or a field that nobody sends, does not compile.
 */

import * as v from 'valibot';
import { line, text } from '../../core/schema';
import { isPeerId } from './frames';

export type Right =
  | 'anyone'
  /** An account that is signed in, guests too. */
  | 'account'
  /** An account with a name and a password. */
  | 'member'
  /** The account that the character belongs to. */
  | 'character'
  /** The device that plays the character now. What a character owns changes through no other. */
  | 'player';

interface About {
  /** Names of the answer's fields. */
  readonly reply: readonly string[];
  /** Carried out once: a repeat gets the answer of the first try. */
  readonly once?: true;
  /** What the character owns decides the answer: the game saves first. */
  readonly weighsGoods?: true;
  /** Counts against a limit of its own for the address: guessed passwords, or new accounts. */
  readonly limit?: 'guess' | 'newcomer';
  /** The body holds a save, which may have megabytes. */
  readonly holdsSave?: true;
}
export type Row = About &
  (
    | { readonly by: 'anyone' | 'account' | 'member'; readonly body: v.GenericSchema }
    | {
        readonly by: 'character' | 'player';
        readonly body: v.GenericSchema<unknown, { readonly character: string } | { readonly id: string }>;
      }
  );

const id = v.custom<string>(isPeerId);
/** The body of a character's request. */
const own = <const E extends v.ObjectEntries>(entries: E) => v.object({ character: id, ...entries });

/** Limits of texts are generous: the answer says itself what is too long, in words for the player. */
const WORDS = 10_000;

export const REQUESTS = {
  // --- Letters
  letters: { by: 'character', body: own({}), reply: ['letters'] },
  sendLetter: {
    by: 'player',
    body: own({ to: line(WORDS), subject: line(WORDS), body: text(WORDS) }),
    once: true,
    reply: [],
  },
  openLetter: { by: 'player', body: own({ letter: id }), once: true, reply: [] },
  burnLetter: { by: 'player', body: own({ letter: id }), once: true, reply: [] },
  report: {
    by: 'player',
    body: own({ who: id, subject: line(WORDS), body: text(WORDS) }),
    once: true,
    reply: [],
  },
} as const satisfies Readonly<Record<string, Row>>;

type Rows = typeof REQUESTS;
export type RequestName = keyof Rows;
export type RightTo<N extends RequestName> = Rows[N]['by'];
export type Body<N extends RequestName> = v.InferOutput<Rows[N]['body']>;
export type ReplyField<N extends RequestName> = Rows[N]['reply'][number];
