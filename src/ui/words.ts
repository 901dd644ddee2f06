/** Connects texts with the UI: a component that looks up a text is redrawn when the language changes. */

import { effect, signal } from '@preact/signals';
import { Component } from 'preact';
import { languageChanged } from '../systems/language/language';
import { onTextLookup } from '../text/textManager';

export { t } from '../text/textManager';

const language = signal({});
languageChanged.on(() => {
  language.value = {};
});
onTextLookup(() => void language.value);
/**
 * Components are redrawn with their parent. The signals library skips those that use a signal, as every text does, and have
 * the same props as before: but items, characters and settings change in place.
 */
Component.prototype.shouldComponentUpdate = () => true;

/**
 * For text written directly to elements: runs `write` now and after every change of language. Returns the
 * unsubscribe function.
 */
export const inEveryLanguage = (write: () => void): (() => void) => effect(write);
