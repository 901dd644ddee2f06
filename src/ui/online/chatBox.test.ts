/*
 * Tests the chat box without a browser: a fake `document` records every element it creates in
 * `made`, and the tests look there for the parts they need, since the box keeps its elements
 * private. The last test needs no elements and runs the help splitter over the string tables.
 */
import { afterAll, expect, it, vi } from 'vitest';
import { normalizeChatText } from '../../rules/online/talk';
import { readStringTable } from '../../text/stringTable';
import { ChatBox } from './chatBox';
import { splitHelp } from './chatHelp';

vi.mock('../skin/enhancedStyle', () => ({ ensureEnhancedStyle: () => {} }));

class FakeElement {
  className = '';
  hidden = false;
  value = '';
  maxLength = Infinity;
  textContent = '';
  readonly dataset = {};
  readonly classList = { add: () => {}, remove: () => {}, toggle: () => {} };
  readonly on: Record<string, () => void> = {};
  children: FakeElement[] = [];
  append(...more: FakeElement[]) {
    this.children.push(...more);
  }
  replaceChildren(...all: FakeElement[]) {
    this.children = all;
  }
  addEventListener(event: string, listener: () => void) {
    this.on[event] = listener;
  }
  setAttribute() {}
}
/**
 * Shared by the tests and not emptied between them, so `find` returns the search field of the
 * first chat built.
 */
const made: FakeElement[] = [];
vi.stubGlobal('document', {
  createElement() {
    made.push(new FakeElement());
    return made.at(-1);
  },
});
afterAll(() => vi.unstubAllGlobals());

it('a search also applies to lines that arrive after it', () => {
  const chat = new ChatBox(new FakeElement() as unknown as HTMLElement, vi.fn(), vi.fn());
  const search = made.find(({ className }) => className === 'search')!;
  const shown = (tab: 'trade' | 'region') => {
    chat.add({ tab, name: '', text: 'Oats' });
    // A line without a name has one child, its words. The words element has none, so the search
    // from the end stops at the newest line.
    return !made.findLast(({ children }) => children.length === 1)!.hidden;
  };
  // No input event is fired, so only the filtering inside `add` can hide the line.
  search.value = '#trade';
  expect([shown('region'), shown('trade')]).toEqual([false, true]);
});

it('the input field has the maximum length of a chat line', () => {
  new ChatBox(new FakeElement() as unknown as HTMLElement, vi.fn(), vi.fn());
  // Elements without a limit stay at Infinity, which leaves the field's own limit as the minimum.
  const longest = Math.min(...made.map(({ maxLength }) => maxLength));
  expect(normalizeChatText('a'.repeat(longest))).toHaveLength(longest);
});

const tables = import.meta.glob<string>('../../../data/strings/*.csv', {
  query: '?raw',
  import: 'default',
  eager: true,
});

it('the help window separates commands from explanations in every language', () => {
  const commands = Object.values(tables).map(
    (csv) => splitHelp(readStringTable(csv).get('chat.help.point')!)[0],
  );
  // A table whose separator is not recognised would yield an empty command, and the set would gain
  // a second member.
  expect(new Set(commands)).toEqual(new Set(['/point']));
});
