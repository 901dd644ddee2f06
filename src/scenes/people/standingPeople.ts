/** People who keep to their place: behind a counter, at a table, on a throne, at a gate. */

import type { PlacedFlat } from '../../assets/records';
import { figureArchive, lookOfPicture, type PersonLook } from '../../core/codes/people';
import type { Climate } from '../../core/codes/places';
import type { MutableVec3, Vec3 } from '../../core/units';
import { coatedArchive } from '../../life/towns/coats';
import { coatFor } from '../../life/towns/resident';
import { hasStory, type Resident, seedHere } from '../../life/towns/residents';
import type { Figure } from '../../render/types';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import type { StagedGroup } from '../stagedGroup';
import { USE_REACH } from '../things';
import type { Creature } from './creatures';

/** Someone one can speak to. */
export interface StandingPerson {
  readonly flat: PlacedFlat;
  readonly factionId: number;
  readonly nameSeed: number;
  /** Somebody of a town; of others one knows what their picture tells. */
  readonly who?: Resident;
  readonly position: Vec3;
  readonly yaw: number;
  readonly scene: Scene;
}

/** Somebody's place, and how they hold it. */
export interface Part {
  readonly look: PersonLook;
  readonly coat: number;
  readonly factionId: number;
  readonly nameSeed: number;
  readonly who?: Resident;
  readonly sits: boolean;
  /** Tells their place from any other of the scene. */
  readonly spot: string;
  readonly yaw: number;
  /** Where that is in the scene as it lies now. */
  locate(): Vec3;
}

/** Whoever the player comes this near to looks up. */
const LOOKS_UP = 2.6;
const TURN_RATE = 5;
/** Seconds in which somebody comes into the picture or leaves it. */
const FADES = 0.8;

interface Actor {
  readonly person: StandingPerson;
  readonly part: Part;
  readonly creature: Creature;
  readonly leave: () => void;
}

export class StandingPeople {
  readonly #actors = new Map<string, Actor>();
  /** Pictures of those who are gone already. */
  readonly #going: Figure[] = [];
  /** Whoever comes from now on comes while the player looks on. */
  #opened = false;

  constructor(
    private readonly stage: Stage,
    private readonly scene: Scene,
    private readonly host: SceneHost,
  ) {}

  /** Whoever is here from now on, by a name that stays theirs. One can speak to them at once; their pictures follow. */
  async show(parts: ReadonlyMap<string, Part>): Promise<void> {
    for (const [id, actor] of this.#actors) {
      if (isSamePart(actor.part, parts.get(id))) continue;
      actor.leave();
      this.#actors.delete(id);
    }
    const comes = this.#opened;
    this.#opened = true;
    await Promise.all([...parts].map(([id, part]) => this.#bring(id, part, comes)));
  }

  *present(): Iterable<StandingPerson> {
    for (const { person } of this.#actors.values()) yield person;
  }

  async #bring(id: string, part: Part, comes: boolean): Promise<void> {
    if (this.#actors.has(id)) return;
    const archive = coatedArchive(figureArchive(part.look), part.coat);
    const { art, creatures, things } = this.stage;
    const { sits, yaw } = part;
    const feet: MutableVec3 = [...part.locate()];
    const person: StandingPerson = {
      flat: { archive, record: 0, position: feet },
      factionId: part.factionId,
      nameSeed: part.nameSeed,
      ...(part.who ? { who: part.who } : {}),
      position: feet,
      yaw,
      scene: this.scene,
    };
    const height = sits ? 1.35 : 1.8;
    const creature: Creature = {
      kind: 'walker',
      feet,
      yaw,
      radius: 0.3,
      height,
      figure: null,
      entity: null,
      dead: false,
    };
    creatures.add(creature);
    const takeThing = things.add({
      kind: 'person',
      position: [...feet],
      radius: 0.4,
      height,
      solid: null,
      reach: USE_REACH,
      name: () => this.host.personName(person),
      use: () => this.host.talkTo(person),
    });
    const leave = () => {
      takeThing();
      creatures.remove(creature);
      if (creature.figure) this.#going.push(creature.figure);
    };
    const actor: Actor = { person, part, creature, leave };
    this.#actors.set(id, actor);
    await art.showArchives([archive]);
    if (this.#actors.get(id) !== actor) return;
    creature.figure = art.renderer.createFigure(archive);
    creature.figure.pose = sits ? 'sit' : 'stand';
    if (comes) creature.figure.opacity = 0;
  }

  /** Those who stand turn to whoever comes near, and back to what they were at. */
  update(seconds: number, player: Vec3): void {
    for (let at = this.#going.length - 1; at >= 0; at--) {
      const figure = this.#going[at]!;
      figure.opacity -= seconds / FADES;
      if (figure.opacity > 0) continue;
      this.stage.art.renderer.releaseFigure(figure);
      this.#going.splice(at, 1);
    }
    for (const { part, creature } of this.#actors.values()) {
      const { figure } = creature;
      if (figure && figure.opacity < 1) figure.opacity = Math.min(1, figure.opacity + seconds / FADES);
      if (part.sits) continue;
      const [dx, dz] = [player[0] - creature.feet[0], player[2] - creature.feet[2]];
      const yaw = Math.hypot(dx, dz) < LOOKS_UP ? Math.atan2(dx, dz) : part.yaw;
      const turn = Math.atan2(Math.sin(yaw - creature.yaw), Math.cos(yaw - creature.yaw));
      creature.yaw += turn * Math.min(1, TURN_RATE * seconds);
    }
  }

  release(): void {
    for (const { leave } of this.#actors.values()) leave();
    this.#actors.clear();
    for (const figure of this.#going) this.stage.art.renderer.releaseFigure(figure);
    this.#going.length = 0;
  }
}

const isSamePart = (a: Part, b: Part | undefined): boolean =>
  b !== undefined && a.spot === b.spot && a.nameSeed === b.nameSeed;

/** Whom the data put into the parts of a group, by their place in it. */
export function partsOf(group: StagedGroup, scene: Scene, climate: Climate): Map<string, Part> {
  const parts = new Map<string, Part>();
  const mapId = scene.location?.mapTableData.mapId ?? 0;
  for (const { part, place, name } of group.parts) {
    for (const [flat, { archive, record, person, position }] of part.flats.entries()) {
      const look = person && lookOfPicture(archive, record);
      if (!person || !look || hasStory({ person })) continue;
      const id = `${group.key}/${name}/${flat}`;
      parts.set(id, {
        spot: id,
        look,
        coat: coatFor(look, 0, climate),
        factionId: person.factionId,
        nameSeed: seedHere(person.nameSeed, mapId, scene.site?.key ?? 0),
        sits: false,
        yaw: place.yaw + person.yaw,
        locate: () => group.toScene(position, place),
      });
    }
  }
  return parts;
}
