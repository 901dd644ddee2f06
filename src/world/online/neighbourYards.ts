/** Shows what other players have put into the yards of their houses. */

import { flatDistance } from '../../core/maths/points';
import { type NeighbourYard, readYards } from '../../rules/online/yards';
import type { PlacedPiece } from '../../rules/property/furnishings';
import type { TownStage } from '../../scenes/exterior/townStage';
import { PlacedPieces, preparePieces } from '../../scenes/interior/placedPieces';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { Yard } from '../home/yard';
import type { Holdings } from '../towns/holdings';
import type { Uses } from '../uses';

/** Metres within which yards are decorated, by the player's setting. */
const RANGE_M = { off: 0, metres60: 60, town: Infinity } as const;
/** Seconds between checks for a new town, and between two requests for its yards. */
const [CHECK_INTERVAL_S, REQUEST_INTERVAL_S] = [1, 180];

export class NeighbourYards {
  #town: TownStage | null = null;
  #yards: readonly NeighbourYard[] = [];
  readonly #standing: {
    readonly yard: Yard;
    readonly shown: PlacedPieces;
    readonly pieces: readonly PlacedPiece[];
    isNear: boolean;
  }[] = [];
  #untilCheck = 0;
  #untilRequest = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'controller' | 'departing' | 'doors' | 'drawing' | 'origin' | 'playedFrame' | 'townHere'
    >,
    private readonly holdings: Holdings,
    /** Requests the yards of a town by its map id. Returns null without an answer. */
    private readonly ask: (town: number) => Promise<unknown>,
  ) {
    world.doors.buildingName.answer('neighbour', ({ key, location }) => {
      const here = this.#town?.plan.location.mapTableData.mapId === location.mapTableData.mapId;
      const yard = here ? this.#yards.find(({ building }) => building === key) : undefined;
      return yard ? t('holdings.residence', { name: yard.owner }) : null;
    });
    this.#undo = [
      world.playedFrame.on((seconds) => this.#pass(seconds)),
      world.drawing.on(() => {
        if (!world.controller.inner) for (const { shown } of this.#standing) shown.draw();
      }),
      world.departing.on(() => this.#leave()),
    ];
  }

  #pass(seconds: number): void {
    this.#untilRequest -= seconds;
    this.#untilCheck -= seconds;
    const { controller } = this.world;
    if (this.#untilCheck > 0 || controller.mode !== 'exterior') return;
    this.#untilCheck = CHECK_INTERVAL_S;
    this.#showNear();
    const town = this.world.townHere();
    if (town !== this.#town) this.#leave();
    if (!town?.isWhole || (town === this.#town && this.#untilRequest > 0)) return;
    this.#town = town;
    this.#untilRequest = REQUEST_INTERVAL_S;
    void this.#layOut(town);
  }

  /** Decorates the yards within the player's range. */
  #showNear(): void {
    const { pos } = this.world.body;
    const range = RANGE_M[readSetting('Peers', 'Yards')];
    for (const standing of this.#standing) {
      const { yard, shown, pieces } = standing;
      const isNear = flatDistance(pos, yard.corner) < range;
      if (isNear === standing.isNear) continue;
      standing.isNear = isNear;
      shown.show(isNear ? pieces : []);
      yard.setObstacles(isNear ? pieces : []);
    }
  }

  async #layOut(town: TownStage): Promise<void> {
    const { world, holdings } = this;
    const told = await this.ask(town.plan.location.mapTableData.mapId);
    // No answer: keep what is shown.
    if (told === null) return;
    const yards = readYards(told);
    const { scene } = world.controller;
    const { art } = scene.stage;
    const sites = new Map(town.sites.map((site) => [site.key, site]));
    // The player's own house is shown by its own feature.
    const others = yards.filter(({ building }) => {
      const site = sites.get(building);
      return site !== undefined && !holdings.owns(site);
    });
    await preparePieces(
      art,
      others.flatMap(({ pieces }) => pieces),
    );
    // The player has left the town meanwhile, or entered a house: ask again on return.
    if (this.#town !== town || world.controller.scene !== scene || scene.mode !== 'exterior') {
      this.#untilRequest = 0;
      return;
    }
    this.#clear();
    this.#yards = others;
    for (const { building, pieces } of others) {
      const yard = Yard.around(town, sites.get(building)!, (model) => art.data.mesh(model));
      if (!yard) continue;
      const toScene = ([x, y, z]: readonly [number, number, number]) => {
        const [ox, oy, oz] = yard.corner;
        return [x + ox, y + oy, z + oz] as const;
      };
      const shown = new PlacedPieces(scene.stage, toScene, world.origin, `yard:${building}/`);
      // Pieces outside their yard are ignored, whatever the other game sends.
      const own = pieces.filter(({ position }) => yard.ownerOf(position) === null);
      this.#standing.push({ yard, shown, pieces: own, isNear: false });
    }
    this.#showNear();
  }

  #clear(): void {
    for (const { yard, shown } of this.#standing.splice(0)) {
      yard.setObstacles([]);
      shown.release();
    }
  }

  #leave(): void {
    this.#clear();
    this.#town = null;
    this.#yards = [];
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}
