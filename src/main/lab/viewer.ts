/**
 * 3D viewer for sprites: players in any clothes and pose, and the looks of all foes and townspeople. Drag to turn,
 * mouse wheel to zoom.
 */

import { FIRST_HUMAN_FOE, FOE } from '../../core/codes/foes';
import { figureArchive, PERSON_LOOKS } from '../../core/codes/people';
import { PLAYER_LAYERS, type PlayerLayer } from '../../core/codes/players';
import { RACE_KEYS } from '../../core/codes/races';
import { FIGURE_POSES, type FigurePose, foeArchive } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import { airOf } from '../../land/weather/weather';
import { Renderer } from '../../render/renderer';
import type { Camera, Environment, Figure } from '../../render/types';
import { FOES, type FoeRow } from '../../rules/foes/foeTable';
import { DYES } from '../../rules/items/dyes';
import type { PeerLook } from '../../rules/online/looks';
import { packLayers } from '../../rules/online/wornLook';
import { WornFigures } from '../../scenes/people/wornFigure';
import { SceneArt } from '../../scenes/sceneArt';
import { WorldData } from '../../scenes/worldData';
import { getBytes } from '../../systems/data/dataSource';
import { queryParam, reportFrame, reportLoaded } from '../../systems/pageReport';
import { addButton, NeutralFigure, neutralPanel, nextOf } from './neutralFigure';
import './viewer.css';
import { plainRoom } from './plainRoom';

/**
 * These names are compared with the layer names in PLAYER_LAYERS when the figure is put together.
 */
const WEAPONS = ['none', 'dagger', 'sword', 'greatsword', 'axe', 'mace', 'staff', 'bow'] as const;
const DRESSED: readonly PlayerLayer[] = ['trousers', 'shirt', 'boots'];
const DRAPES = ['None', 'Cloak', 'Robe', 'Hood'] as const;
const POSES = Object.keys(FIGURE_POSES) as FigurePose[];
const BACKGROUNDS: readonly Vec3[] = [
  [0.09, 0.12, 0.15],
  [0.01, 0.01, 0.015],
  [0.6, 0.56, 0.48],
  [0.1, 0.2, 0.06],
];
/**
 * Radians per second: a full turn takes about seven seconds.
 */
const SPIN = 0.9;
const [MIN_DISTANCE, MAX_DISTANCE, START_DISTANCE] = [1.6, 9, 3.6];

/** A foe or townsperson that the viewer can show, with a caption. */
interface Design {
  /**
   * Also the key by which the lists in the panel and the design parameter find a design.
   */
  readonly name: string;
  readonly archive: number;
  readonly says: string;
}

const says = ({ name, level, damage }: FoeRow): string =>
  `${name} · level ${level} · ${damage.min}-${damage.max} damage`;
/**
 * The caption comes from the foe's own row unless another one is given.
 */
const designOf = (foe: FoeRow, line = says(foe)): Design => ({
  name: foe.name,
  archive: foeArchive(foe.id),
  says: line,
});
const foesThat = (suit: (foe: FoeRow) => boolean) => FOES.filter(suit).map((foe) => designOf(foe));
const isOrc = ({ id }: FoeRow) =>
  [FOE.Orc, FOE.OrcSergeant, FOE.OrcShaman, FOE.OrcWarlord].some((one) => one === id);
/**
 * Relies on the ids of the atronachs lying next to each other in FOE.
 */
const isAtronach = ({ id }: FoeRow) => id >= FOE.FireAtronach && id <= FOE.IceAtronach;

/**
 * Each key becomes one list in the panel. The groups are filtered independently, by id or by kind,
 * so a foe may stand in more than one. The atronachs get a fixed caption in place of their own
 * numbers.
 */
const DESIGNS: Readonly<Record<string, readonly Design[]>> = {
  villager: PERSON_LOOKS.map((look) => ({ name: look, archive: figureArchive(look), says: look })),
  orc: foesThat(isOrc),
  undead: foesThat(({ kind }) => kind === 'undead'),
  classes: foesThat(({ id }) => id >= FIRST_HUMAN_FOE),
  atronach: FOES.filter(isAtronach).map((foe) =>
    designOf(foe, `${foe.name} · level 16 · 5-15 damage (all four are)`),
  ),
  beast: foesThat(({ kind }) => kind === 'animal'),
  daedra: foesThat(({ kind }) => kind === 'daedra'),
};

/** Yaw of the figure; null if it can be turned. */
const VIEWS = { orbit: null, front: Math.PI, side: -Math.PI / 2, back: 0 } as const;
type View = keyof typeof VIEWS;

/**
 * The one figure on show and the choices behind it. Changes to clothes, race or design take effect
 * only with the next call of show, while pose, speed and view are read by pass in each frame.
 */
class Dummy {
  readonly worn = new Set<PlayerLayer>(DRESSED);
  race: (typeof RACE_KEYS)[number] = 'breton';
  gender: PeerLook['gender'] = 'male';
  weapon: (typeof WEAPONS)[number] = 'none';
  drape: (typeof DRAPES)[number] = 'None';
  design: Design | null = null;
  pose: FigurePose = 'stand';
  /** Playback speed; 1 is normal. */
  speed = 1;
  spins = true;
  view: View = 'orbit';
  away = START_DISTANCE;
  /** Shown in place of the figure while its panel is open. */
  readonly neutral: NeutralFigure;
  /**
   * Half a turn, the same as the front view.
   */
  #yaw = Math.PI;
  #figure: Figure | null = null;
  #asked = 0;
  /**
   * Time within the animation, already multiplied by the speed.
   */
  #seconds = 0;
  /** Remaining seconds of a one-time pose, such as a blow. */
  #left = 0;
  readonly #worn: WornFigures;

  constructor(private readonly art: SceneArt) {
    this.#worn = new WornFigures(art);
    this.neutral = new NeutralFigure(art.renderer);
  }

  /** If called again while a figure is loading, only the last call shows its own. */
  async show(): Promise<void> {
    // Numbers the calls. One that finds a higher number after its wait leaves the figure alone.
    const asked = ++this.#asked;
    const archive = await this.#archive();
    if (asked !== this.#asked) return;
    // The former figure stays until the new archive is ready, so there is no empty moment between
    // them.
    this.#figure?.release();
    this.#figure = this.art.renderer.createFigure(archive);
  }

  /**
   * Loads what is needed and returns the number of the archive. A chosen design takes precedence,
   * and the clothes are then ignored but not forgotten.
   */
  async #archive(): Promise<number> {
    if (this.design) {
      await this.art.showArchives([this.design.archive]);
      return this.design.archive;
    }
    const { race, gender, weapon, drape } = this;
    const extra = [weapon, drape.toLowerCase()];
    // Weapon and drape count as worn without being in the set, so changing one needs no removal of
    // the last. Filtering PLAYER_LAYERS keeps the layers in their fixed order.
    const layers = PLAYER_LAYERS.filter((layer) => this.worn.has(layer) || extra.includes(layer));
    const worn = packLayers(layers.map((layer) => ({ layer, dye: DYES.Unchanged })));
    const rest = {
      figure: 'fighterMan',
      beast: null,
      isPale: false,
      level: 1,
      career: '',
      face: 0,
      doll: [],
      onMap: false,
    } as const;
    return this.#worn.archiveOf({ ...rest, race, gender, worn });
  }

  /**
   * Plays a pose once and then lets pass return to the chosen one. The time starts at 0 so that
   * the first frame comes first; 5 frames at 10 per second would last half a second.
   */
  act(pose: FigurePose): void {
    const { frames, perSecond } = FIGURE_POSES[pose];
    this.#left = frames / perSecond;
    this.#seconds = 0;
    if (this.#figure) this.#figure.pose = pose;
    if (pose === 'strike') this.neutral.strike();
  }

  turn(by: number): void {
    this.#yaw += by;
  }

  /**
   * Called once per frame. The neutral figure moves on even while no sprite is loaded, and both
   * get the same yaw.
   */
  pass(seconds: number): void {
    const figure = this.#figure;
    if (this.spins) this.#yaw += SPIN * seconds;
    // Only null gives way to the free yaw. The back view is 0, which || would wrongly skip.
    const yaw = VIEWS[this.view] ?? this.#yaw;
    this.neutral.pass(seconds, yaw);
    if (!figure) return;
    figure.yaw = yaw;
    figure.visible = !this.neutral.isVisible;
    this.#seconds += seconds * this.speed;
    // Counts down at the playback speed, so a slow blow is still shown to its end. Until then the
    // chosen pose waits.
    if (this.#left > 0) this.#left -= seconds * this.speed;
    else figure.pose = this.pose;
    const { frames, perSecond } = FIGURE_POSES[figure.pose];
    // The remainder makes the pose loop: with a length of 0.5 seconds, 1.2 seconds give 0.2.
    figure.poseTime = this.#seconds % (frames / perSecond);
  }

  reset(): void {
    this.away = START_DISTANCE;
    this.#yaw = Math.PI;
  }
}

export async function show(stage: HTMLElement): Promise<void> {
  const canvas = stage.appendChild(document.createElement('canvas'));
  const renderer = new Renderer(canvas);
  // A size of 2 draws half as many pixels in each direction. resize reads the present value, so it
  // must be called after each change.
  let pixelSize = 1;
  const resize = () => renderer.resize(innerWidth / pixelSize, innerHeight / pixelSize);
  addEventListener('resize', resize);
  resize();
  const data = await WorldData.open(getBytes);
  renderer.setPalette(data.palette);
  const dummy = new Dummy(new SceneArt(renderer, data));

  const environment: Environment = {
    minutes: 720,
    seconds: 0,
    season: 'summer',
    air: airOf('sunny'),
    surroundings: plainRoom(BACKGROUNDS[0]!),
    submerged: false,
  };
  const line = document.createElement('p');
  const panel = stage.appendChild(document.createElement('form'));
  panel.className = 'viewer-panel';
  // The label is a function because many captions show a value that changes with a press.
  const button = (label: () => string, press: () => unknown) => addButton(panel, label, press);
  // Wraps a change of clothes or person: it makes the change, gives up the chosen design, sets the
  // design lists back to their headings and loads the new figure. Changes of pose or view do
  // without it, since they need no other archive.
  const redress = (change: () => void) => () => {
    change();
    dummy.design = null;
    // The lists are created further down, which is fine because this runs only on a press.
    for (const choice of designs.values()) choice.value = '';
    void dummy.show();
  };
  const wears = (layer: PlayerLayer) =>
    redress(() => (dummy.worn.has(layer) ? dummy.worn.delete(layer) : dummy.worn.add(layer)));
  let background = 0;
  button(
    () => 'auto-spin',
    () => {
      dummy.spins = !dummy.spins;
    },
  );
  button(
    () => 'reset view',
    () => dummy.reset(),
  );
  button(
    () => `view: ${dummy.view}`,
    () => {
      dummy.view = nextOf(Object.keys(VIEWS) as View[], dummy.view);
    },
  );
  button(
    () => 'bg',
    () => {
      background = (background + 1) % BACKGROUNDS.length;
      environment.surroundings = plainRoom(BACKGROUNDS[background]!);
    },
  );
  button(
    () => 'walk',
    () => {
      // Any other pose, not only standing, turns into walking.
      dummy.pose = dummy.pose === 'walk' ? 'stand' : 'walk';
    },
  );
  button(
    () => `pose: ${dummy.pose === 'stand' ? 'none' : dummy.pose}`,
    () => {
      dummy.pose = nextOf(POSES, dummy.pose);
    },
  );
  button(
    () => `weapon: ${dummy.weapon}`,
    redress(() => {
      dummy.weapon = nextOf(WEAPONS, dummy.weapon);
    }),
  );
  button(
    () => 'hurt',
    () => dummy.act('hurt'),
  );
  button(
    () => 'strike',
    () => dummy.act('strike'),
  );
  button(() => 'pauldrons', wears('pauldrons'));
  button(() => 'helm', wears('helm'));
  button(
    () => `race: ${dummy.race}`,
    redress(() => {
      dummy.race = nextOf(RACE_KEYS, dummy.race);
      // The neutral figure has its own race and must be told, as show does not touch it.
      dummy.neutral.setRace(dummy.race);
    }),
  );
  button(
    () => dummy.gender,
    redress(() => {
      dummy.gender = dummy.gender === 'male' ? 'female' : 'male';
    }),
  );
  button(
    () => `drape: ${dummy.drape}`,
    redress(() => {
      dummy.drape = nextOf(DRAPES, dummy.drape);
    }),
  );
  const speed = document.createElement('input');
  Object.assign(speed, { type: 'range', min: 10, max: 100, value: 50 });
  const shown = document.createElement('output');
  const showSpeed = () => {
    shown.value = `SPD ${speed.value}`;
    // The middle of the slider is normal speed: 10 gives 0.2, 50 gives 1 and 100 gives 2.
    dummy.speed = speed.valueAsNumber / 50;
  };
  speed.oninput = showSpeed;
  // Called once by hand, because setting the value from code raises no input event.
  showSpeed();
  panel.append(speed, shown);
  const designs = new Map<string, HTMLSelectElement>();
  for (const [kind, looks] of Object.entries(DESIGNS)) {
    const choice = document.createElement('select');
    choice.title = `${kind} designs: editor only, no game wiring`;
    choice.append(new Option(kind, ''), ...looks.map(({ name }) => new Option(name, name)));
    choice.onchange = () => {
      const design = looks.find(({ name }) => name === choice.value);
      // The first option is only the heading and has no design, so choosing it leaves the figure
      // as it is.
      if (!design) return;
      // One design at a time: the other lists return to their headings. Setting them from code
      // raises no change event, so their handlers do not run.
      for (const other of designs.values()) if (other !== choice) other.value = '';
      line.textContent = design.says;
      dummy.design = design;
      void dummy.show();
    };
    designs.set(kind, choice);
    panel.append(choice);
  }
  // The neutral panel decides the pixel size, and the canvas is fitted again at once.
  const neutral = neutralPanel(dummy.neutral, (size) => {
    pixelSize = size;
    resize();
  });
  panel.append(neutral, line);

  // Searches all groups in their order, and the first design of that name wins. Without a match
  // the dressed figure is shown.
  const wished = queryParam('design');
  dummy.design =
    Object.values(DESIGNS)
      .flat()
      .find(({ name }) => name === wished) ?? null;
  line.textContent = dummy.design?.says ?? '';
  // The frame loop starts only after this, so its first frame already has a figure.
  await dummy.show();
  canvas.addEventListener('pointermove', ({ buttons, movementX }) => {
    // Turns while any button is held: 80 pixels make one radian.
    if (buttons !== 0) dummy.turn(-movementX / 80);
  });
  canvas.addEventListener('wheel', ({ deltaY }) => {
    dummy.away = clamp(dummy.away + deltaY / 300, MIN_DISTANCE, MAX_DISTANCE);
  });
  const camera: Camera = { position: [0, 0.8, 0], yaw: 0, pitch: 0, roll: 0, fieldOfView: 0.8 };
  let [last, frames] = [performance.now(), 0];
  requestAnimationFrame(function draw(now) {
    // At most 0.1 seconds per frame, so a pause of the page does not make the figure leap. A first
    // frame time before the starting time counts as 0.
    const seconds = clamp((now - last) / 1000, 0, 0.1);
    last = now;
    dummy.pass(seconds);
    // The figure stays in the middle and the camera moves back along z.
    camera.position[2] = -dummy.away;
    renderer.beginFrame(camera, environment, seconds);
    renderer.endFrame();
    reportFrame(renderer.figures);
    if (++frames === 5) reportLoaded();
    requestAnimationFrame(draw);
  });
}
