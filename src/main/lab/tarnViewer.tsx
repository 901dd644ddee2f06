/**
 * 3D viewer for the bodies of the data folder, or of two files dropped here, which stay on this computer. Drag to turn,
 * mouse wheel to zoom.
 * Parameters: race, gender, face, worn (layers, separated by commas), clip, at (seconds), yaw, away, height, faces,
 * wire.
 */

import { signal } from '@preact/signals';
import { render } from 'preact';
import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { TARNWICK_MASTER } from '../../assets/tarnwick/masterFile';
import { readStock } from '../../assets/tarnwick/tarnCharacter';
import { TARNWICK_ARCHIVE } from '../../assets/tarnwick/tarnQbaFile';
import { PLAYER_LAYERS, type PlayerLayer } from '../../core/codes/players';
import { type Gender, RACE_KEYS, type RaceKey } from '../../core/codes/races';
import { clamp } from '../../core/maths/scalar';
import { Renderer } from '../../render/renderer';
import { DYES, type DyeName, dyeOf } from '../../rules/items/dyes';
import { WorldData } from '../../scenes/worldData';
import { getBytes } from '../../systems/data/dataSource';
import { loadBodyStock } from '../../systems/packs/tarnwickData';
import { queryParam, reportFrame, reportLoaded } from '../../systems/pageReport';
import { FACES, TarnStage } from './tarnStage';
import './tarnViewer.css';

const numberParam = (name: string, otherwise: number): number => Number(queryParam(name) ?? otherwise);

interface Choice {
  readonly race: RaceKey;
  readonly gender: Gender;
  readonly face: number;
  readonly worn: ReadonlySet<PlayerLayer>;
  readonly dye: DyeName;
  readonly sheathed: boolean;
  readonly allFaces: boolean;
  readonly isWire: boolean;
}

const choice = signal<Choice>({
  race: (queryParam('race') ?? 'breton') as RaceKey,
  gender: (queryParam('gender') ?? 'male') as Gender,
  face: numberParam('face', 0),
  worn: new Set((queryParam('worn') ?? 'trousers,shirt,boots').split(',') as PlayerLayer[]),
  dye: 'Unchanged',
  sheathed: queryParam('sheathed') !== null,
  allFaces: queryParam('faces') !== null,
  isWire: queryParam('wire') !== null,
});
const status = signal('');
const clip = signal(queryParam('clip') ?? '');
const stage = signal<TarnStage | null>(null);
let renderer: Renderer;

const lookOf = ({ race, gender, face, worn, dye, sheathed }: Choice): BodyLook => ({
  race,
  gender,
  face,
  sheathed,
  worn: PLAYER_LAYERS.filter((layer) => worn.has(layer)).map((layer) => ({ layer, dye: dyeOf(DYES[dye]) })),
});

async function dress(change: Partial<Choice> = {}): Promise<void> {
  choice.value = { ...choice.value, ...change };
  const shown = stage.value;
  if (!shown) return;
  const { allFaces, face, isWire } = choice.value;
  shown.isWire = isWire;
  try {
    const look = lookOf(choice.value);
    const faces = allFaces ? Array.from({ length: FACES }, (_, face) => face) : [face];
    const triangles = await shown.show(faces.map((face) => ({ ...look, face })));
    status.value = `${triangles} triangles`;
  } catch (error) {
    status.value = messageOf(error);
  }
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** An empty name shows the rest pose. */
function play(stock: BodyStock, name: string): void {
  const shown = stage.value;
  if (!shown) return;
  clip.value = name;
  shown.seconds = 0;
  shown.clip = stock.clips.get(name) ?? null;
  if (name === '' || shown.clip) return;
  status.value = `${choice.value.race}\nanim "${name}" refused: there is no such movement in these files`;
}

let stock: BodyStock | null = null;

async function use(found: BodyStock | null): Promise<void> {
  if (!found) {
    status.value = `The data folder has no bodies. Drop ${TARNWICK_ARCHIVE} and ${TARNWICK_MASTER} here: they stay on this computer.`;
    return;
  }
  stock = found;
  stage.value = new TarnStage(renderer, found);
  play(found, clip.value);
  await dress();
}

async function take(files: FileList | null | undefined): Promise<void> {
  const read = (ending: string) =>
    [...(files ?? [])].find(({ name }) => name.toLowerCase().endsWith(ending))?.arrayBuffer();
  const [archive, master] = await Promise.all([read('.qba'), read('.qsm')]);
  if (!archive || !master) {
    status.value = 'Both files are needed: a .qba and a .qsm.';
    return;
  }
  try {
    await use(await readStock(new Uint8Array(archive), new Uint8Array(master)));
  } catch (error) {
    status.value = messageOf(error);
  }
}

function Toggle(props: { readonly name: string; readonly isOn: boolean; readonly press: () => unknown }) {
  return (
    <button type="button" aria-pressed={props.isOn} onClick={props.press}>
      {props.name}
    </button>
  );
}

function Select<Value extends string>(props: {
  readonly name: string;
  readonly values: readonly Value[];
  readonly value: Value;
  readonly pick: (value: Value) => unknown;
}) {
  return (
    <label>
      {props.name}
      <select value={props.value} onChange={(event) => props.pick(event.currentTarget.value as Value)}>
        {props.values.map((value) => (
          <option key={value} value={value}>
            {value || 'none'}
          </option>
        ))}
      </select>
    </label>
  );
}

function Panel() {
  const { race, gender, face, worn, dye, sheathed, allFaces, isWire } = choice.value;
  const shown = stage.value;
  const put = (change: (on: TarnStage) => void) => () => shown && change(shown);
  const wear = (layer: PlayerLayer) => () => {
    const next = new Set(worn);
    if (!next.delete(layer)) next.add(layer);
    return dress({ worn: next });
  };
  return (
    <form>
      <input type="file" multiple accept=".qba,.qsm" onChange={(event) => take(event.currentTarget.files)} />
      <Select name="people" values={RACE_KEYS} value={race} pick={(value) => dress({ race: value })} />
      <Select
        name="sex"
        values={['male', 'female']}
        value={gender}
        pick={(value) => dress({ gender: value })}
      />
      <Select
        name="face"
        values={Array.from({ length: FACES }, (_, index) => String(index))}
        value={String(face)}
        pick={(value) => dress({ face: Number(value) })}
      />
      <Select
        name="dye"
        values={Object.keys(DYES) as DyeName[]}
        value={dye}
        pick={(value) => dress({ dye: value })}
      />
      <Select
        name="movement"
        values={['', ...(stock?.clips.keys() ?? [])]}
        value={clip.value}
        pick={(name) => stock && play(stock, name)}
      />
      <label>
        speed
        <input
          type="range"
          min={0}
          max={2}
          step={0.05}
          defaultValue="1"
          onInput={({ currentTarget }) => {
            if (shown) shown.speed = currentTarget.valueAsNumber;
          }}
        />
      </label>
      <fieldset>
        <Toggle name="all faces" isOn={allFaces} press={() => dress({ allFaces: !allFaces })} />
        <Toggle name="wireframe" isOn={isWire} press={() => dress({ isWire: !isWire })} />
        <Toggle name="sheathed" isOn={sheathed} press={() => dress({ sheathed: !sheathed })} />
        <button type="button" onClick={put((on) => (on.spins = !on.spins))}>
          auto-spin
        </button>
        <button type="button" onClick={put((on) => (on.isPlaying = !on.isPlaying))}>
          pause
        </button>
        <button type="button" onClick={put((on) => on.changeBackground())}>
          bg
        </button>
        <button type="button" onClick={put((on) => on.reset())}>
          reset view
        </button>
      </fieldset>
      <fieldset>
        <legend>wears and holds</legend>
        {PLAYER_LAYERS.map((layer) => (
          <Toggle key={layer} name={layer} isOn={worn.has(layer)} press={wear(layer)} />
        ))}
      </fieldset>
      <p role="status">{status}</p>
    </form>
  );
}

export async function show(page: HTMLElement): Promise<void> {
  page.className = 'tarn-viewer';
  const frame = page.appendChild(document.createElement('div'));
  const canvas = frame.appendChild(document.createElement('canvas'));
  render(<Panel />, page.appendChild(document.createElement('div')));
  renderer = new Renderer(canvas);
  const resize = () => renderer.resize(frame.clientWidth, frame.clientHeight);
  addEventListener('resize', resize);
  resize();
  renderer.setPalette((await WorldData.open(getBytes)).palette);
  page.addEventListener('drop', (event) => {
    event.preventDefault();
    void take(event.dataTransfer?.files);
  });
  canvas.addEventListener('pointermove', ({ buttons, movementX, movementY }) => {
    const shown = stage.value;
    if (buttons === 0 || !shown) return;
    shown.yaw -= movementX / 90;
    shown.height = clamp(shown.height + (movementY * shown.away) / 1200, 0, 2.2);
  });
  canvas.addEventListener('wheel', ({ deltaY }) => stage.value?.zoom(deltaY / 700));
  await use(await loadBodyStock());
  const shown = stage.value;
  if (shown) {
    shown.yaw = (numberParam('yaw', 0) * Math.PI) / 180;
    shown.away = numberParam('away', shown.away);
    shown.height = numberParam('height', shown.height);
    shown.seconds = numberParam('at', 0);
    shown.isPlaying = queryParam('at') === null;
  }
  let [last, frames] = [performance.now(), 0];
  requestAnimationFrame(function draw(now) {
    stage.value?.draw(clamp((now - last) / 1000, 0, 0.1));
    last = now;
    reportFrame(renderer.figures);
    // Bodies only appear once their shaders are compiled.
    if (renderer.isReady && ++frames === 8) reportLoaded();
    requestAnimationFrame(draw);
  });
}
