/**
 * 3D viewer for the bodies and single meshes of the data folder, or of files dropped here, which stay on this computer.
 * Parameters: race, gender, face, worn (layers, separated by commas), clip, at (seconds), yaw, away, height, faces,
 * wire.
 */

import { signal } from '@preact/signals';
import { render } from 'preact';
import type { BodyLook, BodyStock, Clip, SkinMesh } from '../../assets/tarnwick/body';
import { TARNWICK_MASTER } from '../../assets/tarnwick/masterFile';
import { joinPieces, MESHES, type Piece, readStock } from '../../assets/tarnwick/tarnCharacter';
import { readClip, readMesh } from '../../assets/tarnwick/tarnNifMesh';
import { TARNWICK_ARCHIVE, TarnQbaFile } from '../../assets/tarnwick/tarnQbaFile';
import { PLAYER_LAYERS, type PlayerLayer } from '../../core/codes/players';
import { type Gender, RACE_KEYS, type RaceKey } from '../../core/codes/races';
import { clamp } from '../../core/maths/scalar';
import { Renderer } from '../../render/renderer';
import { DYES, type DyeName, dyeOf } from '../../rules/items/dyes';
import { WorldData } from '../../scenes/worldData';
import { getBytes } from '../../systems/data/dataSource';
import { pickFiles } from '../../systems/data/pickedFiles';
import { queryParam, reportFrame, reportLoaded } from '../../systems/pageReport';
import { FACES, TarnStage } from './tarnStage';
import './tarnViewer.css';

const HEADING =
  'TARNWICK MESH VIEWER · drop Tarnwick.qba / .qsm / .nif / .kf · drag to rotate · wheel or pinch to zoom';
const ENDINGS = ['.qba', '.qsm', '.nif', '.kf'] as const;
/** Height of a row of the face sheet in pixels, and the distance in metres from which ten heads fill it. */
const SHEET_ROW = 240;
const SHEET_DISTANCE = 2.6;

/**
 * The fallback counts only if the parameter is absent. An empty text becomes 0, and one that is no
 * number becomes NaN.
 */
const numberParam = (name: string, otherwise: number): number => Number(queryParam(name) ?? otherwise);

/** A mesh by its name, and the bone that it hangs on; '' if it has bones of its own. */
interface Part {
  readonly mesh: string;
  readonly bone: string;
}

/**
 * Everything that decides which meshes are built and how. It is replaced as a whole by dress and
 * not changed in place, so that the signal notices each change.
 */
interface Choice {
  readonly race: RaceKey;
  readonly gender: Gender;
  readonly face: number;
  readonly worn: ReadonlySet<PlayerLayer>;
  readonly dye: DyeName;
  readonly sheathed: boolean;
  readonly allFaces: boolean;
  readonly isWire: boolean;
  readonly isTwoSided: boolean;
  /** Shows a person, and not only `parts`. */
  readonly hasPerson: boolean;
  readonly parts: readonly Part[];
}

/**
 * The page parameters give the first values. They hold before any data is loaded, and open then
 * shows them.
 */
const choice = signal<Choice>({
  race: (queryParam('race') ?? 'breton') as RaceKey,
  gender: (queryParam('gender') ?? 'male') as Gender,
  face: numberParam('face', 0),
  worn: new Set((queryParam('worn') ?? 'trousers,shirt,boots').split(',') as PlayerLayer[]),
  dye: 'Unchanged',
  sheathed: queryParam('sheathed') !== null,
  allFaces: queryParam('faces') !== null,
  isWire: queryParam('wire') !== null,
  isTwoSided: false,
  hasPerson: true,
  parts: [],
});
const status = signal('no data loaded - your files stay in this tab, nothing uploads');
/**
 * Name of the chosen movement, '' for the rest pose. A name from the page parameters waits here
 * until open plays it.
 */
const clip = signal(queryParam('clip') ?? '');
/**
 * Null until open has read an archive. The panel, the pointer handlers and the frame loop all
 * check for that.
 */
const stage = signal<TarnStage | null>(null);
const meshFilter = signal('');
const bone = signal('');
/** The next chosen mesh is added to what is shown. */
const addsParts = signal(false);
/**
 * Assigned in show before any archive is opened, because open hands it to the new stage.
 */
let renderer: Renderer;

interface Files {
  readonly archive: TarnQbaFile;
  readonly stock: BodyStock;
  /** Those of the archive, and dropped ones. */
  readonly clips: ReadonlyMap<string, Clip>;
  readonly dropped: ReadonlyMap<string, SkinMesh>;
}
/**
 * Replaced as a whole when files are opened or dropped, so that the lists in the panel are drawn
 * again.
 */
const files = signal<Files | null>(null);

/**
 * Dropped meshes come first. Archive names lose their MESHES prefix here, and pieceOf puts it back
 * to read them; entries without the prefix are left out.
 */
const meshNames = ({ archive, dropped }: Files): readonly string[] => [
  ...dropped.keys(),
  ...archive.entries.flatMap(({ name }) => (name.startsWith(MESHES) ? name.slice(MESHES.length) : [])),
];

/**
 * A dropped mesh takes precedence over one of the same name in the archive, which is then not read
 * at all. The bone '' becomes null, so that the piece keeps its own bones.
 */
async function pieceOf({ archive, stock, dropped }: Files, part: Part): Promise<Piece> {
  const mesh =
    dropped.get(part.mesh) ?? readMesh(await archive.read(MESHES + part.mesh), stock.skeleton.bones.length);
  return { mesh, colours: [], bone: part.bone || null };
}

/**
 * Layers come out in the order of PLAYER_LAYERS, whatever the order in which they were put on, and
 * all take the one chosen dye.
 */
const lookOf = ({ race, gender, face, worn, dye, sheathed }: Choice): BodyLook => ({
  race,
  gender,
  face,
  sheathed,
  worn: PLAYER_LAYERS.filter((layer) => worn.has(layer)).map((layer) => ({ layer, dye: dyeOf(DYES[dye]) })),
});

/**
 * The same look ten times, with faces 0 to 9 in place of the chosen one. Several meshes make the
 * stage show heads only; loose parts are not included.
 */
const headsOf = ({ stock }: Files, chosen: Choice): Promise<readonly SkinMesh[]> =>
  Promise.all(Array.from({ length: FACES }, (_, face) => stock.dress(lookOf({ ...chosen, face }))));

/**
 * Joins the person and the parts into a single mesh. The list has one entry for that reason, and
 * the stage then shows the body whole and not as a head in the grid.
 */
async function figureOf(from: Files, chosen: Choice): Promise<readonly SkinMesh[]> {
  const person = chosen.hasPerson && (await from.stock.dress(lookOf(chosen)));
  const parts = await Promise.all(chosen.parts.map((part) => pieceOf(from, part)));
  const pieces = person ? [{ mesh: person, colours: [], bone: null }, ...parts] : parts;
  return [joinPieces(from.stock.skeleton, pieces)];
}

/**
 * The way by which each change of the figure reaches the stage: the change is merged into the
 * choice, the meshes are built from it, and the status gets the triangle count or the error.
 * Without an argument it builds the present choice again.
 */
async function dress(change: Partial<Choice> = {}): Promise<void> {
  choice.value = { ...choice.value, ...change };
  const [shown, from, chosen] = [stage.value, files.value, choice.value];
  // Without data the choice is still kept, so a later open shows what was picked before.
  if (!shown || !from) return;
  // Set before show, which reads both flags when it builds the bodies. A change of either flag
  // therefore needs a new call.
  shown.isWire = chosen.isWire;
  shown.isTwoSided = chosen.isTwoSided;
  try {
    const triangles = await shown.show(chosen.allFaces ? headsOf(from, chosen) : figureOf(from, chosen));
    status.value = `${triangles} triangles`;
  } catch (error) {
    status.value = messageOf(error);
  }
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

const showPerson = (change: Partial<Choice>): Promise<void> => dress({ hasPerson: true, ...change });

/**
 * With "add part" on, the mesh joins what is shown. Otherwise it replaces the other parts and
 * hides the person, while an empty name removes the parts and leaves the person as it was. The
 * face grid is switched off in both cases, since it has no parts.
 */
function showMesh(mesh: string): Promise<void> {
  const part = { mesh, bone: bone.value };
  const { hasPerson, parts } = choice.value;
  return addsParts.value
    ? dress({ parts: [...parts, part], allFaces: false })
    : dress({ parts: mesh ? [part] : [], hasPerson: mesh === '' && hasPerson, allFaces: false });
}

/** An empty name shows the rest pose. */
function play(name: string): void {
  const shown = stage.value;
  if (!shown) return;
  clip.value = name;
  // A new movement starts from its beginning, even if it is the one that was already playing.
  shown.seconds = 0;
  // An unknown name gives null, so the body goes to its rest pose and the status below says why.
  shown.clip = files.value?.clips.get(name) ?? null;
  if (name === '' || shown.clip) return;
  status.value = `${choice.value.race}\nanim "${name}" refused: there is no such movement in these files`;
}

/**
 * Reads the stock first: if that fails, the former files and stage stay in use. The stage is new
 * each time, so view, speed and time start from their defaults.
 */
async function open(archive: Uint8Array, master: Uint8Array): Promise<void> {
  const stock = await readStock(archive, master);
  files.value = { archive: new TarnQbaFile(archive), stock, clips: stock.clips, dropped: new Map() };
  stage.value = new TarnStage(renderer, stock);
  // The map of dropped meshes is empty now, so parts chosen from the former files must go as well.
  await showPerson({ parts: [] });
  // Comes after the figure is shown, because the triangle count would otherwise replace a message
  // about a missing movement.
  play(clip.value);
}

/**
 * Sorts the files by their endings, opens a new pair first and then the loose meshes and clips.
 * Complaints are collected on the way and shown together at the end, so one unsuitable file does
 * not stop the others.
 */
async function take(taken: readonly File[]): Promise<void> {
  const bytesOf = async (file: File) => new Uint8Array(await file.arrayBuffer());
  const named = (ending: string) => taken.filter(({ name }) => name.toLowerCase().endsWith(ending));
  const messages = taken
    .filter(({ name }) => !ENDINGS.some((ending) => name.toLowerCase().endsWith(ending)))
    .map(({ name }) => `${name}: not a ${ENDINGS.join(' or ')}`);
  // Only the first file of each of the two kinds is used.
  const [[archive], [master]] = [named('.qba'), named('.qsm')];
  try {
    if (archive && master) await open(await bytesOf(archive), await bytesOf(master));
    else if (archive || master) messages.push('Both files are needed: a .qba and a .qsm.');
    // Read after open, so that meshes dropped together with a new pair are read with the new
    // skeleton.
    const before = files.value;
    const loose = [...named('.nif'), ...named('.kf')];
    if (!before && loose.length > 0) messages.push('Drop a .qba and a .qsm first: they have the skeleton.');
    // One after another, meshes before clips, so the last mesh is the one left on show. An error
    // ends the loop, but files already taken stay.
    for (const file of before ? loose : []) await takeLoose(file.name, await bytesOf(file));
  } catch (error) {
    messages.push(messageOf(error));
  }
  // Without a complaint the status keeps what dress or play wrote there.
  if (messages.length > 0) status.value = messages.join('\n');
}

async function takeLoose(name: string, bytes: Uint8Array): Promise<void> {
  // Callers make sure that an archive is open. What remains in rest is the archive itself.
  const { stock, clips, dropped, ...rest } = files.value!;
  const bones = stock.skeleton.bones.length;
  if (/\.kf$/i.test(name)) {
    const read = readClip(bytes, bones, () => 0);
    // Stored before play is called, because play looks the clip up by name. The name comes from
    // inside the file, and a clip that already has it is replaced.
    files.value = { ...rest, stock, dropped, clips: new Map(clips).set(read.name, read) };
    play(read.name);
    return;
  }
  // Here the file name is the key, so dropping a changed file again replaces the earlier mesh.
  files.value = { ...rest, stock, clips, dropped: new Map(dropped).set(name, readMesh(bytes, bones)) };
  await showMesh(name);
}

/** Saves a picture with the heads of all peoples. */
async function saveFaceSheet(): Promise<void> {
  const [shown, from, chosen] = [stage.value, files.value, choice.value];
  if (!shown || !from) return;
  const { canvas } = renderer;
  // Keeps the proportions of the canvas: one of 1600 by 800 pixels gives cells of 480 by 240.
  const width = Math.round((SHEET_ROW * canvas.width) / canvas.height);
  const sheet = document.createElement('canvas');
  Object.assign(sheet, { width: width * 2, height: SHEET_ROW * from.stock.peoples.length });
  const context = sheet.getContext('2d')!;
  // These are the three values that reset changes. They are put back once the sheet is saved.
  const { away, yaw, height } = shown;
  shown.reset();
  // Must follow reset, which sets the distance to its own start value.
  shown.away = SHEET_DISTANCE;
  for (const [row, race] of from.stock.peoples.entries()) {
    for (const [column, gender] of (['male', 'female'] as const).entries()) {
      status.value = `${race}, ${gender}`;
      // Each cell waits for its ten heads, since the stage holds one set at a time. The empty set
      // leaves out all worn layers.
      await shown.show(headsOf(from, { ...chosen, race: race as RaceKey, gender, worn: new Set() }));
      // The canvas has a picture only until the current task ends.
      shown.draw(0);
      context.drawImage(canvas, column * width, row * SHEET_ROW, width, SHEET_ROW);
    }
  }
  const link = document.createElement('a');
  link.href = sheet.toDataURL('image/png');
  link.download = 'faces.png';
  link.click();
  Object.assign(shown, { away, yaw, height });
  // Brings back the chosen figure, and with it the triangle count in the status.
  await dress();
}

function Toggle(props: { readonly name: string; readonly isOn: boolean; readonly press: () => unknown }) {
  return (
    <button type="button" aria-pressed={props.isOn} onClick={props.press}>
      {props.name}
    </button>
  );
}

/**
 * A labelled list of texts. The value '' is shown as "none", while pick still receives ''.
 */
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

function MeshChoice({ from }: { readonly from: Files }) {
  const { parts } = choice.value;
  const wanted = meshFilter.value.toLowerCase();
  // The list stands for the part added last; earlier parts stay on show but cannot be changed
  // here.
  const shown = parts.at(-1)?.mesh ?? '';
  // The shown mesh stays in the list even if the filter does not match it, because the select
  // needs an option for its value.
  const names = meshNames(from).filter((name) => name === shown || name.toLowerCase().includes(wanted));
  return (
    <>
      <label>
        filter
        <input type="search" onInput={({ currentTarget }) => (meshFilter.value = currentTarget.value)} />
      </label>
      <Select name="mesh" values={['', ...names]} value={shown} pick={showMesh} />
      <Select
        name="hangs on"
        values={['', ...from.stock.skeleton.bones.map(({ name }) => name)]}
        value={bone.value}
        pick={(name) => {
          // Remembered for the next mesh, and applied at once to the last part if there is one.
          // That part is copied with its new bone, and the others are passed on unchanged.
          bone.value = name;
          const last = parts.at(-1);
          return last && dress({ parts: [...parts.slice(0, -1), { ...last, bone: name }] });
        }}
      />
      <Toggle
        name="add part"
        isOn={addsParts.value}
        press={() => {
          addsParts.value = !addsParts.value;
        }}
      />
    </>
  );
}

function Panel() {
  const { race, gender, face, worn, dye, sheathed, allFaces, isWire, isTwoSided } = choice.value;
  const [shown, from] = [stage.value, files.value];
  // Makes a handler that changes the stage directly. Nothing is built again, because the next
  // frame reads the new value; before any data is open it does nothing.
  const put = (change: (on: TarnStage) => void) => () => shown && change(shown);
  const wear = (layer: PlayerLayer) => () => {
    // Works on a copy, because the set in the current choice must stay as it is.
    const next = new Set(worn);
    // delete returns false if the layer was not worn, and only then is it put on.
    if (!next.delete(layer)) next.add(layer);
    return showPerson({ worn: next });
  };
  return (
    <form>
      <p>{HEADING}</p>
      <button type="button" onClick={() => pickFiles(ENDINGS).then((picked) => picked && take(picked))}>
        open files
      </button>
      <Select name="people" values={RACE_KEYS} value={race} pick={(value) => showPerson({ race: value })} />
      <Select
        name="sex"
        values={['male', 'female']}
        value={gender}
        pick={(value) => showPerson({ gender: value })}
      />
      <Select
        name="face"
        values={Array.from({ length: FACES }, (_, index) => String(index))}
        value={String(face)}
        pick={(value) => showPerson({ face: Number(value) })}
      />
      <Select
        name="dye"
        values={Object.keys(DYES) as DyeName[]}
        value={dye}
        pick={(value) => showPerson({ dye: value })}
      />
      {from && <MeshChoice from={from} />}
      <Select name="movement" values={['', ...(from?.clips.keys() ?? [])]} value={clip.value} pick={play} />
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
        <button type="button" onClick={saveFaceSheet}>
          face sheet
        </button>
        <Toggle name="wireframe" isOn={isWire} press={() => dress({ isWire: !isWire })} />
        <Toggle name="two-sided" isOn={isTwoSided} press={() => dress({ isTwoSided: !isTwoSided })} />
        <Toggle name="sheathed" isOn={sheathed} press={() => showPerson({ sheathed: !sheathed })} />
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

/**
 * One pointer turns the body and moves the camera up or down, two pointers zoom. The map holds the
 * last event of each pointer that is pressed, so a mouse that only hovers has no entry and moves
 * nothing.
 */
function followPointers(canvas: HTMLCanvasElement): void {
  const fingers = new Map<number, PointerEvent>();
  canvas.addEventListener('pointerdown', (event) => fingers.set(event.pointerId, event));
  for (const end of ['pointerup', 'pointercancel', 'pointerleave'] as const)
    canvas.addEventListener(end, ({ pointerId }) => fingers.delete(pointerId));
  canvas.addEventListener('pointermove', (event) => {
    const shown = stage.value;
    const before = fingers.get(event.pointerId);
    if (!shown || !before) return;
    fingers.set(event.pointerId, event);
    const other = [...fingers.values()].find(({ pointerId }) => pointerId !== event.pointerId);
    if (other) {
      // At least one pixel, so that neither the division nor the logarithm meets a zero.
      const distance = ({ clientX, clientY }: PointerEvent) =>
        Math.max(1, Math.hypot(clientX - other.clientX, clientY - other.clientY));
      // Fingers that move from 100 to 200 pixels apart give log2(0.5) = -1, which halves the
      // distance to the body.
      shown.zoom(Math.log2(distance(before) / distance(event)));
      return;
    }
    // 90 pixels turn the body by one radian.
    shown.yaw -= (event.clientX - before.clientX) / 90;
    // Grows with the distance, so that a drag feels alike near and far: 120 pixels at 3.4 m move
    // the camera by 0.34 m.
    shown.height = clamp(shown.height + ((event.clientY - before.clientY) * shown.away) / 1200, 0, 2.2);
  });
  // 700 units of wheel travel double the distance.
  canvas.addEventListener('wheel', ({ deltaY }) => stage.value?.zoom(deltaY / 700));
}

/**
 * Puts the panel on the page first, then loads the palette and tries the two files of the data
 * folder. The frame loop starts in either case and draws as soon as there is a stage.
 */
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
    void take([...(event.dataTransfer?.files ?? [])]);
  });
  followPointers(canvas);
  // A file that cannot be had becomes null instead of an error, and the page then waits for
  // dropped files.
  const [archive, master] = await Promise.all(
    [TARNWICK_ARCHIVE, TARNWICK_MASTER].map((name) => getBytes(name).catch(() => null)),
  );
  if (archive && master) await open(archive, master);
  // The view parameters apply to the stage opened here. One opened later from dropped files starts
  // with its defaults.
  const shown = stage.value;
  if (shown) {
    shown.yaw = (numberParam('yaw', 0) * Math.PI) / 180;
    shown.away = numberParam('away', shown.away);
    shown.height = numberParam('height', shown.height);
    // Must come after open, because play sets the time back to 0.
    shown.seconds = numberParam('at', 0);
    // A given time also stops the clip, so the page shows exactly that moment.
    shown.isPlaying = queryParam('at') === null;
  }
  let [last, frames] = [performance.now(), 0];
  requestAnimationFrame(function draw(now) {
    // A frame counts for at most 0.1 seconds, so the body does not jump after the tab was hidden.
    // The lower limit covers a first frame time that lies before the starting time.
    stage.value?.draw(clamp((now - last) / 1000, 0, 0.1));
    last = now;
    reportFrame(renderer.figures);
    // Bodies only appear once their shaders are compiled.
    if (renderer.isReady && ++frames === 8) reportLoaded();
    requestAnimationFrame(draw);
  });
}
