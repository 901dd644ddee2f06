/** Names letters after their writers, as a player may carry many. */

import { templateNamed } from '../../rules/items/templates';
import { LETTER_FROM } from '../../rules/tableNames';
import type { ItemDeclaration } from '../script/definition';
import { fillText } from './macros';
import type { Quest } from './quest';
import type { ItemResource } from './resources';

const LETTER = templateNamed('Letter').index;
/** Signatures are indented further than the text. */
const SIGNATURE = /^\s{2,}\S/;
/** Longer signatures are not names. */
const MAX_NAME = 34;

/** The signature of a message: the quest's person in its last two lines, otherwise the words up to a comma. */
function writerOf(quest: Quest, message: number): string | null {
  const [letter = []] = quest.getMessage(message) ?? [];
  const signature = letter.filter(({ text }) => SIGNATURE.test(text)).slice(-2);
  if (signature.length === 0) return null;
  const { text, named } = fillText(signature, quest);
  for (const symbol of named) {
    const writer = quest.getPerson(symbol) ?? quest.getFoe(symbol);
    if (writer) return writer.name;
  }
  const [words = ''] = (text.lines.at(-1)?.text ?? '').trim().split(',');
  const name = words.replace(/^Your (old |friend )*/, '');
  return name.length > MAX_NAME
    ? null
    : name.replace(/^(The|An?|Somebody|Those) /, (word) => word.toLowerCase());
}

export const isLetter = (item: ItemResource | undefined): item is ItemResource =>
  item?.record.templateIndex === LETTER;

/** Names an item that is a letter without a title in its script. */
export function nameLetter(quest: Quest, { symbol, title, used }: ItemDeclaration): void {
  const item = quest.getItem(symbol);
  if (!isLetter(item) || title) return;
  const name = writerOf(quest, used);
  if (name) item.record.name = LETTER_FROM + name;
}
