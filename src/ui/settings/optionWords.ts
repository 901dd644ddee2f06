/**
 * Where the words of an option stand. Texts of options are kept in two manners: `options.video.grass.name` with `.note`,
 * and `menu.touch.stick` with `menu.touch.stickNote`; features have a `.title` for their name.
 */

import type { Json } from '../../core/saveSection';
import { hasText, type MessageArgs } from '../../text/textManager';

const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1);
const upperFirst = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

export function optionTexts(section: string, option: string): string {
  const name = `${lowerFirst(section)}.${lowerFirst(option)}`;
  return hasText(`menu.${name}`) ? `menu.${name}` : `options.${name}`;
}

/** The keys of an option's label, and of its note if it has one. Some notes tell of the value that is set. */
export function optionWords(
  texts: string,
  value?: Json,
): { readonly label: string; readonly note: string | undefined } {
  const label = [`${texts}.name`, `${texts}.title`].find(hasText) ?? texts;
  const ofValue =
    typeof value === 'boolean' ? texts + (value ? 'On' : 'Off') : `${texts}${upperFirst(String(value))}Note`;
  return { label, note: [`${texts}.note`, `${texts}Note`, ofValue].find(hasText) };
}

/** The text of one of the values of a mod's setting. */
export const modChoiceKey = (mod: string, value: string): string =>
  [`mods.${mod}.option.${value}`, `mods.${mod}.skin.${value}`].find(hasText) ?? `mods.${mod}.option.${value}`;

/** The text of one of an option's values. A word may end in a number, which its text then tells: `nearest50`. */
export function choiceWords(
  texts: string,
  value: string,
): { readonly key: string; readonly args?: MessageArgs } {
  const family = texts.slice(0, texts.lastIndexOf('.'));
  const [, word = value, number] = /^([a-z]+)(\d+)$/i.exec(value) ?? [];
  const places = [
    `${texts}.${word}`,
    texts + upperFirst(word),
    `${family}.${word}`,
    `menu.toggle.${word}`,
    `keys.action.${word}`,
  ];
  const key = places.find(hasText) ?? places[0]!;
  return number === undefined ? { key } : { key, args: { n: Number(number), m: Number(number) } };
}
