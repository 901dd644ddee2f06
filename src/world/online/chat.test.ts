/*
 * Tests how `Chat` passes events between the connections and the chat window. The window is
 * replaced by a class that stores added entries and the text of the input field, and each
 * connection is a set of emitters. The tests emit notices or send a line as the player would, and
 * then look at what was stored.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { ChatEntry } from '../../ui/online/chatBox';
import { Chat, type ChatDeps } from './chat';

const added = vi.hoisted(() => [] as ChatEntry[]);
/** The player's input field: what it contains, and how they send it. */
const field = vi.hoisted(() => ({ text: '', send: (_line: string, _tab: string) => {} }));
vi.mock('../../ui/online/chatBox', () => ({
  ChatBox: class {
    constructor(_stage: HTMLElement, send: (line: string, tab: string) => void) {
      field.send = send;
    }
    turnTo(tab: string, line: string) {
      field.text = `${tab}: ${line}`;
    }
    showTabs() {}
    end() {}
    add(entry: ChatEntry) {
      added.push(entry);
    }
  },
}));

/**
 * Has the emitters to which the `Chat` constructor subscribes on both connections. The tests make
 * one set for the relay and another for the party, since `Chat` treats their notices differently.
 */
const testLine = () => ({
  line: new Emitter(),
  rolled: new Emitter(),
  notice: new Emitter<[string, object]>(),
  changed: new Emitter(),
  welcomed: new Emitter(),
});

test('a muted player who writes to the party learns why nobody reads it', () => {
  const line = testLine();
  const fellowship = { party: { line, changed: new Emitter(), state: null } };
  const chat = new Chat(
    testLine() as unknown as RareziSessionClient,
    {} as HTMLElement,
    { ownName: 'Ada', fellowship } as unknown as ChatDeps,
  );
  line.notice.emit('mutedFor', { left: 5 });
  // The first connection has the same notice.
  line.notice.emit('relayClosing', {});
  // Only 'mutedFor' is taken from the party's connection, so the second notice adds nothing.
  expect(added).toHaveLength(1);
  chat.end();
});

test('a chat line that could not be sent returns to the input field', () => {
  // A false result of `sendChat` means that the line was not sent. `Chat` then puts it back under
  // the tab where it was written.
  const client = { ...testLine(), sendChat: () => false } as unknown as RareziSessionClient;
  const fellowship = { party: { line: testLine(), changed: new Emitter(), state: null } };
  const chat = new Chat(client, {} as HTMLElement, { ownName: 'Ada', fellowship } as unknown as ChatDeps);
  field.send('Does anybody sell oats?', 'local');
  expect(field.text).toBe('local: Does anybody sell oats?');
  chat.end();
});
