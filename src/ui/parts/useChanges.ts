import { useSignal } from '@preact/signals';
import { useLayoutEffect } from 'preact/hooks';
import type { Emitter } from '../../core/emitter';

/**
 * Redraws the component on every change. Uses a layout effect, because a change may come before the next
 * frame.
 */
export function useChanges(changed: Emitter): void {
  const version = useSignal(0);
  void version.value;
  useLayoutEffect(() => changed.on(() => version.value++), [changed]);
}
