import { useSignal } from '@preact/signals';
import { useLayoutEffect } from 'preact/hooks';
import type { Emitter } from '../../core/emitter';

/** Draws a view anew with each change. It listens from its first drawing on: an answer may come before the next frame. */
export function useChanges(changed: Emitter): void {
  const version = useSignal(0);
  void version.value;
  useLayoutEffect(() => changed.on(() => version.value++), [changed]);
}
