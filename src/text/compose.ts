/** Puts whole texts together as the language does. The parts of one sentence belong in one row of the string tables. */

import { currentLanguage, t } from './textManager';

/** "Tier: 3". */
export const labelled = (label: string, text: string | number): string => t('text.labelled', { label, text });

/** "Anna, level 3". */
export const withMore = (name: string, more: string): string => t('text.with', { name, more });

/** "2 of 4 worn (asleep)". */
export const withNote = (text: string, note: string): string => t('text.aside', { text, note });

export const quoted = (text: string): string => t('text.quoted', { text });

/** Greek asks with a semicolon, French has a space before the closing quotation mark, and Danish closes with `«`. */
const HAS_END_MARK = /[.!?;…。！？]["'”’»«“」』)）\s]*$|^[(（][^()（）]*[)）]$/u;

/**
 * Sentences in a row. Empty ones are left out, and those without an end mark get a full stop, unless they are in
 * brackets.
 */
export const sentences = (...texts: readonly (string | false | null | undefined)[]): string =>
  texts
    .flatMap((text) => text || [])
    .map((text) => (HAS_END_MARK.test(text) ? text : t('text.sentence', { text })))
    .reduce((text, next) => (text === '' ? next : t('text.then', { text, next })), '');

/** The sentences of a text, which other scripts begin and end with other signs. */
export const splitSentences = (text: string): string[] =>
  Array.from(
    new Intl.Segmenter(currentLanguage(), { granularity: 'sentence' }).segment(text),
    ({ segment }) => segment.trim(),
  );

/** From the smallest place to the largest: "The Silver Bell, Corvelline". Empty ones are left out. */
export const addressText = (...places: readonly string[]): string =>
  places
    .filter((place) => place !== '')
    .reduceRight((place, name) => (place === '' ? name : t('place.in', { name, place })), '');
