/** Ties the game's words to what shows them: a component that asks for a text is drawn anew when the language changes. */

import { effect, signal } from '@preact/signals';
import { languageChanged } from '../systems/language/language';
import { onTextAsked } from '../text/textManager';

export { t } from '../text/textManager';

const language = signal({});
languageChanged.on(() => {
  language.value = {};
});
onTextAsked(() => void language.value);

/** For what is written by hand: writes now and after every change of the language, until the answer is called. */
export const inEveryLanguage = (write: () => void): (() => void) => effect(write);
