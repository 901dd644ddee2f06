/** What people answer when the player asks for news. */

import type { RandomSource } from '../../core/random';
import { wordingsOf } from '../../text/textManager';
import type { Repertoire } from './repertoire';
import type { Voice } from './voices';

/** Chances that the first piece of news is about the region, or about what the player did here. */
const EVENT_FIRST = 0.25;
const DEED_FIRST = 0.2;
/** The latter while people talk about a killing. */
const KILLING_FIRST = 0.7;
/** Chance that small talk is about the speaker's own trade. */
const OWN_TRADE = 0.6;

/** Voices whose small talk is always about their own life. */
const OWN_LIFE_ONLY: readonly Voice[] = ['child', 'noble'];

export interface NewsSources {
  readonly voice: Voice;
  /** Events of the region. Only those that are told are taken. */
  readonly events: Iterator<string, unknown>;
  readonly deeds: Iterator<string, unknown>;
  /** The latest deed is a killing of the last days. */
  readonly isShaken: boolean;
  /** The text of a key. */
  readonly text: (key: string) => string;
}

/** Endless. Events and small talk take turns, so that who asks twice hears of both. */
export function* newsOf(
  { voice, events, deeds, isShaken, text }: NewsSources,
  repertoire: Repertoire,
  random: RandomSource,
): Generator<string, never> {
  const small = () => {
    const isOwn = OWN_LIFE_ONLY.includes(voice) || random() < OWN_TRADE;
    const lines = wordingsOf(`talk.rumour.${isOwn ? voice : 'any'}`);
    return text(repertoire.choose(lines, random) ?? '');
  };
  /** What others have told lately is no news. */
  const next = (source: Iterator<string, unknown>) => {
    for (let told = source.next(); !told.done; told = source.next())
      if (repertoire.isNew(told.value)) return told.value;
    return null;
  };
  const roll = random();
  const first =
    roll < EVENT_FIRST
      ? next(events)
      : roll < EVENT_FIRST + (isShaken ? KILLING_FIRST : DEED_FIRST)
        ? next(deeds)
        : null;
  yield first ?? small();
  while (true) {
    yield next(events) ?? next(deeds) ?? small();
    yield small();
  }
}
