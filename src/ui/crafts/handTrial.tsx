/** The timing game of crafting: the workpiece, the target to hit, and a button for Space. */

import { useSignal } from '@preact/signals';
import { useEffect, useRef, useState } from 'preact/hooks';
import type { SoundName } from '../../core/codes/sounds';
import { Chisel, LINES } from '../../rules/crafts/minigames/chisel';
import { FAR_END, Plane } from '../../rules/crafts/minigames/plane';
import { type TimedControl, Timing } from '../../rules/crafts/minigames/timing';
import type { Control } from '../../rules/crafts/stations';
import { padInUse } from '../../systems/input/padInUse';
import { readSetting } from '../../systems/settings/settings';
import { Button } from '../parts/button';
import { KeyButton, KeyPrompt } from '../parts/keyPrompt';
import { vars } from '../parts/vars';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import { CONTROL_WORDS } from './stationWords';
import { TrialPicture } from './trialPicture';
import { useFrames } from './useFrames';
import './work.css';

interface TrialProps {
  /** The product's name. */
  readonly name: string;
  /**
   * Sets both how many strokes the game object asks for and how many marks the row below the work
   * shows.
   */
  readonly strokes: number;
  /** Factor by which the right tool widens the target. */
  readonly wider?: number;
  /**
   * Called from the frame callback once the game object has an end. The game itself, not this
   * interface, decides between the two results.
   */
  done(end: 'clean' | 'plain'): void;
  setDown(): void;
}

/**
 * The three trials share their props but not their game objects. Once 'plane' and 'chisel' are
 * ruled out, the type of `control` narrows to TimedControl, which is what TimedTrial accepts; a
 * new control with its own game needs a branch here.
 */
export function HandTrial({ control, ...props }: TrialProps & { readonly control: Control }) {
  if (control === 'plane') return <PlaneTrial {...props} />;
  return control === 'chisel' ? <ChiselTrial {...props} /> : <TimedTrial {...props} control={control} />;
}

/**
 * The values double as CSS classes on the marks.
 */
type Struck = 'right' | 'wrong';

/** Sounds of a stroke. At a fire only the flames are heard. */
const STROKE_SOUNDS: Readonly<Partial<Record<Control, SoundName>>> = {
  heat: 'Anvil',
  plane: 'StepGravel',
  stitch: 'SwayLeather',
  chisel: 'ClangMedium',
  facet: 'ClickMedium',
};

/**
 * Silent for a control without an entry in the table, and for every control while EnhancedSounds
 * is off. The setting is read at each stroke, so a change is heard from the next one on.
 */
function playStroke(control: Control): void {
  const sound = STROKE_SOUNDS[control];
  if (sound && readSetting('Audio', 'EnhancedSounds')) playUiSound(sound);
}

/** A mark for each stroke: those done, with their result, and those left. */
function Strokes({ all, struck }: { readonly all: number; readonly struck: readonly Struck[] }) {
  // With 5 strokes and 2 struck, five marks are drawn, the last three with an empty class, and the
  // label reads "2 / 5".
  return (
    <p class="strokes" role="img" aria-label={`${struck.length} / ${all}`}>
      {Array.from({ length: all }, (_, place) => (
        <i key={place} class={struck[place] ?? ''} />
      ))}
    </p>
  );
}

function TimedTrial(props: TrialProps & { readonly control: TimedControl }) {
  const { control, name, strokes, wider = 1, done, setDown } = props;
  // The initialiser runs at the first render only, so the game survives redraws, and later changes
  // to the strokes or the width do not reach a game under way.
  const [timing] = useState(() => new Timing(control, strokes, Math.random, wider));
  const struck = useSignal<readonly Struck[]>([]);
  useFrames((seconds) => {
    // Time alone can use up a stroke, so the game moves on before the marks are compared with it.
    // With 5 strokes, 3 left and one mark so far, 5 - 3 = 2 are spent, and the loop below adds one
    // 'wrong'.
    timing.step(seconds);
    const { end } = timing;
    // Strokes that ran out of time count as missed.
    while (struck.value.length < strokes - timing.view().left) struck.value = [...struck.value, 'wrong'];
    if (end) done(end);
    // True once there is an end. A further frame after that would call `done` again.
    return end !== null;
  });
  // Taken once per render, so that the picture, the track and the count of strokes agree with each
  // other.
  const view = timing.view();
  const words = CONTROL_WORDS[control];
  return (
    <div class="trial">
      <p class="plain">{t(`prof.page.${words.how}`, { n: strokes, name, dish: name })}</p>
      <TrialPicture control={control} view={view} done={strokes - view.left} strokes={strokes} />
      <div
        class={`track ${control} ${view.ready ? 'ready' : ''}`}
        style={vars({ '--at': view.at, '--from': view.from, '--to': view.to })}
      >
        <i class="zone" />
        <i class="mark" />
      </div>
      <Strokes all={strokes} struck={struck.value} />
      <div class="buttons">
        <KeyButton
          does="strike"
          label={t(`prof.page.${words.press}`)}
          onPress={() => {
            playStroke(control);
            // The mark is added along with the press, so the next frame's comparison already
            // counts it. A new array is assigned because a signal does not notice a change made
            // inside the old one.
            struck.value = [...struck.value, timing.press() ? 'right' : 'wrong'];
          }}
        />
        <Button onPress={setDown}>{t(`prof.page.${words.setDown}`)}</Button>
      </div>
    </div>
  );
}

/**
 * Nothing runs out of time here as far as the marks go: they grow only through `strike`. Focus and
 * arrow keys move the chisel, while a click strikes the clicked line directly.
 */
function ChiselTrial({ name, strokes, done, setDown }: TrialProps) {
  const [chisel] = useState(() => new Chisel(strokes, Math.random));
  const struck = useSignal<readonly Struck[]>([]);
  useFrames((seconds) => {
    chisel.step(seconds);
    if (chisel.end) done(chisel.end);
    return chisel.end !== null;
  });
  const strike = (line?: number) => {
    // Between the last stroke and the frame that reports the end, a press would otherwise still
    // sound and add a mark.
    if (chisel.left === 0) return;
    playStroke('chisel');
    struck.value = [...struck.value, chisel.strike(line) ? 'right' : 'wrong'];
  };
  // The listeners are added once and keep the first render's closure. That works because `chisel`
  // is the same object for the component's whole life.
  useEffect(() => {
    const stop = new AbortController();
    window.addEventListener(
      'keydown',
      (event) => {
        const by = { ArrowLeft: -1, ArrowRight: 1 }[event.code];
        if (by === undefined) return;
        // Arrow keys are kept from the rest of the page, where they could scroll or move the
        // focus, and focus on a line sets the chisel too.
        event.preventDefault();
        event.stopPropagation();
        chisel.set(chisel.line + by);
      },
      { signal: stop.signal, capture: true },
    );
    return () => stop.abort();
  }, []);
  return (
    <div class="trial">
      <p class="plain">{t('prof.page.chisel.how', { n: strokes, what: name })}</p>
      <div class="stone" style={vars({ '--at': chisel.line, '--lines': LINES })}>
        {Array.from({ length: LINES }, (_, line) => (
          <button
            key={line}
            type="button"
            tabIndex={-1}
            class={line === chisel.marked ? 'marked' : ''}
            aria-label={t('prof.page.chisel.line', { n: line + 1 })}
            // Focus moves the chisel, so that a pad's arrows work.
            onFocus={() => chisel.set(line)}
            onClick={() => strike(line)}
          />
        ))}
        <i class="chisel" />
      </div>
      <Strokes all={strokes} struck={struck.value} />
      <p aria-live="polite">{t('prof.page.chisel.work', { name, n: chisel.left })}</p>
      <div class="buttons">
        <KeyButton does="strike" label={t('prof.page.act.strike')} onPress={() => strike()} />
        <Button onPress={setDown}>{t('prof.page.chisel.setDown')}</Button>
      </div>
    </div>
  );
}

/**
 * The plane is taken either by 'key' (Space or the pad's button) or by 'hand' (the pointer), and
 * both end in `letGo`. The marks come straight from `plane.judged`, so there is no separate list
 * to keep in step.
 */
function PlaneTrial({ name, strokes, done, setDown }: TrialProps) {
  const [plane] = useState(() => new Plane(strokes));
  const board = useRef<HTMLDivElement>(null);
  /** Starts as true, so that the press that started the work does not also push the plane. */
  const padDown = useRef(true);
  // How many judged strokes have been heard. A ref, because changing it needs no redraw.
  const heard = useRef(0);
  useFrames((seconds) => {
    // Browsers send no events for pad buttons, so the state is polled each frame. Without a pad
    // this is false, the same as a released button.
    const isDown = padInUse(navigator.getGamepads())?.buttons[0]?.pressed === true;
    // Acts on changes alone: down after up takes the plane, up after down lets go. As `padDown`
    // starts as true, a first frame without a press calls `letGo` on a plane that nobody may be
    // holding.
    if (isDown && !padDown.current) plane.take('key');
    else if (!isDown && padDown.current) plane.letGo();
    padDown.current = isDown;
    plane.step(seconds);
    // Strokes judged by a release between two frames are also caught here, one frame later at
    // most.
    if (plane.judged.length > heard.current) playStroke('plane');
    heard.current = plane.judged.length;
    if (plane.end) done(plane.end);
    return plane.end !== null;
  });
  // Position as shares of the board: along runs from 0 at the left to 1 at the right, aside from
  // -0.5 at the top to 0.5 at the bottom. On a board 400 wide starting at 100, a pointer at 300
  // gives 0.5. Outside the board the values go beyond these ranges.
  const handAt = ({ clientX, clientY }: PointerEvent): readonly [along: number, aside: number] => {
    const { left, top, width, height } = board.current!.getBoundingClientRect();
    return [(clientX - left) / width, (clientY - top) / height - 0.5];
  };
  useEffect(() => {
    const stop = new AbortController();
    const options = { signal: stop.signal, capture: true };
    const onSpace = (act: () => void) => (event: KeyboardEvent) => {
      if (event.code !== 'Space') return;
      event.preventDefault();
      event.stopPropagation();
      // A held key repeats its keydown. The repeats are still swallowed above, so the page does
      // not react to them, but they do not take the plane again.
      if (!event.repeat) act();
    };
    window.addEventListener(
      'keydown',
      onSpace(() => plane.take('key')),
      options,
    );
    window.addEventListener(
      'keyup',
      onSpace(() => plane.letGo()),
      options,
    );
    // Listening on the window rather than the board lets a drag go on past the board's edge, and a
    // release out there still counts.
    window.addEventListener('pointermove', (event) => plane.draw(...handAt(event)), options);
    window.addEventListener('pointerup', () => plane.letGo(), options);
    return () => stop.abort();
  }, []);
  // Undefined until the first stroke is judged.
  const last = plane.judged.at(-1);
  return (
    <div class="trial">
      <p class="plain" data-pad="Pad0">
        <KeyPrompt does="strike" /> {t('prof.page.plane.how')}
      </p>
      <div
        ref={board}
        class={plane.isHeld ? 'board held' : 'board'}
        style={vars({ '--at': Math.min(1, plane.at), '--from': FAR_END })}
        role="img"
        aria-label={name}
        onPointerDown={(event) => plane.take('hand', handAt(event)[0])}
      >
        <i class="zone" />
        <i class="plane" />
      </div>
      <Strokes all={strokes} struck={plane.judged.map((word) => (word === 'clean' ? 'right' : 'wrong'))} />
      <p aria-live="polite">
        {plane.hasSlipped
          ? t('prof.page.plane.slips', { n: plane.slips })
          : last && t(`prof.page.plane.${last}`)}
      </p>
      <div class="buttons">
        <Button onPress={setDown}>{t('prof.page.plane.setDown')}</Button>
      </div>
    </div>
  );
}
