/** The greetings that fit a person, their relation to the player, the hour and the weather. */

import { wordingsOf } from '../../text/textManager';
import type { Standing } from './personCard';
import { type Speaker, type Voice, voiceOf } from './voices';

export interface Meeting extends Speaker {
  /** From 0 (dislikes people like the player) to 4 (likes them very much). */
  readonly mood: number;
  /** Previous relation to the player; null for strangers. */
  readonly standing: Standing | null;
  /** The player grew up here. */
  readonly isLocal?: boolean;
  readonly hour: number;
  readonly fall: 'rain' | 'snow' | null;
}

/** Voices that are heard outside and inside, but speak of rain and snow as people who stand in it. */
const OUTDOORS: readonly Voice[] = ['child', 'elder', 'farmer', 'guard', 'worker'];

/** Text keys. What fits this hour or weather is listed three times, so that it is heard while it lasts. */
export function greetingsFor(meeting: Meeting, random: () => number): readonly string[] {
  const { mood, standing, hour, fall } = meeting;
  const told = (what: string) => wordingsOf(`talk.greet.${what}`);
  if (standing === 'hostile') return told('hostile');
  if (mood < 2) return told(mood === 0 ? 'hated' : 'disliked');
  if (standing === 'friend' && random() < 0.7) return told('friend');
  if (standing === 'known' && random() < 0.5) return told('known');
  if (mood > 2 && random() < 0.3) return told('liked');
  const voice = voiceOf(meeting);
  const time = hour >= 5 && hour < 9 ? 'morning' : hour >= 20 || hour < 5 ? 'night' : null;
  const isFelt = meeting.where === 'street' || !OUTDOORS.includes(voice);
  const now = [
    ...(fall && isFelt ? told(`${voice}.${fall}`) : []),
    ...(time ? told(`${voice}.${time}`) : []),
  ];
  return [
    ...now,
    ...now,
    ...now,
    ...told(voice),
    ...(standing === null && !meeting.isLocal ? told(`${voice}.stranger`) : []),
  ];
}
