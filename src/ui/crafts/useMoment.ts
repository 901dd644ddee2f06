import { useEffect, useRef } from 'preact/hooks';

const MOMENT = 700;

/** Does each thing after a moment's work; nothing at all when the window closes before. */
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
