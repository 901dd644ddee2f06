/**
 * Animation data of separately drawn parts. Controllers list the states of a part and the transitions between them,
 * clips hold the curves, and a rig is a controller with its own clips.
 */

import { isNumber, isRecord, numberOf, recordOf, recordsOf, textOf, type UnknownRecord } from '../core/loose';

/** Time, the three factors of the cubic to the next key, and the value at that time. */
export type StreamedKey = readonly [time: number, a: number, b: number, c: number, value: number];

export interface ClipCurve {
  /** Hash of the part that it moves. */
  readonly path: number;
  /** `euler`: degrees about x, y and z. `scale`: factors. */
  readonly attribute: string;
  readonly components: readonly (readonly StreamedKey[])[];
}

export interface AnimationClip {
  readonly start: number;
  readonly stop: number;
  readonly loop: boolean;
  readonly events: readonly { readonly time: number; readonly functionName: string }[];
  readonly curves: readonly ClipCurve[];
}

/** A leaf plays a clip; other nodes blend their children, along one parameter or in two dimensions. */
export interface MotionNode {
  readonly clip: string | null;
  readonly param: string;
  readonly paramY: string;
  readonly children: readonly number[];
  readonly thresholds: readonly number[];
  readonly positions: readonly (readonly [x: number, y: number])[];
}

export interface Transition {
  readonly to: string;
  readonly duration: number;
  readonly exitTime: number;
  readonly hasExitTime: boolean;
  readonly conditions: readonly { readonly param: string; readonly holds: boolean }[];
}

export interface AnimationState {
  readonly name: string;
  readonly speed: number;
  readonly speedParam: string | null;
  /** Empty if the state poses nothing. */
  readonly motion: readonly MotionNode[];
  readonly transitions: readonly Transition[];
}

export interface AnimationController {
  readonly params: ReadonlyMap<string, number>;
  readonly defaultState: string;
  readonly states: ReadonlyMap<string, AnimationState>;
}

export interface AnimationTable {
  readonly controllers: ReadonlyMap<string, AnimationController>;
  readonly clips: ReadonlyMap<string, AnimationClip>;
  /** By rig: its controller, and the clips that replace those of the controller. */
  readonly rigs: ReadonlyMap<string, { readonly base: string; readonly clips: ReadonlyMap<string, string> }>;
}

const listOf = (raw: unknown): readonly unknown[] => (Array.isArray(raw) ? raw : []);

function mapOf<T>(raw: unknown, read: (entry: UnknownRecord) => T): ReadonlyMap<string, T> {
  return new Map(Object.entries(recordOf(raw)).map(([name, entry]) => [name, read(recordOf(entry))]));
}

function readKey(raw: unknown): StreamedKey {
  const parts = listOf(raw);
  if (parts.length !== 5 || !parts.every(isNumber)) throw new Error('[animations] a key needs five numbers');
  return parts as unknown as StreamedKey;
}

const readClip = (clip: UnknownRecord): AnimationClip => ({
  start: numberOf(clip['start']),
  stop: numberOf(clip['stop'], 1),
  loop: clip['loop'] === true,
  events: recordsOf(clip['events']).map((event) => ({
    time: numberOf(event['time']),
    functionName: textOf(event['functionName']),
  })),
  curves: recordsOf(clip['curves']).map((curve) => ({
    path: numberOf(curve['path']),
    attribute: textOf(curve['attribute']),
    components: recordsOf(curve['components']).map(({ streamed }) => listOf(streamed).map(readKey)),
  })),
});

const readNode = (node: UnknownRecord): MotionNode => ({
  clip: typeof node['clip'] === 'string' ? node['clip'] : null,
  param: textOf(node['param']),
  paramY: textOf(node['paramY']),
  children: listOf(node['children']).map((child) => numberOf(child)),
  thresholds: listOf(node['thresholds']).map((threshold) => numberOf(threshold)),
  positions: listOf(node['positions']).map((at) => {
    const [x, y] = listOf(at);
    return [numberOf(x), numberOf(y)] as const;
  }),
});

const readState = (state: UnknownRecord): AnimationState => ({
  name: textOf(state['name']),
  speed: numberOf(state['speed'], 1),
  speedParam: typeof state['speedParam'] === 'string' ? state['speedParam'] : null,
  motion: recordsOf(state['motion']).map(readNode),
  transitions: recordsOf(state['transitions']).map((transition) => ({
    to: textOf(transition['to']),
    duration: numberOf(transition['duration']),
    exitTime: numberOf(transition['exitTime']),
    hasExitTime: transition['hasExitTime'] === true,
    conditions: recordsOf(transition['conditions']).map(({ mode, param }) => ({
      param: textOf(param),
      holds: mode === 'If',
    })),
  })),
});

/** Reads the first layer only: every controller has exactly one. */
function readController(controller: UnknownRecord): AnimationController {
  const [layer = {}] = recordsOf(controller['layers']);
  const states = recordsOf(layer['states']).map(readState);
  return {
    params: new Map(
      recordsOf(controller['params']).map((param) => [
        textOf(param['name']),
        param['default'] === true ? 1 : numberOf(param['default']),
      ]),
    ),
    defaultState: textOf(layer['defaultState']),
    states: new Map(states.map((state) => [state.name, state])),
  };
}

/** Throws an error that names the missing part if a reference in the table leads nowhere. */
export function readAnimationTable(raw: unknown): AnimationTable {
  if (!isRecord(raw)) throw new Error('[animations] this is no table');
  const table: AnimationTable = {
    controllers: mapOf(raw['controllers'], readController),
    clips: mapOf(raw['clips'], readClip),
    rigs: mapOf(raw['overrides'], (rig) => ({
      base: textOf(rig['base']),
      clips: new Map(
        listOf(rig['clips']).flatMap((pair) => {
          const [from, to] = listOf(pair);
          return typeof from === 'string' && typeof to === 'string' ? [[from, to] as const] : [];
        }),
      ),
    })),
  };
  const missing = (what: string) => new Error(`[animations] ${what} is missing`);
  for (const [name, { base, clips }] of table.rigs) {
    if (!table.controllers.has(base)) throw missing(`the controller "${base}" of ${name}`);
    for (const clip of clips.values())
      if (!table.clips.has(clip)) throw missing(`the clip "${clip}" of ${name}`);
  }
  return table;
}

/** Value of a curve at a time; before the first key it is the start value. */
export function curveAt(keys: readonly StreamedKey[], time: number): number {
  let last = keys.length - 1;
  while (last > 0 && keys[last]![0] > time) last--;
  const key = keys[last];
  if (!key) return 0;
  const u = time - key[0];
  return key[1] === 0 && key[2] === 0 && key[3] === 0
    ? key[4]
    : ((key[1] * u + key[2]) * u + key[3]) * u + key[4];
}
