/** The hand at its work in a window: a mark that moves, the window that it has to meet, and a button that Space presses. */

import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { Plane } from '../../rules/crafts/hands/plane';
import { Timing } from '../../rules/crafts/hands/timing';
import type { Control } from '../../rules/crafts/stations';
import { Button } from '../parts/button';
import { KeyButton } from '../parts/keyPrompt';
import { vars } from '../parts/vars';
import { t } from '../words';
import { CONTROL_WORDS } from './stationWords';
import './work.css';

interface TrialProps {
  readonly control: Control;
  /** What is made. */
  readonly name: string;
  readonly strokes: number;
  /** The right tool widens the window. */
  readonly wider?: number;
  done(end: 'clean' | 'plain'): void;
  setDown(): void;
}

/** Calls `step` with the seconds of every frame until the answer is `true` or the trial is taken away. */
function useFrames(step: (seconds: number) => boolean): void {
  const latest = useRef(step);
  latest.current = step;
  useEffect(() => {
    let before = performance.now();
    let frame = 0;
    const look = (now: number) => {
      const seconds = Math.min(0.1, (now - before) / 1000);
      before = now;
      if (!latest.current(seconds)) frame = requestAnimationFrame(look);
    };
    frame = requestAnimationFrame(look);
    return () => cancelAnimationFrame(frame);
  }, []);
}

export const HandTrial = (props: TrialProps) =>
  props.control === 'plane' ? <PlaneTrial {...props} /> : <TimedTrial {...props} control={props.control} />;

function TimedTrial(props: TrialProps & { readonly control: Exclude<Control, 'plane'> }) {
  const { control, name, strokes, wider = 1, done, setDown } = props;
  const work = useRef<Timing | null>(null);
  work.current ??= new Timing(control, strokes, Math.random, wider);
  const timing = work.current;
  const redraw = useSignal(0);
  const struck = useSignal<'right' | 'wrong' | ''>('');
  void redraw.value;
  useFrames((seconds) => {
    timing.step(seconds);
    redraw.value++;
    const { end } = timing;
    if (end) done(end);
    return end !== null;
  });
  const { at, from, to, left } = timing.view();
  const words = CONTROL_WORDS[control];
  return (
    <div class="trial">
      <p class="plain">{t(`prof.page.${words.how}`, { n: strokes, name, what: name, dish: name })}</p>
      <div
        class={`track ${control} ${struck.value}`}
        style={vars({ '--at': at, '--from': from, '--to': to })}
        role="img"
        aria-label={t('prof.page.chisel.line', { n: strokes - left + 1 })}
      >
        <i class="zone" />
        <i class="mark" />
      </div>
      <p aria-live="polite">{t('prof.page.chisel.work', { name, n: left })}</p>
      <div class="buttons">
        <KeyButton
          code="Space"
          pad="Pad0"
          label={t(`prof.page.${words.press}`)}
          onPress={() => {
            struck.value = timing.press() ? 'right' : 'wrong';
          }}
        />
        <Button onPress={setDown}>{t(`prof.page.${words.setDown}`)}</Button>
      </div>
    </div>
  );
}

/** Pushed with Space, or by pressing on the board and keeping to its line. */
function PlaneTrial({ name, strokes, done, setDown }: TrialProps) {
  const work = useRef<Plane | null>(null);
  work.current ??= new Plane(strokes);
  const plane = work.current;
  const hand = useRef({ pushes: false, astray: 0 });
  const redraw = useSignal(0);
  void redraw.value;
  useFrames((seconds) => {
    plane.step(seconds, hand.current.pushes, hand.current.astray);
    redraw.value++;
    if (plane.end) done(plane.end);
    return plane.end !== null;
  });
  useEffect(() => {
    const stop = new AbortController();
    const press = (isDown: boolean) => (event: KeyboardEvent) => {
      if (event.code !== 'Space') return;
      event.preventDefault();
      event.stopPropagation();
      hand.current.pushes = isDown;
      hand.current.astray = 0;
    };
    const options = { signal: stop.signal, capture: true };
    window.addEventListener('keydown', press(true), options);
    window.addEventListener('keyup', press(false), options);
    window.addEventListener('pointerup', () => (hand.current.pushes = false), options);
    return () => stop.abort();
  }, []);
  const follow = (event: PointerEvent) => {
    const { top, height } = (event.currentTarget as HTMLElement).getBoundingClientRect();
    hand.current.astray = (event.clientY - top) / height - 0.5;
  };
  return (
    <div class="trial">
      <p class="plain">{t('prof.page.plane.how')}</p>
      <div
        class={`track plane ${plane.word}`}
        style={vars({ '--at': plane.at % 1, '--from': 0, '--to': plane.done })}
        role="img"
        aria-label={name}
        onPointerDown={(event) => {
          hand.current.pushes = true;
          follow(event);
        }}
        onPointerMove={follow}
      >
        <i class="zone" />
        <i class="mark" />
      </div>
      <p aria-live="polite">
        {t(`prof.page.plane.${plane.word}`)}{' '}
        {plane.slips > 0 && t('prof.page.plane.slips', { n: plane.slips })}
      </p>
      <div class="buttons">
        <Button onPress={setDown}>{t('prof.page.plane.setDown')}</Button>
      </div>
    </div>
  );
}
