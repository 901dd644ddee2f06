/** The chat at the left of the screen. Enter opens it; the newest lines are visible while it is closed. */

import { chatMatches } from '../../net/relay/chatCommands';
import { type ChatChannel, MAX_LINE_LENGTH } from '../../rules/online/talk';
import { input } from '../../systems/input/input';
import { languageChanged } from '../../systems/language/language';
import { watchSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { onBack } from '../parts/uiKeys';
import { hideNewWindows } from '../parts/windowStack';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import './online.css';

/** Lines kept for scrolling back. */
const MAX_LINES = 200;
const FADE_DELAY_MS = 14_000;
/** The chat counts as scrolled to the end within this many pixels. */
const END_TOLERANCE_PX = 8;

export type ChatTab = ChatChannel | 'local';
const HINTS: Readonly<Partial<Record<ChatTab, string>>> = {
  trade: 'net.chat.tradeHint',
  lfg: 'net.chat.lfgHint',
  lang: 'menu.chat.langNote',
};

export interface ChatEntry {
  readonly tab: ChatTab | null;
  /** Empty for messages from the game. */
  readonly name: string;
  readonly text: string;
  readonly emote?: boolean;
  /** The player's name is mentioned. */
  readonly named?: boolean;
}

interface Line {
  readonly entry: ChatEntry;
  readonly element: HTMLElement;
  readonly words: HTMLElement;
}

/** Marks the matches of a search. Without a match the element is unchanged. */
export function highlightChatMatches(element: HTMLElement, text: string, query: string): HTMLElement {
  const matches = chatMatches(text, query);
  if (matches.length === 0) return element;
  const pieces: HTMLElement[] = [];
  const add = (tag: 'span' | 'mark', from: number, to: number) => {
    if (from === to) return;
    const piece = document.createElement(tag);
    if (tag === 'mark') piece.className = 'corvchat-hit';
    piece.textContent = text.slice(from, to);
    pieces.push(piece);
  };
  let from = 0;
  for (const [begin, end] of matches) {
    add('span', from, begin);
    add('mark', begin, end);
    from = end;
  }
  add('span', from, text.length);
  element.replaceChildren(...pieces);
  return element;
}

export class ChatBox {
  readonly #root = document.createElement('div');
  readonly #log = document.createElement('div');
  readonly #state = document.createElement('div');
  readonly #form = document.createElement('form');
  readonly #tabs = document.createElement('div');
  readonly #search = document.createElement('input');
  readonly #field = document.createElement('input');
  readonly #lines: Line[] = [];
  readonly #stops: (() => void)[];
  #close: (() => void) | null = null;
  #tab: ChatTab = 'local';
  #shown: readonly ChatTab[] = ['local'];

  constructor(
    stage: HTMLElement,
    /** Called with a line that the player sent, and its tab. */
    private readonly said: (line: string, tab: ChatTab) => void,
    /** Opens the choice of channels. */
    private readonly onChannels: () => void,
  ) {
    ensureEnhancedStyle();
    this.#root.className = 'skin chat';
    this.#log.className = 'chat-log';
    this.#log.setAttribute('role', 'log');
    this.#state.className = 'state';
    this.#tabs.className = 'tabs';
    this.#search.className = 'search';
    // Longer lines are truncated before they are sent.
    this.#field.maxLength = MAX_LINE_LENGTH;
    this.#field.enterKeyHint = 'send';
    this.#label();
    const head = document.createElement('div');
    head.className = 'head';
    head.append(this.#tabs, this.#search);
    this.#form.append(head, this.#field);
    this.#root.append(this.#log, this.#state, this.#form);
    stage.append(this.#root);
    this.#form.addEventListener('submit', (event) => event.preventDefault());
    this.#search.addEventListener('input', () => this.#filter());
    this.#search.addEventListener('keydown', (event) => {
      if (event.code !== 'Enter' || event.isComposing) return;
      // Enter is used for the line being written.
      event.preventDefault();
      this.#field.focus();
    });
    this.#field.addEventListener('keydown', (event) => {
      // While an input method composes a word, Enter and Tab only choose it.
      if (event.isComposing) return;
      if (event.key === 'Enter') {
        // Otherwise the world, which has the keys again, would reopen the chat.
        input.markHandled(event);
        this.#speak();
      }
      if (event.code !== 'Tab') return;
      event.preventDefault();
      const at = this.#shown.indexOf(this.#tab) + (event.shiftKey ? -1 : 1);
      this.#choose(this.#shown.at(at % this.#shown.length) ?? 'local');
    });
    this.#stops = [
      input.onPressed('chat', () => this.open()),
      watchSetting('Chat', 'Colours', (on) => this.#log.classList.toggle('plain', !on)),
      languageChanged.on(() => {
        this.#label();
        this.showTabs(this.#shown);
      }),
    ];
    this.showTabs(['local']);
  }

  /** In the player's language. */
  #label(): void {
    for (const [field, key] of [
      [this.#search, 'chat.search'],
      [this.#field, 'chat.say'],
    ] as const) {
      field.placeholder = t(key);
      field.setAttribute('aria-label', t(key));
    }
  }

  #speak(): void {
    const { value } = this.#field;
    this.#field.value = '';
    this.close();
    if (value.trim() !== '') this.said(value, this.#tab);
  }

  open(): void {
    if (this.#close) return;
    const release = input.openWindow();
    const forget = onBack(() => this.close());
    const showWindows = hideNewWindows();
    this.#close = () => {
      forget();
      release();
      showWindows();
    };
    this.#root.classList.add('open');
    this.#toEnd();
    this.#field.focus({ preventScroll: true });
  }

  close(): void {
    if (!this.#close) return;
    this.#search.value = '';
    this.#filter();
    this.#root.classList.remove('open');
    this.#field.blur();
    this.#close();
    this.#close = null;
    this.#toEnd();
  }

  #toEnd(): void {
    this.#log.scrollTop = this.#log.scrollHeight;
  }

  /** The player has scrolled up: new lines must not scroll the log. */
  get #readsOlder(): boolean {
    if (!this.#close) return false;
    const { scrollTop, clientHeight, scrollHeight } = this.#log;
    return scrollTop + clientHeight < scrollHeight - END_TOLERANCE_PX;
  }

  /** Sets the tabs on which the player may write. */
  showTabs(tabs: readonly ChatTab[]): void {
    this.#shown = tabs;
    this.#tabs.replaceChildren(
      ...tabs.map((tab) => {
        const button = document.createElement('button');
        button.type = 'button';
        button.textContent = t(`chat.tab.${tab}`);
        button.dataset['channel'] = tab;
        const hint = HINTS[tab];
        if (hint) button.title = t(hint);
        button.addEventListener('click', () => {
          this.#choose(tab);
          this.#field.focus();
        });
        return button;
      }),
    );
    const channels = document.createElement('button');
    channels.type = 'button';
    channels.textContent = t('net.chat.channels');
    channels.title = t('net.chat.channelsTitle');
    channels.addEventListener('click', () => {
      this.close();
      this.onChannels();
    });
    this.#tabs.append(channels);
    this.#choose(tabs.includes(this.#tab) ? this.#tab : 'local');
  }

  /** Switches to a tab and puts `line` into the input field. */
  turnTo(tab: ChatTab, line = ''): void {
    if (!this.#shown.includes(tab)) return;
    this.#choose(tab);
    this.#field.value = line;
  }

  #choose(tab: ChatTab): void {
    this.#tab = tab;
    this.#field.dataset['channel'] = tab;
    for (const button of this.#tabs.children)
      button.setAttribute('aria-pressed', String((button as HTMLElement).dataset['channel'] === tab));
  }

  /** Shows the state of the connection; an empty text hides it. */
  showState(text: string): void {
    this.#state.textContent = text;
    this.#state.hidden = text === '';
  }

  add(entry: ChatEntry): void {
    const { tab, name, text, emote, named } = entry;
    const element = document.createElement('p');
    if (tab) element.dataset['channel'] = tab;
    element.classList.toggle('aside', name === '');
    element.classList.toggle('named', named === true);
    const words = document.createElement(emote ? 'i' : 'span');
    words.textContent = text;
    if (name !== '') {
      const speaker = document.createElement(emote ? 'i' : 'b');
      speaker.textContent = emote ? `${name} ` : `${name}: `;
      element.append(speaker);
    }
    element.append(words);
    const readsOlder = this.#readsOlder;
    this.#log.append(element);
    const line = { entry, element, words };
    this.#lines.push(line);
    this.#filterLine(line);
    if (this.#lines.length > MAX_LINES) this.#lines.shift()?.element.remove();
    if (!readsOlder) this.#toEnd();
    setTimeout(() => element.classList.add('faded'), FADE_DELAY_MS);
  }

  #filter(): void {
    for (const line of this.#lines) this.#filterLine(line);
  }

  /** Marks the search text. `#trade` shows only the lines of that channel. */
  #filterLine({ entry, element, words }: Line): void {
    const query = this.#search.value.trim().toLowerCase();
    const channel = query.startsWith('#') ? query.slice(1) : '';
    words.textContent = entry.text;
    element.hidden = channel !== '' && !(entry.tab ?? '').startsWith(channel);
    highlightChatMatches(words, entry.text, query);
  }

  end(): void {
    this.close();
    for (const stop of this.#stops) stop();
    this.#root.remove();
  }
}
