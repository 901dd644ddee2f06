import { useEffect, useRef } from 'preact/hooks';

const DELAY_MS = 700;

/** Runs each action after a delay, a short one by default. Pending actions are cancelled when the window closes. */
export function useDelay(): (act: () => void, ms?: number) => void {
  const timers = useRef<readonly number[]>([]);
  useEffect(() => () => timers.current.forEach(clearTimeout), []);
  return (act, ms = DELAY_MS) => {
    const timer = window.setTimeout(() => {
      timers.current = timers.current.filter((other) => other !== timer);
      act();
    }, ms);
    timers.current = [...timers.current, timer];
  };
}
