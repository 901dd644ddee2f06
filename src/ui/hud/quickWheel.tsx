/**
 * The quick slots in a ring, shown while the button is held. The right stick or the mouse points at a slot,
 * and releasing the button uses it. After a short press the ring stays open until the player chooses.
 */

import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { readBindings, splitCombo } from '../../systems/input/bindings';
import { actionName } from '../../systems/input/controlsConfig';
import { padInUse } from '../../systems/input/padInUse';
import { onShortcut } from '../parts/uiKeys';
import { vars } from '../parts/vars';
import { useWindowKeys } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { QuickPicture, type QuickView } from './quickBar';
import { quickAction } from './quickKeys';

/** A press up to this many milliseconds is a short one. */
const SHORT_PRESS_MS = 250;
const MIN_LEAN = 0.5;

interface WheelProps {
  readonly slots: readonly QuickView[];
  close(): void;
  choose(slot: number): void;
}

/**
 * The index of the ring's place that a stick points at, the first at the top; null if the stick is at rest.
 */
export function ringPlace(x: number, y: number, places: number): number | null {
  if (Math.hypot(x, y) < MIN_LEAN) return null;
  const turns = Math.atan2(x, -y) / (2 * Math.PI);
  return Math.round((turns + 1) * places) % places;
}

function Wheel({ slots, close, choose }: WheelProps) {
  const ring = useRef<HTMLDivElement>(null);
  const focused = useSignal<number | null>(null);
  useWindowKeys(ring, close, undefined);
  useLayoutEffect(() => {
    const began = performance.now();
    const { primary, secondary, pad: padCode } = readBindings().quickWheel;
    const stop = new AbortController();
    const letGo = (at: number) => {
      if (at - began < SHORT_PRESS_MS) return;
      if (focused.value === null) close();
      else choose(focused.value);
    };
    // Of a combination, the second key opens the ring.
    const held = [primary, secondary].map((code) => code && (splitCombo(code)?.[1] ?? code));
    const up = ({ code, timeStamp }: KeyboardEvent) => held.includes(code) && letGo(timeStamp);
    window.addEventListener('keyup', up, { signal: stop.signal });
    let wasDown = true;
    const look = () => {
      if (stop.signal.aborted) return;
      requestAnimationFrame(look);
      const pad = padInUse(navigator.getGamepads());
      if (!pad) return;
      const place = ringPlace(pad.axes[2] ?? 0, pad.axes[3] ?? 0, slots.length);
      if (place !== null) ring.current?.querySelectorAll('button')[place]?.focus();
      const isDown = pad.buttons[Number(padCode?.slice('Pad'.length))]?.pressed ?? false;
      if (wasDown && !isDown) letGo(performance.now());
      wasDown = isDown;
    };
    look();
    // The key of a slot works here, too.
    const keys = slots.flatMap(({ slot }) => {
      if (slot === null) return [];
      const bound = readBindings()[quickAction(slot)];
      return [bound.primary, bound.secondary].flatMap((code) =>
        code ? [onShortcut({ code, pad: '', act: () => choose(slot) })] : [],
      );
    });
    return () => {
      stop.abort();
      for (const unsubscribe of keys) unsubscribe();
    };
  }, []);
  return (
    <div class="quick-wheel" role="dialog" aria-label={actionName('quickWheel')} ref={ring}>
      {slots.map(({ thing, name, key, slot }, place) => (
        <button
          key={place}
          type="button"
          class="choosable"
          aria-label={name}
          style={vars({ '--turn': `${place / slots.length}turn` })}
          onFocus={() => (focused.value = slot)}
          onClick={() => slot !== null && choose(slot)}
        >
          <QuickPicture thing={thing} />
          {key && <i>{key}</i>}
        </button>
      ))}
      <p>{slots.find(({ slot }) => slot === focused.value)?.name}</p>
    </div>
  );
}

/** Shows the filled slots. The chosen one is used after the ring has closed. */
export function showQuickWheel(slots: readonly QuickView[], use: (slot: number) => void): void {
  showWindow((close) => (
    <Wheel
      slots={slots}
      close={close}
      choose={(slot) => {
        close();
        use(slot);
      }}
    />
  ));
}
