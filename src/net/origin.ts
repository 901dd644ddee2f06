/** Tells offline characters apart, so that each comes into the realm once, whichever of its saves is picked. */

import { isRecord, type Json } from '../core/saveSection';
import type { Save } from '../systems/saves/saveSlots';

/** What never changes of a character from its creation on. */
const BIRTHMARKS = ['name', 'race', 'gender', 'careerIndex', 'backStory'] as const;

export async function originOf({ sections }: Save): Promise<string> {
  const { character } = sections;
  const marks = BIRTHMARKS.map((mark): Json => (isRecord(character) ? (character[mark] ?? null) : null));
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(JSON.stringify(marks)));
  return Array.from(new Uint8Array(hash).slice(0, 12), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
