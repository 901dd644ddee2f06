import { useEffect, useRef } from 'preact/hooks';

const MOMENT = 700;

/** Runs each action after a short delay. Pending actions are cancelled when the window closes. */
export function useMoment(): (act: () => void) => void {
  const timers = useRef<readonly number[]>([]);
  useEffect(() => () => timers.current.forEach(clearTimeout), []);
  return (act) => {
    const timer = window.setTimeout(() => {
      timers.current = timers.current.filter((other) => other !== timer);
      act();
    }, MOMENT);
    timers.current = [...timers.current, timer];
  };
}
