/** Models and textures on the GPU, shared by all scenes. */

import type { ScenePart, TextureArchive } from '../assets/records';
import { LIT_WINDOWS } from '../core/codes/textures';
import { runInSlices, runToEnd, type Steps } from '../core/steps';
import { CoatedArchive, uncoated } from '../life/towns/coats';
import { TurnedPlants, turnedBy } from '../life/wilds/foliage';
import type { Renderer } from '../render/renderer';
import type { GpuMesh } from '../render/types';
import type { WorldData } from './worldData';

/** The archives that have the lit versions of an archive's windows. */
const LIT_ARCHIVES = new Map<number, number[]>();
for (const keys of LIT_WINDOWS) {
  const [dark = 0, lit = 0] = keys.map((key) => Number.parseInt(key, 10));
  if (dark !== lit) LIT_ARCHIVES.set(dark, [...(LIT_ARCHIVES.get(dark) ?? []), lit]);
}

function inItsColours(plain: TextureArchive, coat: number): TextureArchive {
  const turned = turnedBy(coat);
  if (turned) return new TurnedPlants(plain, turned);
  return coat === 0 ? plain : new CoatedArchive(plain, coat);
}

export class SceneArt {
  readonly #meshes = new Map<number, GpuMesh>();
  readonly #archives = new Map<number, Promise<void>>();

  constructor(
    readonly renderer: Renderer,
    readonly data: WorldData,
  ) {}

  /** A separate mesh for a moving model: doors, levers, lifts. */
  gpuMesh(modelId: number): GpuMesh {
    let mesh = this.#meshes.get(modelId);
    if (!mesh) {
      mesh = this.renderer.createMesh(this.data.mesh(modelId), `model ${modelId}`);
      this.#meshes.set(modelId, mesh);
    }
    return mesh;
  }

  /** Loads texture archives into the renderer. */
  async showArchives(archives: Iterable<number>): Promise<void> {
    const wanted = [...archives];
    const lit = wanted.flatMap((archive) => LIT_ARCHIVES.get(archive) ?? []);
    await Promise.all([...wanted, ...lit].map((archive) => this.#show(archive)));
  }

  #show(number: number): Promise<void> {
    let shown = this.#archives.get(number);
    if (!shown) {
      const { archive, coat } = uncoated(number);
      shown = this.data.archive(archive).then((plain) => {
        if (plain) this.renderer.addArchive(inItsColours(plain, coat));
      });
      this.#archives.set(number, shown);
      // A failed load is tried again by the next caller.
      shown.catch(() => this.#archives.delete(number));
    }
    return shown;
  }

  /** Loads the textures of parts. Must be done before they are added. */
  async prepare(parts: Iterable<ScenePart>): Promise<void> {
    await this.showArchives(runToEnd(this.#archivesOf(parts)));
  }

  /** Like `prepare`, but reads the models in slices of limited time, for parts that are needed later. */
  async prepareAhead(parts: Iterable<ScenePart>, slice?: () => number): Promise<void> {
    await this.showArchives(await runInSlices(this.#archivesOf(parts), slice));
  }

  /** The same for single models; `worn` has textures that replace theirs. */
  async prepareModels(models: Iterable<number>, worn: Iterable<string> = []): Promise<void> {
    const own = [...models].flatMap((id) => this.data.mesh(id).subMeshes.map((part) => part.textureArchive));
    await this.showArchives(new Set([...own, ...[...worn].map((texture) => Number.parseInt(texture, 10))]));
  }

  *#archivesOf(parts: Iterable<ScenePart>): Steps<Set<number>> {
    const wanted = new Set<number>();
    for (const part of parts) {
      for (const { archive } of part.flats) wanted.add(archive);
      for (const { modelId } of [...part.models, ...part.doors]) {
        for (const { textureArchive } of this.data.mesh(modelId).subMeshes) wanted.add(textureArchive);
        yield;
      }
    }
    return wanted;
  }
}
