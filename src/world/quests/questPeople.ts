/** People who are in a scene because of a quest or the story, including named characters. */

import { figureArchive, genderOfLook, PEOPLE, WALKERS } from '../../core/codes/people';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { foeArchive, SEAT_BEHIND_FEET } from '../../core/codes/textures';
import { Lifetime } from '../../core/lifetime';
import type { MutableVec3, Vec3 } from '../../core/units';
import { coatedArchive, OWN_COATS } from '../../life/towns/coats';
import { isSouthern, type Person, residentOf } from '../../life/towns/resident';
import { individualOf, npcOfIndividual } from '../../quests/individuals';
import type { Role } from '../../quests/machine/ending';
import { tradeText } from '../../quests/machine/macros';
import { FOES } from '../../rules/foes/foeTable';
import type { Creature } from '../../scenes/people/creatures';
import type { Scene, StandingPerson } from '../../scenes/scene';
import { USE_REACH } from '../../scenes/things';
import type { Uses } from '../uses';
import type { FurnishedRoom } from './questRooms';
import { townId } from './waitingGivers';

export interface Spot {
  readonly position: Vec3;
  readonly yaw: number;
}

export interface Look {
  readonly archive: number;
  readonly record: number;
}

/**
 * Named characters have their own look. All others look like the townspeople of this climate, also the followers of a
 * Daedra prince, who have the prince's faction. Without `npc`, the character of the faction is meant.
 */
export function lookOf(
  {
    faction,
    sex,
    looks,
    npc = npcOfIndividual(faction),
  }: Pick<Role, 'faction' | 'sex' | 'looks'> & Partial<Pick<Role, 'npc'>>,
  nameSeed = 0,
  climate: Climate = CLIMATE.Woodlands,
): Look {
  if (looks) return { archive: coatedArchive(figureArchive(looks.look), looks.coat), record: 0 };
  const named = npc === npcOfIndividual(faction) ? individualOf(faction) : undefined;
  const { look = '', coat = null } = named ?? {};
  const person = PEOPLE.find((known) => known === look);
  if (person) return { archive: coatedArchive(figureArchive(person), coat ? OWN_COATS[coat] : 0), record: 0 };
  const foe = FOES.find(({ name }) => name === look);
  if (foe) return { archive: foeArchive(foe.id), record: 0 };
  const isFromSouth = isSouthern(climate);
  const walkers = WALKERS.filter(
    (walker) => genderOfLook(walker) === sex && walker.startsWith('south') === isFromSouth,
  );
  return { archive: figureArchive(walkers[nameSeed % walkers.length] ?? WALKERS[0]), record: 0 };
}

export const seedOf = (npc: string): number =>
  [...npc].reduce((seed, letter) => (seed * 31 + letter.charCodeAt(0)) & 0x7fff, 7);

/** The same face and colours wherever they appear. */
export function personOf(
  role: Omit<Role, 'faction'> & { readonly faction?: number },
  climate: Climate,
): Person {
  const seed = seedOf(role.npc);
  return { ...residentOf(lookOf({ faction: 0, ...role }, seed, climate), seed, climate), name: role.name };
}

/** Height of the seats for which the sitting figures are drawn. */
const CHAIR_HEIGHT_M = 0.46;

export class QuestPeople {
  /** The role of a person on stage. */
  readonly #roles = new WeakMap<StandingPerson, Role>();
  readonly #onStage = new Set<StandingPerson>();

  constructor(private readonly world: Uses<'climateHere' | 'origin' | 'personLabel' | 'played' | 'talkTo'>) {}

  roleOf(person: StandingPerson): Role | undefined {
    return this.#roles.get(person);
  }

  /** The id that quests have for a person. */
  npcOf(person: StandingPerson): string {
    const { scene, nameSeed } = person;
    const ownId = townId(scene.location?.mapTableData.mapId ?? 0, scene.site?.key ?? 0, nameSeed);
    return this.roleOf(person)?.npc ?? ownId;
  }

  /** Where somebody is in the house: several people may have the same name. Null if they are not there. */
  positionOf(npc: string, residents: Iterable<StandingPerson>): Vec3 | null {
    const isIt = (person: StandingPerson) => this.npcOf(person) === npc;
    return [...this.#onStage, ...residents].find(isIt)?.position ?? null;
  }

  /** Returns the function that removes them. Their furniture is shown separately. */
  show(scene: Scene, role: Role, room: FurnishedRoom): () => void {
    const { spot, seat } = room;
    const { trade, sex } = role;
    const { stage } = scene;
    const { art } = stage;
    const { yaw } = spot;
    const nameSeed = seedOf(role.likeness ?? role.npc);
    const look = lookOf(role, nameSeed, this.world.climateHere());
    const ahead = seat === null ? 0 : SEAT_BEHIND_FEET;
    // On a high chair the feet do not reach the floor.
    const lift = seat === null ? 0 : Math.max(0, seat - CHAIR_HEIGHT_M);
    const [x, y, z] = spot.position;
    /** The stage moves this point with the floating origin. */
    const at: MutableVec3 = [x + Math.sin(yaw) * ahead, y + lift, z + Math.cos(yaw) * ahead];
    const height = seat === null ? 1.8 : 1.35;
    const somebody: StandingPerson = {
      flat: { ...look, position: [0, 0, 0] },
      factionId: role.faction,
      nameSeed,
      isOfStory: true,
      ...(trade ? { trade: () => tradeText(trade, sex) } : {}),
      position: at,
      yaw,
      scene,
    };
    this.#roles.set(somebody, role);
    const life = new Lifetime();
    this.#onStage.add(somebody);
    life.onEnd(() => this.#onStage.delete(somebody));
    life.onEnd(
      stage.things.add({
        kind: 'person',
        position: at,
        radius: 0.4,
        height,
        solid: null,
        reach: USE_REACH,
        name: () => this.world.personLabel(somebody),
        use: () => this.world.talkTo(somebody),
      }),
    );
    const { archive } = look;
    const place = {
      feet: [...at] as MutableVec3,
      yaw,
      height,
      pose: seat === null ? 'stand' : 'sit',
    } as const;
    void life.after(art.showArchives([archive]), () => life.onEnd(showFigure(scene, archive, place)));
    return () => life.end();
  }
}

interface Standing {
  readonly feet: MutableVec3;
  readonly yaw: number;
  readonly height: number;
  readonly pose: 'stand' | 'sit';
}

function showFigure({ stage }: Scene, archive: number, { feet, yaw, height, pose }: Standing): () => void {
  const figure = stage.art.renderer.createFigure(archive);
  figure.pose = pose;
  const creature: Creature = {
    kind: 'walker',
    feet,
    yaw,
    radius: 0.3,
    height,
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
