import { expect, it, vi } from 'vitest';
import { SOUNDS_FILE, SoundFile } from '../assets/classic/soundFile';
import { audio } from '../audio/audio';
import { Emitter } from '../core/emitter';
import { Soundscape } from './soundscape';
import type { WorldRuntime } from './worldRuntime';

it('has sounds even if the data folder has no songs', async () => {
  const start = vi.spyOn(audio, 'start').mockReturnValue();
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  new Soundscape({
    controller: { left: new Emitter(), entered: new Emitter() },
    origin: { register: () => () => {} },
    drawn: new Emitter(),
    data: {
      readFile: async (name: string) => {
        if (name !== SOUNDS_FILE) throw new Error('404');
        return SoundFile.write(new Map());
      },
    },
  } as unknown as WorldRuntime);
  await vi.waitFor(() => expect(start).toHaveBeenCalled());
  start.mockRestore();
  warn.mockRestore();
});
