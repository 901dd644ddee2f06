import { useEffect, useRef } from 'preact/hooks';

const MOMENT = 700;

/** Does something after a moment's work; nothing at all when the window closes before. */
export function useMoment(): (act: () => void) => void {
  const timer = useRef(0);
  useEffect(() => () => clearTimeout(timer.current), []);
  return (act) => {
    clearTimeout(timer.current);
    timer.current = window.setTimeout(act, MOMENT);
  };
}
