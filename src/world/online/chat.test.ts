import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { ChatEntry } from '../../ui/online/chatBox';
import { Chat, type ChatDeps } from './chat';

const added = vi.hoisted(() => [] as ChatEntry[]);
vi.mock('../../ui/online/chatBox', () => ({
  ChatBox: class {
    showTabs() {}
    end() {}
    add(entry: ChatEntry) {
      added.push(entry);
    }
  },
}));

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
  expect(added).toHaveLength(1);
  chat.end();
});
