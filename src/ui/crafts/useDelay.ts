import { useEffect, useRef } from 'preact/hooks';

const DELAY_MS = 700;

/** Runs each action after a short delay. Pending actions are cancelled when the window closes. */
export function useDelay(): (act: () => void) => void {
  const timers = useRef<readonly number[]>([]);
  useEffect(() => () => timers.current.forEach(clearTimeout), []);
  return (act) => {
    const timer = window.setTimeout(() => {
      timers.current = timers.current.filter((other) => other !== timer);
      act();
    }, DELAY_MS);
    timers.current = [...timers.current, timer];
  };
}
