/** The game's words for what is drawn by components: they are drawn anew when the language changes. */

import { signal } from '@preact/signals';
import { languageChanged } from '../systems/language/language';
import { type MessageArgs, t as text } from '../text/textManager';

const language = signal({});
languageChanged.on(() => {
  language.value = {};
});

export function t(key: string, args?: MessageArgs): string {
  // Reading it makes the component that asks depend on it.
  void language.value;
  return text(key, args);
}
