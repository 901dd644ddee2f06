/** Plays the songs: press one to hear it. `song=NAME` measures its first 30 seconds instead. */

import { SONGS_FILE, SongFile } from '../../assets/classic/songFile';
import type { Song } from '../../assets/records';
import { notesOf, SongPlayer } from '../../audio/songPlayer';
import { Synthesiser } from '../../audio/synthesiser';
import { getBytes } from '../../systems/data/dataSource';
import { queryParam, reportLoaded } from '../../systems/pageReport';

export async function show(stage: HTMLElement): Promise<void> {
  stage.style.background = '#ddd';
  const songs = new SongFile(await getBytes(SONGS_FILE));
  let player: SongPlayer | undefined;
  for (const name of songs.songNames) {
    const button = document.createElement('button');
    button.textContent = name;
    button.onclick = () => {
      const context = new AudioContext();
      player?.stop();
      player = new SongPlayer(context, context.destination);
      player.play(songs.getSong(name));
    };
    stage.append(button);
  }
  const wanted = songs.getSong(queryParam('song') ?? '');
  reportLoaded(wanted ? await measure(wanted) : {});
}

async function measure(song: Song): Promise<Record<string, number>> {
  const seconds = 30;
  const context = new OfflineAudioContext(2, seconds * 44100, 44100);
  const synthesiser = new Synthesiser(context, context.destination);
  let notes = 0;
  for (const note of notesOf(song)) {
    if (note.at > seconds) break;
    synthesiser.play(note);
    notes++;
  }
  const begun = performance.now();
  const samples = (await context.startRendering()).getChannelData(0);
  let peak = 0;
  let sum = 0;
  for (const sample of samples) {
    peak = Math.max(peak, Math.abs(sample));
    sum += sample * sample;
  }
  return { notes, peak, loudness: Math.sqrt(sum / samples.length), renderMs: performance.now() - begun };
}
