/** What the player has written but not sent yet. It outlives its window, and lasts as long as the page. */

import { type Signal, signal } from '@preact/signals';

const drafts = new Map<string, Signal>();

/** `key` names the window and whom it is about: each letter has a draft of its own. */
export function draftOf<Draft>(key: string, empty: Draft): Signal<Draft> {
  const kept = (drafts.get(key) as Signal<Draft> | undefined) ?? signal(empty);
  drafts.set(key, kept);
  return kept;
}

export const forgetDraft = (key: string): boolean => drafts.delete(key);
