/**
 * An id of an offline character that is the same in all its saves, so that it comes into the shared world only once.
 */

import { recordOf } from '../../core/loose';
import { characterIdentity } from '../../rules/character/savedCharacter';
import type { Save } from '../../systems/saves/saveSlots';

export async function originOf({ sections }: Save): Promise<string> {
  const marks = characterIdentity(recordOf(sections['character']));
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(marks));
  return Array.from(new Uint8Array(hash).slice(0, 12), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
