/** Foes of the open land: they come by climate and hour, alone or in small bands, and lose interest far away. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import type { MutableVec3 } from '../../core/units';
import { createFoe } from '../../rules/foes/createFoe';
import { drawFoe, type EncounterPlace } from '../../rules/foes/encounters';
import { foeRow } from '../../rules/foes/foeTable';
import { WILD_KEY } from '../exterior/wildStage';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';
import { isPassing } from './roadParty';
import { SPAWN_EYE, SpawnSearch } from './spawnSearch';

export interface Whereabouts {
  readonly inTown: boolean;
  readonly hour: number;
  readonly climate: Climate;
  readonly swimming: boolean;
  readonly level: number;
  /** Height of the bare ground, or NaN where none stands yet. */
  groundHeight(x: number, z: number): number;
}

/** Real seconds between two throws of the dice. */
const EVERY = 15;
const [NEAR, FAR] = [32, 52];
/** Beyond this they are out of the story, unless they fight. */
const GONE = 130;
const MOST = 4;
/** Beasts and robbers of a kind keep together this often. */
const BAND_CHANCE = 0.25;

const isNight = (hour: number): boolean => hour < 5.5 || hour > 20.5;

export function encounterPlace({ inTown, hour, climate, swimming }: Whereabouts): EncounterPlace | null {
  if (swimming) return 'water';
  if (inTown) return isNight(hour) ? 'town' : null;
  if (isNight(hour)) return 'night';
  return climate === CLIMATE.Sea ? 'wild' : `wild ${climate}`;
}

/** Chance of a meeting at each throw. */
function chanceOf(place: EncounterPlace): number {
  if (place === 'town') return 0.07;
  return place === 'night' ? 0.16 : place === 'water' ? 0.12 : 0.07;
}

/** Bandits in their camp, beasts in their den and travellers on their road are not here for the player. */
const mindsItsOwn = (foe: Foe) => foe.key.startsWith(WILD_KEY) || isPassing(foe);
const abroad = ({ foes }: FightStage) => foes.filter((foe) => !foe.dead && !mindsItsOwn(foe)).length;

export class Wanderers {
  #left = EVERY * 2;
  #come = 0;

  constructor(private readonly stage: FightStage) {}

  update(seconds: number, where: () => Whereabouts): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    this.#sendAway();
    const { stage } = this;
    const at = where();
    const place = encounterPlace(at);
    if (!place || abroad(stage) >= MOST || stage.random() >= chanceOf(place)) return;
    void this.come(place, at);
  }

  #sendAway(): void {
    const { feet } = this.stage.player;
    for (const foe of [...this.stage.foes]) {
      if (mindsItsOwn(foe)) continue;
      const away = Math.hypot(foe.feet[0] - feet[0], foe.feet[2] - feet[2]);
      if (away > GONE) this.stage.remove(foe);
    }
  }

  /** Somebody comes; answers who, or nobody when there is no place to come from. */
  async come(place: EncounterPlace, at: Whereabouts): Promise<Foe | null> {
    const { stage } = this;
    const { random } = stage;
    const id = drawFoe(place, at.level, random, random());
    await stage.prepare([id]);
    const count = random() < BAND_CHANCE && foeRow(id).level <= at.level ? 2 : 1;
    let first: Foe | null = null;
    for (let n = 0; n < count && !stage.closed; n++) {
      const spot = openSpot(stage, at, NEAR, FAR);
      if (!spot) continue;
      const { feet } = stage.player;
      const yaw = Math.atan2(feet[0] - spot[0], feet[2] - spot[2]) + (random() - 0.5) * 2;
      const foe = stage.add(
        createFoe(id, at.level, random),
        spot,
        yaw,
        `wanderer${stage.foes.length}_${this.#come++}`,
      );
      first ??= foe;
    }
    return first;
  }
}

/** Somewhere between two distances from the player, on open ground with room around it. */
export function openSpot(stage: FightStage, at: Whereabouts, near: number, far: number): MutableVec3 | null {
  const [x, , z] = stage.player.feet;
  for (let tries = 0; tries < 12; tries++) {
    const angle = stage.random() * Math.PI * 2;
    const away = near + stage.random() * (far - near);
    const px = x + Math.sin(angle) * away;
    const pz = z + Math.cos(angle) * away;
    const y = at.groundHeight(px, pz);
    if (!Number.isFinite(y)) continue;
    const water = stage.waterAt(px, pz);
    const wet = water !== null && water - y > 1;
    if (wet !== at.swimming) continue;
    const open = stage.collider.raycast([px, y + 0.6, pz], [0, 1, 0], 30) === Infinity;
    if (!open || stage.collider.sphereOverlaps([px, y + 1, pz], 0.5).length > 0) continue;
    return [px, at.swimming && water !== null ? (y + water) / 2 : y, pz];
  }
  return null;
}

/** Somebody steps out of the dark beside a sleeper, and knows that he is there. */
export async function ambush(stage: FightStage, place: EncounterPlace, level: number): Promise<Foe | null> {
  const { player, random, collider } = stage;
  const id = drawFoe(place, level, random, random());
  const [x, y, z] = player.feet;
  const taken = (px: number, py: number, pz: number) =>
    stage.fighters.some(({ feet }) => Math.hypot(feet[0] - px, feet[1] - py, feet[2] - pz) < 1.2);
  const search = new SpawnSearch(collider, [x, y + SPAWN_EYE, z], random() * Math.PI * 2, 0, taken, random);
  const spot = search.find({ minDistance: 3, maxDistance: 9, lineOfSightCheck: false });
  if (!spot) return null;
  await stage.prepare([id]);
  if (stage.closed) return null;
  const foe = stage.add(
    createFoe(id, level, random),
    spot,
    Math.atan2(x - spot[0], z - spot[2]),
    `ambush${stage.foes.length}`,
  );
  foe.ai.struckBy(player, 0, stage);
  return foe;
}
