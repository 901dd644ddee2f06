import { useEffect, useRef } from 'preact/hooks';

/** Whether the window is still there when an answer comes back. */
export function useMounted(): { readonly current: boolean } {
  const alive = useRef(true);
  useEffect(
    () => () => {
      alive.current = false;
    },
    [],
  );
  return alive;
}
