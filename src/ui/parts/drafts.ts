/** Unsent text. It survives closing the window, until the page is reloaded. */

import { type Signal, signal } from '@preact/signals';

const drafts = new Map<string, Signal>();

/** `key` names the window and the subject: each letter has its own draft. */
export function draftOf<Draft>(key: string, empty: Draft): Signal<Draft> {
  const kept = (drafts.get(key) as Signal<Draft> | undefined) ?? signal(empty);
  drafts.set(key, kept);
  return kept;
}

export const forgetDraft = (key: string): boolean => drafts.delete(key);
