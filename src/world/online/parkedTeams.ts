/** Horses and wagons that wait for other players, who see the player's own in the same way. */

import { Lifetime } from '../../core/lifetime';
import { copyPoint } from '../../core/maths/points';
import { metresFromUnits, unitsFromMetres } from '../../core/units';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Body } from '../../rules/online/messages';
import { POLE } from '../../scenes/exterior/wagonBody';
import { addHorse, type StandingHorse } from '../../scenes/people/standingHorse';
import { roadHeight } from '../openGround';
import type { Uses } from '../uses';
import { PeerWagons } from './peerWagons';

/**
 * Message interval, and timeout after which a parked horse and wagon are removed, in milliseconds. The timeout is long
 * because players who are indoors or far away send no messages.
 */
const [SEND_INTERVAL_MS, TIMEOUT_MS] = [4000, 600_000];
/** A horse this near to the place before a wagon is hitched to it, in metres. */
const HITCHED_RANGE_M = 0.7;

type Told = Body<'team'>;

interface Team {
  told: Told;
  at: number;
  horse: StandingHorse | null;
  /** Set while the horse is shown or loading. */
  life: Lifetime | null;
}

export class ParkedTeams {
  readonly #teams = new Map<string, Team>();
  readonly #wagons: PeerWagons;
  #sentAt = Number.NEGATIVE_INFINITY;
  /** When the player's own horse or wagon was last parked. */
  #parkedAt = Number.NEGATIVE_INFINITY;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'controller' | 'departing' | 'groundHeight' | 'mount' | 'origin' | 'playAt' | 'streamer' | 'wardrobe'
    >,
    private readonly client: Pick<RareziSessionClient, 'on' | 'peers' | 'send'>,
  ) {
    this.#wagons = new PeerWagons(world);
    this.#undo = [
      client.on('team', (from, told) => this.#receive(from, told)),
      // Keeps the data: owners who are indoors cannot send it again.
      world.controller.left.on(() => this.#hide()),
      // The player's own horse and wagon are added a moment later. A message before that would report them as gone.
      world.controller.entered.on(() => {
        this.#sentAt = performance.now();
      }),
      world.departing.on(() => this.#teams.clear()),
    ];
  }

  #receive(from: string, told: Told): void {
    if (this.world.controller.mode !== 'exterior') return;
    const team = this.#teams.get(from) ?? { told, at: 0, horse: null, life: null };
    this.#teams.set(from, team);
    team.told = told;
    team.at = performance.now();
    if (!told.horse || team.horse?.isOutdated()) this.#removeHorse(team);
    if (!told.horse || !team.horse) return;
    const { feet, yaw } = this.#placeOf(told.horse);
    copyPoint(team.horse.creature.feet, feet);
    team.horse.creature.yaw = yaw;
  }

  /** Whether the land is loaded there. Horse and wagon get their height only once. */
  #hasGround({ x, z }: NonNullable<Told['horse']>): boolean {
    return this.world.streamer.isReadyAt(...this.#local(x, z));
  }

  #placeOf({ x, z, yaw }: NonNullable<Told['horse']>) {
    const [east, north] = this.#local(x, z);
    return { feet: [east, roadHeight(this.world, east, north), north] as [number, number, number], yaw };
  }

  #local(x: number, z: number): readonly [x: number, z: number] {
    return this.world.streamer.localFromWorld(unitsFromMetres(x), unitsFromMetres(z));
  }

  async #showHorse(team: Team): Promise<void> {
    const { world } = this;
    const life = new Lifetime();
    team.life = life;
    const locate = () => this.#placeOf(team.told.horse!);
    const horse = await addHorse(world.controller.scene.stage, world.wardrobe, life, locate);
    if (!life.over) team.horse = horse;
  }

  #removeHorse(team: Team): void {
    team.life?.end();
    team.life = null;
    team.horse = null;
  }

  /** Call once a frame. */
  update(seconds: number): void {
    if (this.world.controller.mode !== 'exterior') return;
    const now = performance.now();
    for (const [owner, team] of this.#teams) {
      if (now - team.at > TIMEOUT_MS) {
        this.#removeHorse(team);
        this.#teams.delete(owner);
      } else this.#draw(owner, team, seconds);
    }
    this.#wagons.draw();
    this.#send(now);
  }

  #draw(owner: string, team: Team, seconds: number): void {
    const { told, horse } = team;
    const { wagon } = told;
    if (told.horse && !team.life && this.#hasGround(told.horse)) void this.#showHorse(team);
    const creature = horse?.creature;
    if (creature) horse.round?.show(creature.feet, creature.yaw, 0, seconds);
    if (!wagon || !this.#hasGround(wagon)) return;
    const [x, z] = this.#local(wagon.x, wagon.z);
    const [px, pz] = [x + Math.sin(wagon.yaw) * POLE, z + Math.cos(wagon.yaw) * POLE];
    const isHitched = creature && Math.hypot(creature.feet[0] - px, creature.feet[2] - pz) < HITCHED_RANGE_M;
    this.#wagons.park(owner, x, z, wagon.yaw, isHitched ? creature : null);
  }

  #send(now: number): void {
    const { client, world } = this;
    if (now - this.#sentAt < SEND_INTERVAL_MS || client.peers.size === 0) return;
    this.#sentAt = now;
    const { horse, wagon } = world.mount.parked();
    if (horse !== null || wagon !== null) this.#parkedAt = now;
    // Other games may still show them, because they were out of range when the team left.
    if (now - this.#parkedAt > TIMEOUT_MS) return;
    const place = (at: typeof horse) =>
      at && { x: round(metresFromUnits(at.x)), z: round(metresFromUnits(at.z)), yaw: round(at.yaw) };
    client.send('team', { horse: place(horse), wagon: place(wagon) });
  }

  #hide(): void {
    for (const team of this.#teams.values()) this.#removeHorse(team);
    this.#wagons.end();
  }

  end(): void {
    this.#hide();
    for (const undo of this.#undo) undo();
  }
}

const round = (value: number): number => Math.round(value * 100) / 100;
