/** A window's line about what has just happened. */

import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { announce } from '../announce';

export interface Notice {
  readonly text: string;
  readonly refuses: boolean;
  /** Shows the text, and announces it to screen readers, also if it is the same again. Without a text it clears the line. */
  say(text?: string, refuses?: boolean): void;
  /** As `say`, in red: something was refused. */
  refuse(text: string): void;
}

export function useNotice(): Notice {
  const line = useSignal({ text: '', refuses: false });
  return useMemo(() => {
    const say = (text = '', refuses = false) => {
      line.value = { text, refuses };
      announce(text);
    };
    return {
      get text() {
        return line.value.text;
      },
      get refuses() {
        return line.value.refuses;
      },
      say,
      refuse: (text) => say(text, true),
    };
  }, []);
}

/** `or` is shown while there is no notice. */
export function NoticeLine({ of, or }: { readonly of: Notice; readonly or?: string | undefined }) {
  const { text, refuses } = of;
  // A long notice takes room from the list above it, which can hide the focused row.
  useLayoutEffect(() => document.activeElement?.scrollIntoView({ block: 'nearest' }), [text]);
  return <p class={refuses ? 'notice trouble' : 'notice'}>{text || or}</p>;
}

/** Announces a text that stands in a window, such as a sum, whenever it changes. */
export function useAnnounced(text: string): void {
  const last = useRef(text);
  useEffect(() => {
    if (last.current !== text) announce(text);
    last.current = text;
  }, [text]);
}

/** A text that is announced when it appears, and whenever it changes. */
export function Announced({ text }: { readonly text: string }) {
  useEffect(() => announce(text), [text]);
  return <span>{text}</span>;
}
