/** Connects the chat window with the relay: shows received lines, and carries out what the player types. */

import type { UnknownRecord } from '../../core/loose';
import { CHAT_HELP, type ChatWish, readChatLine } from '../../net/relay/chatCommands';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { type ReceivedLine, type ReceivedRoll, rollSum } from '../../rules/online/frames';
import { type ChatChannel, JOINED_CHANNELS, type JoinedChannel } from '../../rules/online/talk';
import { readSetting, watchSetting, writeSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { ChatBox, type ChatTab } from '../../ui/online/chatBox';
import { showChatHelp } from '../../ui/online/chatHelp';
import { pickFromList } from '../../ui/parts/pickFromList';
import { playUiSound } from '../../ui/skin/uiSounds';
import type { Fellowship } from './party/fellowship';
import type { Strangers } from './strangers';

/** Texts for notices of the relay. */
const NOTICE_TEXTS: Readonly<Partial<Record<string, string>>> = {
  muted: 'net.mod.muted',
  mutedLater: 'net.mod.mutedLater',
  notModerator: 'account.refusal.notModerator',
  protected: 'account.refusal.protected',
  notDeveloper: 'account.refusal.notDeveloper',
  unmuted: 'net.mod.unmuted',
  nobody: 'net.mod.nobody',
  mutedFor: 'net.mod.mutedFor',
  newGuest: 'net.mod.newGuest',
  report: 'net.mod.report',
  chatAgain: 'net.mod.chatAgain',
  build: 'net.update.build',
  relayClosing: 'net.update.relayClosing',
  relayRestart: 'net.update.relayRestart',
};

/** Settings that store the joined channels, so that the player is in them again next time. */
const OPTION_OF = { trade: 'Trade', lfg: 'Lfg' } as const satisfies Record<JoinedChannel, string>;

/** For commands without a name, if no player is in view. */
const HELP_FOR = {
  invite: 'chat.help.party',
  ignore: 'chat.help.peace',
  report: 'chat.help.report',
} as const;

/** The relay sends the language channel to everybody, so the game hides it if the player has not chosen it. */
const isOff = (channel: ChatChannel | null): boolean =>
  channel === 'lang' && !readSetting('Chat', 'Language');

/**
 * The wish to write a line, with its text, its channel and whether it is an emote.
 */
type Say = Extract<ChatWish, { do: 'say' }>;

export interface ChatDeps {
  readonly ownName: string;
  readonly fellowship: Pick<Fellowship, 'party' | 'journeyCommand'>;
  readonly strangers: Strangers;
  /** Points out to others what the player looks at. Returns false where this is not possible. */
  point(): boolean;
  /** Name of the player in front of the camera, or an empty text. */
  aimed(): string;
}

/**
 * Keeps the window, the settings and the relay in agreement about channels. A channel that the
 * player asks for waits in `#opening` until the relay's notice moves it to `#joined`, and only
 * then do its tab and setting change. A setting changed elsewhere takes the shorter way through
 * `#apply`.
 */
export class Chat {
  readonly #box: ChatBox;
  /**
   * Channels whose tabs are shown, and which are joined again after each new connection.
   */
  readonly #joined = new Set<JoinedChannel>();
  /**
   * Channels for which a request to join was sent, but whose notice has not come yet.
   */
  readonly #opening = new Set<JoinedChannel>();
  /** Lines that the player wrote to a channel before joining it. */
  readonly #unsaid = new Map<JoinedChannel, string>();
  /**
   * Whether the guild's tab was shown last. The client's `changed` event then redraws the tabs
   * only if this differs.
   */
  #hasGuild = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly client: RareziSessionClient,
    stage: HTMLElement,
    private readonly deps: ChatDeps,
  ) {
    const { ownName, fellowship } = deps;
    // The window gives 'local' as the name of a tab, but the parser gets null for it, as lines
    // without a channel have null everywhere else.
    this.#box = new ChatBox(
      stage,
      (line, tab) => this.#act(readChatLine(line, tab === 'local' ? null : tab), tab),
      () => this.#chooseChannels(),
    );
    const { party } = fellowship;
    const hear = ({ name, text, channel, emote, from }: ReceivedLine) => {
      if (isOff(channel)) return;
      // A line names the player if it contains @ and their name, in upper or lower case. The
      // player's own lines do not count, or they would ring the bell for themselves.
      const named = from !== client.id && text.toLowerCase().includes(`@${ownName.toLowerCase()}`);
      this.#box.add({ tab: channel ?? 'local', name, text, emote, named });
      if (named && readSetting('Chat', 'Ping')) playUiSound('CoinsDrop');
    };
    const hearRoll = ({ name, channel, dice, n, m, k }: ReceivedRoll) => {
      if (isOff(channel)) return;
      // A negative number brings its own sign. With n 2 and m 6, a k of 3 gives '2d6+3', -1 gives
      // '2d6-1', and 0 gives '2d6'.
      const added = k === 0 ? '' : k > 0 ? `+${k}` : String(k);
      const args = { name, dice: `${n}d${m}${added}`, faces: dice.join(' '), sum: rollSum({ dice, k }) };
      this.#box.add({ tab: channel ?? 'local', name: '', text: t('chat.rolled', args) });
    };
    // Every subscription returns its own undo function, and `end` calls them all. A new one
    // belongs in this list, or it would outlive the window.
    this.#undo = [
      client.line.on(hear),
      party.line.line.on(hear),
      client.rolled.on(hearRoll),
      party.line.rolled.on(hearRoll),
      party.changed.on(() => this.#showTabs()),
      client.changed.on(() => {
        if (client.guildOk !== this.#hasGuild) this.#showTabs();
      }),
      ...JOINED_CHANNELS.map((id) =>
        watchSetting('Chat', OPTION_OF[id], (on) => on !== this.#joined.has(id) && this.#apply(id, on)),
      ),
      watchSetting('Chat', 'Language', () => this.#showTabs()),
      client.notice.on((kind, args) => this.#receiveNotice(kind, args)),
      // Other notices also come over the first connection.
      party.line.notice.on((kind, args) => {
        if (kind === 'mutedFor') this.#receiveNotice(kind, args);
      }),
      // The relay forgets the joined channels when a player leaves a room.
      client.welcomed.on(() => {
        // Includes channels still being opened, as their request may have been lost with the old
        // connection.
        for (const id of [...this.#joined, ...this.#opening]) client.joinChannel(id, true);
      }),
    ];
    this.#showTabs();
  }

  showState(text: string): void {
    this.#box.showState(text);
  }

  tell(text: string): void {
    this.#box.add({ tab: null, name: '', text });
  }

  /**
   * Rebuilds the whole row of tabs from the current state, so it must run after a change to the
   * party, the guild, the language setting or `#joined`. Joined channels come last, in the order
   * of joining.
   */
  #showTabs(): void {
    this.#hasGuild = this.client.guildOk;
    const party = this.deps.fellowship.party.state ? (['party'] as const) : [];
    const guild = this.client.guildOk ? (['guild'] as const) : [];
    const language = readSetting('Chat', 'Language') ? (['lang'] as const) : [];
    this.#box.showTabs(['local', ...party, ...guild, 'region', 'world', ...language, ...this.#joined]);
  }

  /**
   * Carries out a parsed line. Null means that there is nothing to do. `tab` matters only for
   * dice, which go to the tab where they were typed, while other wishes carry their own target.
   * Where a client method returns false, the player is told that nothing was sent.
   */
  #act(wish: ChatWish | null, tab: ChatTab): void {
    const { client } = this;
    if (!wish) return;
    switch (wish.do) {
      case 'say':
        this.#say(wish);
        return;
      case 'roll': {
        const ch = tab === 'local' ? undefined : tab;
        if (!this.#lineOf(tab).sendRoll(wish.roll, { ch })) this.tell(t('chat.unsent'));
        return;
      }
      case 'channel':
        this.#setChannel(wish.id, wish.on);
        return;
      case 'mute':
        if (!client.mute(wish.name, wish.minutes)) this.tell(t('chat.unsent'));
        return;
      case 'event':
        if (!client.callEvent(wish.kind)) this.tell(t('chat.unsent'));
        return;
      case 'journey':
        this.#answer(this.deps.fellowship.journeyCommand(wish.argument));
        return;
      case 'invite':
      case 'ignore':
      case 'report':
        // A command without a name means the player in front of the camera. If there is none, the
        // name stays empty and `#actOn` shows the help instead.
        this.#actOn(wish.do, wish.name || this.deps.aimed());
        return;
      case 'point':
        if (!this.deps.point()) this.tell(t('online.pointNowhere'));
        return;
      case 'turnTo':
        this.#turnTo(wish.channel);
        return;
      case 'unignore':
        this.tell(this.deps.strangers.unignoreNamed(wish.name));
        return;
      case 'help':
        // Players who may mute others get one more line about how to do so.
        showChatHelp([...CHAT_HELP, ...(client.muteOk ? ['net.mod.usage'] : [])].map((key) => t(key)));
        return;
      case 'tell':
        this.tell(t(wish.key, wish.args));
        return;
      case 'tellText':
        this.tell(wish.text);
        return;
      default:
        // Fails to compile if a new kind of wish has no case above.
        wish satisfies never;
    }
  }

  /**
   * An invitation is answered later, so its message appears once the promise resolves. The other
   * deeds have their text at once.
   */
  #actOn(deed: 'invite' | 'ignore' | 'report', name: string): void {
    if (name === '') this.tell(t(HELP_FOR[deed]));
    else if (deed === 'ignore') this.tell(this.deps.strangers.ignoreNamed(name));
    else if (deed === 'report') this.#answer(this.deps.strangers.reportNamed(name));
    else void this.deps.fellowship.party.invite({ name }).then((told) => this.tell(told));
  }

  /** `told` is null if the result is visible anyway. */
  #answer(told: string | null): void {
    if (told !== null) this.tell(told);
  }

  /** A party has its own connection. */
  #lineOf(tab: ChatTab | null): RareziSessionClient {
    return tab === 'party' ? this.deps.fellowship.party.line : this.client;
  }

  /** The reason why the player cannot write to a channel; null if they can. */
  #lacks(channel: ChatChannel | null): string | null {
    // Only the party and the guild can be lacking here. Channels that must be joined are checked
    // by the callers against `#joined`.
    if (channel === 'party' && !this.deps.fellowship.party.state) return t('chat.noParty');
    return channel === 'guild' && !this.client.guildOk ? t('account.refusal.noGuild') : null;
  }

  /**
   * Checks come before sending: first whether the player has the party or guild at all, then
   * whether the channel is joined. Each failure tells the reason and sends nothing.
   */
  #say({ text, channel, emote }: Say): void {
    const lack = this.#lacks(channel);
    if (lack !== null) {
      this.tell(lack);
      return;
    }
    // Puts the command back in front of an emote, as the parser has removed it. If 'waves' returns
    // to the input field, it reads '/me waves' and is an emote again when sent.
    const line = emote ? `/me ${text}` : text;
    const id = JOINED_CHANNELS.find((joined) => joined === channel);
    if (id && !this.#joined.has(id)) {
      // Holds one line for each channel, so a later one replaces an earlier one. It is not sent by
      // itself: `#receiveNotice` puts it into the input field once the channel is joined.
      this.#unsaid.set(id, line);
      this.#tellOutside(id);
      return;
    }
    // Writing to the language channel also turns it on. Otherwise `isOff` would hide the line and
    // the replies.
    if (isOff(channel)) writeSetting('Chat', 'Language', true);
    const ch: ChatChannel | undefined = channel ?? undefined;
    if (this.#lineOf(channel).sendChat(text, { ch, me: emote })) return;
    this.tell(t('chat.unsent'));
    // Gives the text back after the message, so that the player can try again without typing it
    // anew.
    this.#box.turnTo(channel ?? 'local', line);
  }

  #tellOutside(id: JoinedChannel): void {
    // A request that is under way asks for patience, while a channel never asked for gets the hint
    // that it is not joined.
    const key = this.#opening.has(id) ? 'wait' : 'notJoined';
    this.tell(t(`net.chat.${key}`, { name: t(`chat.tab.${id}`), id }));
  }

  /** Makes a channel the one for the next line, and opens the input. */
  #turnTo(channel: ChatChannel): void {
    const id = JOINED_CHANNELS.find((joined) => joined === channel);
    if (id && !this.#joined.has(id)) {
      this.#tellOutside(id);
      return;
    }
    const lack = this.#lacks(channel);
    if (lack !== null) {
      this.tell(lack);
      return;
    }
    // Must come before `turnTo`, as the tab exists only while the setting is on.
    if (channel === 'lang') writeSetting('Chat', 'Language', true);
    this.#box.turnTo(channel);
    this.#box.open();
  }

  /** Shows a list to join or leave channels. */
  #chooseChannels(): void {
    const speaksLanguage = readSetting('Chat', 'Language') === true;
    // Taken once when the list opens. The chosen index refers to this array, so an entry does what
    // its text said even if a channel changes meanwhile.
    const channels = [
      ...JOINED_CHANNELS.map((id) => ({ id, isOn: this.#joined.has(id) })),
      { id: 'lang' as const, isOn: speaksLanguage },
    ];
    pickFromList(
      channels.map(({ id, isOn }) => t(isOn ? 'chat.leaves' : 'chat.joins', { name: t(`chat.tab.${id}`) })),
      (at) => {
        const { id, isOn } = channels[at]!;
        // The relay sends this channel to everybody, so a setting is enough and no request is
        // needed.
        if (id === 'lang') writeSetting('Chat', 'Language', !isOn);
        else this.#setChannel(id, !isOn);
      },
      t('net.chat.channelsTitle'),
    );
  }

  /** Follows a changed setting, without a message. */
  #apply(id: JoinedChannel, on: boolean): void {
    // Changes `#joined` without waiting for the relay. When its 'joined' notice comes, the channel
    // is already known, and the notice stays silent. If the request cannot be sent, the next
    // connection repeats it for channels in `#joined`.
    if (on) this.#joined.add(id);
    else this.#joined.delete(id);
    this.client.joinChannel(id, on);
    this.#showTabs();
  }

  /**
   * Only sends the request. `#joined` stays as it is until the relay's notice, so a refused or
   * lost request leaves no wrong tab. A wish for what is already so gets a message and no request.
   */
  #setChannel(id: JoinedChannel, on: boolean): void {
    const name = t(`chat.tab.${id}`);
    if (on === this.#joined.has(id)) this.tell(t(`net.chat.${on ? 'already' : 'notJoined'}`, { name, id }));
    else if (!this.client.joinChannel(id, on)) this.tell(t('chat.unsent'));
    else if (on) this.#opening.add(id);
  }

  /** Notices of the relay, and its answers to commands. */
  #receiveNotice(kind: string, args: UnknownRecord): void {
    const { id } = args;
    const channel = JOINED_CHANNELS.find((joined) => joined === id);
    if ((kind === 'joined' || kind === 'left') && channel) {
      this.#opening.delete(channel);
      // Must be read before `#joined` changes, as it tells a first joining from a repeated one.
      const known = this.#joined.has(channel);
      if (kind === 'joined') this.#joined.add(channel);
      else this.#joined.delete(channel);
      // Comes after the change to `#joined`. The watcher of this setting compares the two, finds
      // them equal and does nothing. In the other order it would call `#apply` and send a second
      // request.
      writeSetting('Chat', OPTION_OF[channel], kind === 'joined');
      // Joined again after a lost connection: no message.
      if (known && kind === 'joined') return;
      this.#showTabs();
      const unsaid = kind === 'joined' ? this.#unsaid.get(channel) : undefined;
      // Removed on leaving too, so that an old line does not turn up at a later joining.
      this.#unsaid.delete(channel);
      // Needs the new tab, so `#showTabs` has run before.
      if (unsaid !== undefined) this.#box.turnTo(channel, unsaid);
      const told = unsaid === undefined ? kind : 'joinedSay';
      this.tell(t(`net.chat.${told}`, { name: t(`chat.tab.${channel}`), id: channel }));
      return;
    }
    // The texts take numbers and strings. Numbers stay numbers, so a `left` of 5 stays 5, and
    // everything else becomes a string.
    const plain = Object.fromEntries(
      Object.entries(args).map(([key, value]) => [key, typeof value === 'number' ? value : String(value)]),
    );
    // Kinds without a text are passed over in silence.
    const told = NOTICE_TEXTS[kind];
    if (told) this.tell(t(told, plain));
  }

  end(): void {
    // The subscriptions end before the window does, so no late line can reach a window that is
    // gone.
    for (const undo of this.#undo) undo();
    this.#box.end();
  }
}
