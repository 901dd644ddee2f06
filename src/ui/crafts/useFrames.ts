import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';

const MAX_FRAME_SECONDS = 0.1;

/**
 * Calls `step` with the seconds since the last frame and redraws the component, until `step` returns true or
 * the component unmounts.
 */
export function useFrames(step: (seconds: number) => boolean): void {
  const latest = useRef(step);
  latest.current = step;
  const redraw = useSignal(0);
  void redraw.value;
  useEffect(() => {
    let before = performance.now();
    let frame = 0;
    const look = (now: number) => {
      const seconds = Math.min(MAX_FRAME_SECONDS, (now - before) / 1000);
      before = now;
      if (latest.current(seconds)) return;
      redraw.value++;
      frame = requestAnimationFrame(look);
    };
    frame = requestAnimationFrame(look);
    return () => cancelAnimationFrame(frame);
  }, []);
}
