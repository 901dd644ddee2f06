/** The neutral body on the stage of the viewer, and the panel that poses it. */

import type { RaceKey } from '../../core/codes/races';
import { RAMP } from '../../core/codes/ramps';
import type { Renderer } from '../../render/renderer';
import type { Body } from '../../render/types';
import {
  HAIR,
  type NeutralLook,
  type NeutralPose,
  neutralBody,
  POSE_RANGES,
  type PosePart,
  type Tone,
} from './neutralBody';
import { wireOf } from './tarnStage';

/**
 * Holds the look and the pose of the neutral body and offers the controls that change them. A
 * change to a field shows only after `show`, which throws the old mesh away and builds a new one,
 * so the panel's controls call it after they write. A blow is started by `strike` and played by
 * repeated calls of `pass`, which add it on top of the pose without changing the pose itself.
 * Nothing is built while the panel is closed.
 */
const HUMAN_TONES: readonly Tone[] = [
  { name: 'Pale', ramp: RAMP.skin, shade: 12 },
  { name: 'Fair', ramp: RAMP.skin, shade: 10 },
  { name: 'Tan', ramp: RAMP.tan, shade: 8 },
  { name: 'Dark', ramp: RAMP.tan, shade: 5 },
];
const TONES: Readonly<Partial<Record<RaceKey, readonly Tone[]>>> = {
  duskelf: [
    { name: 'Ash', ramp: RAMP.stone, shade: 8 },
    { name: 'Slate', ramp: RAMP.steel, shade: 6 },
  ],
  argonian: [
    { name: 'Moss', ramp: RAMP.olive, shade: 8 },
    { name: 'Leaf', ramp: RAMP.grass, shade: 8 },
  ],
  felin: [
    { name: 'Sand', ramp: RAMP.straw, shade: 10 },
    { name: 'Rust', ramp: RAMP.brick, shade: 8 },
  ],
};
/**
 * Races without tones of their own get the human ones.
 */
const tonesOf = (race: RaceKey): readonly Tone[] => TONES[race] ?? HUMAN_TONES;

/** How a blow changes the pose at its height, in degrees. */
const BLOWS: Readonly<Record<string, Partial<NeutralPose>>> = {
  Down: { 'arm pitch': -150, elbow: 40 },
  Up: { 'arm pitch': -60, elbow: 100 },
  Left: { 'arm pitch': -80, 'hand yaw': 70 },
  Right: { 'arm pitch': -80, 'arm spread': 60 },
};
const BLOW_SECONDS = 0.6;

/**
 * Goes back to the first value after the last one. A value that is not in the list also leads to
 * the first, because `indexOf` gives -1. The list must not be empty.
 */
export const nextOf = <Value>(values: readonly Value[], value: Value): Value =>
  values[(values.indexOf(value) + 1) % values.length]!;

export class NeutralFigure {
  hair: NeutralLook['hair'] = 'short';
  hasSword = false;
  isWire = false;
  isVisible = false;
  blow = 'Down';
  /** Called when the tone has changed with the race. */
  onRace = () => {};
  /**
   * The starting value of each range, in an object of its own that the sliders write to.
   */
  readonly pose = Object.fromEntries(
    Object.entries(POSE_RANGES).map(([part, [, , initial]]) => [part, initial]),
  ) as Record<PosePart, number>;
  /**
   * The tone chosen for each race, so that it is still there when the race comes back.
   */
  readonly #tones = new Map<RaceKey, Tone>();
  #race: RaceKey = 'breton';
  #body: Body | null = null;
  /** Remaining seconds of a blow. */
  #left = 0;

  constructor(private readonly renderer: Renderer) {}

  get tone(): Tone {
    return this.#tones.get(this.#race) ?? tonesOf(this.#race)[0]!;
  }

  setRace(race: RaceKey): void {
    this.#race = race;
    this.show();
    this.onRace();
  }

  /**
   * Only stores the choice; the caller has to call `show` for the new mesh.
   */
  nextTone(): void {
    this.#tones.set(this.#race, nextOf(tonesOf(this.#race), this.tone));
  }

  /** Builds the mesh again. */
  show(): void {
    const { renderer, isWire } = this;
    // The figure owns both the body and its mesh, so both are released here, the body before the
    // mesh it uses. Clearing the field keeps `pass` from touching a released body while the figure
    // is hidden.
    this.#body?.release();
    this.#body?.mesh.release();
    this.#body = null;
    if (!this.isVisible) return;
    // The figure itself serves as the look, as it has `tone`, `hair` and `hasSword`.
    const mesh = neutralBody(this, this.#posed());
    this.#body = renderer.createBody(renderer.createBodyMesh(isWire ? wireOf(mesh) : mesh), 1);
  }

  #posed(): NeutralPose {
    // Half a sine wave: 0 when the blow starts with 0.6 seconds left, 1 at 0.3 and 0 again at the
    // end. Halfway through 'Down' with the starting pose, the arm pitch is -150 and the elbow 8 +
    // 40 = 48.
    const share = Math.sin((Math.PI * this.#left) / BLOW_SECONDS);
    const changes = Object.entries(BLOWS[this.blow]!) as [PosePart, number][];
    return {
      ...this.pose,
      ...Object.fromEntries(changes.map(([part, by]) => [part, this.pose[part] + by * share])),
    };
  }

  /**
   * Starts the blow from the beginning, even if one is still running.
   */
  strike(): void {
    this.#left = BLOW_SECONDS;
  }

  pass(seconds: number, yaw: number): void {
    if (this.#left > 0) {
      // Stops at exactly 0, where the share of the blow is 0 too, so the last mesh built is the
      // plain pose again.
      this.#left = Math.max(0, this.#left - seconds);
      this.show();
    }
    // Comes after `show`, because a rebuilt body has not been given the yaw yet.
    if (this.#body) this.#body.yaw = yaw;
  }
}

/** Adds a button whose text may change when it is pressed. Returns a function that updates the text. */
export function addButton(to: HTMLElement, label: () => string, press: () => unknown): () => void {
  const made = document.createElement('button');
  made.type = 'button';
  const update = () => {
    made.textContent = label();
  };
  made.onclick = () => {
    press();
    // The text is read again after the press, so it shows the new state.
    update();
  };
  update();
  to.append(made);
  return update;
}

const MAX_PIXELS = 16;

/** A panel that shows the neutral body while it is open. `pixelize` gets the size of a drawn pixel. */
export function neutralPanel(neutral: NeutralFigure, pixelize: (size: number) => void): HTMLElement {
  const panel = document.createElement('details');
  const title = panel.appendChild(document.createElement('summary'));
  title.textContent = 'neutral body';
  const controls = panel.appendChild(document.createElement('div'));
  // Wraps a change so that the mesh is rebuilt right after it.
  const change = (apply: () => void) => () => {
    apply();
    neutral.show();
  };
  const button = (label: () => string, apply: () => void) => addButton(controls, label, change(apply));
  const slider = (
    [min, max, value]: readonly [number, number, number],
    label: (value: number) => string,
    apply: (value: number) => void,
  ) => {
    const row = controls.appendChild(document.createElement('label'));
    const input = document.createElement('input');
    // The order matters: a range input forces its value into the limits it has at that moment, so
    // `min` and `max` come before `value`.
    Object.assign(input, { type: 'range', min, max, value });
    const text = document.createElement('span');
    text.textContent = label(value);
    input.oninput = () => {
      text.textContent = label(input.valueAsNumber);
      apply(input.valueAsNumber);
    };
    row.append(text, input);
  };
  button(
    () => 'wireframe',
    () => {
      neutral.isWire = !neutral.isWire;
    },
  );
  button(
    () => `sword: ${neutral.hasSword ? 'on' : 'off'}`,
    () => {
      neutral.hasSword = !neutral.hasSword;
    },
  );
  button(
    () => `dir: ${neutral.blow}`,
    () => {
      neutral.blow = nextOf(Object.keys(BLOWS), neutral.blow);
    },
  );
  // The race is changed from outside the panel, so the figure gets the function that updates this
  // label.
  neutral.onRace = button(
    () => `tone: ${neutral.tone.name}`,
    () => neutral.nextTone(),
  );
  button(
    () => `hair: ${neutral.hair}`,
    () => {
      neutral.hair = nextOf(HAIR, neutral.hair);
    },
  );
  // Kept outside of the slider, so that reopening the panel brings back the size chosen before.
  let size = 9;
  slider(
    [1, MAX_PIXELS, size],
    (value) => `pixelize: ${value}x`,
    (value) => {
      size = value;
      pixelize(size);
    },
  );
  const colours = ['full', 'grey'] as const;
  let shown: (typeof colours)[number] = 'full';
  button(
    () => `color: ${shown}`,
    () => {
      shown = nextOf(colours, shown);
      document.body.classList.toggle('viewer-grey', shown === 'grey');
    },
  );
  // One slider for each part of the pose. Its text is only the name and does not show the value.
  for (const [part, range] of Object.entries(POSE_RANGES) as [PosePart, (typeof POSE_RANGES)[PosePart]][])
    slider(
      range,
      () => part,
      (value) => {
        neutral.pose[part] = value;
        neutral.show();
      },
    );
  // Opening the panel builds the body and applies the chosen pixel size; closing it releases the
  // body and goes back to a size of 1.
  panel.ontoggle = () => {
    neutral.isVisible = panel.open;
    neutral.show();
    pixelize(panel.open ? size : 1);
  };
  return panel;
}
