/** The main menu's music from the player's data folder; silence without one. */

import { signal } from '@preact/signals';
import { SONGS_FILE, SongFile } from '../../assets/classic/songFile';
import { audio } from '../../audio/audio';
import { SongPlayer } from '../../audio/songPlayer';
import { SONG_MOODS } from '../../core/codes/songs';
import { getBytes } from '../../systems/data/dataSource';
import { readSounds } from '../../systems/data/fallbackSounds';

/** `blocked`: the browser waits for a key or click. */
export const menuMusic = signal<'loading' | 'blocked' | 'playing' | 'failed'>('loading');

/** Starts after the first key or click, because browsers require one. Returns the function that stops it. */
export function playMenuMusic(): () => void {
  let player: SongPlayer | undefined;
  const stop = new AbortController();
  menuMusic.value = 'loading';
  open().catch((error: unknown) => {
    console.warn('[audio] the menu has no music:', error);
    menuMusic.value = 'failed';
  });
  return () => {
    stop.abort();
    player?.stop();
  };

  async function open(): Promise<void> {
    const sounds = await readSounds(getBytes);
    if (stop.signal.aborted) return;
    audio.start(sounds);
    const songs = new SongFile(await getBytes(SONGS_FILE));
    if (stop.signal.aborted) return;
    const { context, music } = audio;
    if (!context || !music) throw new Error('there is no sound here');
    const begin = () => {
      if (stop.signal.aborted) return;
      menuMusic.value = context.state === 'running' ? 'playing' : 'blocked';
      if (player || context.state !== 'running') return;
      player = new SongPlayer(context, music);
      player.play(songs.getSong(SONG_MOODS.menu[0]));
    };
    context.addEventListener('statechange', begin, { signal: stop.signal });
    begin();
  }
}
