/** People who are in a scene because of a quest or the story, including named characters. */

import { figureArchive, genderOfLook, PEOPLE, WALKERS } from '../../core/codes/people';
import type { Climate } from '../../core/codes/places';
import { foeArchive, PEOPLE_ARCHIVE, WALKERS_ARCHIVE } from '../../core/codes/textures';
import { Lifetime } from '../../core/lifetime';
import { runToEnd } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import { coatedArchive } from '../../life/towns/coats';
import { type Person, residentOf } from '../../life/towns/resident';
import { individualOf } from '../../quests/individuals';
import type { TownLooks } from '../../quests/questHost';
import { FOES } from '../../rules/foes/foeTable';
import type { Creature } from '../../scenes/people/creatures';
import type { Scene, StandingPerson } from '../../scenes/scene';
import { USE_REACH } from '../../scenes/things';
import type { Uses } from '../uses';

export interface Role {
  /** Their id in quests. */
  readonly npc: string;
  readonly name: string;
  readonly sex: 'male' | 'female';
  readonly faction: number;
  readonly looks?: TownLooks;
}

export interface Spot {
  readonly position: Vec3;
  readonly yaw: number;
}

export interface Look {
  readonly archive: number;
  readonly record: number;
  /** A sprite with views from all sides, instead of a flat one. */
  readonly isFigure: boolean;
}

const LOOK_NAMES: readonly string[] = PEOPLE;

/** Named characters have their own look. All others look like townspeople. */
export function lookOf({ faction, sex, looks }: Pick<Role, 'faction' | 'sex' | 'looks'>, nameSeed = 0): Look {
  if (looks) {
    return { archive: coatedArchive(figureArchive(looks.look), looks.coat), record: 0, isFigure: true };
  }
  const look = individualOf(faction)?.look ?? '';
  const record = LOOK_NAMES.indexOf(look);
  if (record >= 0) return { archive: PEOPLE_ARCHIVE, record, isFigure: false };
  const foe = FOES.find(({ name }) => name === look);
  if (foe) return { archive: foeArchive(foe.id), record: 0, isFigure: true };
  const walkers = WALKERS.flatMap((walker, at) => (genderOfLook(walker) === sex ? [at] : []));
  const archive = WALKERS_ARCHIVE + (walkers[nameSeed % walkers.length] ?? 0);
  return { archive, record: 0, isFigure: true };
}

export const seedOf = (npc: string): number =>
  [...npc].reduce((seed, letter) => (seed * 31 + letter.charCodeAt(0)) & 0x7fff, 7);

/** The same face and colours wherever they appear. */
export function personOf(
  role: Omit<Role, 'faction'> & { readonly faction?: number },
  climate: Climate,
): Person {
  const seed = seedOf(role.npc);
  return { ...residentOf(lookOf({ faction: 0, ...role }, seed), seed, climate), name: role.name };
}

export class QuestPeople {
  /** The role of a person on stage. */
  readonly #roles = new WeakMap<StandingPerson, Role>();

  constructor(private readonly world: Uses<'personName' | 'talkTo'>) {}

  roleOf(person: StandingPerson): Role | undefined {
    return this.#roles.get(person);
  }

  /** Returns the function that removes them. */
  show(scene: Scene, role: Role, { position, yaw }: Spot): () => void {
    const { stage } = scene;
    const nameSeed = seedOf(role.npc);
    const { archive, record, isFigure } = lookOf(role, nameSeed);
    /** The stage moves this point with the floating origin. */
    const at: MutableVec3 = [...position];
    const somebody: StandingPerson = {
      flat: { archive, record, position: [0, 0, 0] },
      factionId: role.faction,
      nameSeed,
      isOfStory: true,
      position: at,
      yaw,
      scene,
    };
    this.#roles.set(somebody, role);
    const life = new Lifetime();
    const silence = stage.things.add({
      kind: 'person',
      position: at,
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => this.world.personName(somebody),
      use: () => this.world.talkTo(somebody),
    });
    life.onEnd(silence);
    void life.after(stage.art.showArchives([archive]), () =>
      life.onEnd(isFigure ? showFigure(scene, archive, [...at], yaw) : showFlat(scene, record, at)),
    );
    return () => life.end();
  }
}

function showFigure({ stage }: Scene, archive: number, feet: MutableVec3, yaw: number): () => void {
  const figure = stage.art.renderer.createFigure(archive);
  const creature: Creature = {
    kind: 'walker',
    feet,
    yaw,
    radius: 0.3,
    height: 1.8,
    figure,
    entity: null,
    dead: false,
  };
  stage.creatures.add(creature);
  return () => {
    stage.creatures.remove(creature);
    figure.release();
  };
}

function showFlat({ stage }: Scene, record: number, feet: Vec3): () => void {
  const { renderer } = stage.art;
  const flat = { archive: PEOPLE_ARCHIVE, record, position: [0, 0, 0] } as const;
  const standing = runToEnd(renderer.createFlats([flat], () => feet));
  return () => standing.release();
}
