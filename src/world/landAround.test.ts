/*
 * Plants a Highlands map pixel once for each foliage and checks which texture archives `plant`
 * asks for. The stage is a stub that only records archive numbers, so nothing is loaded or drawn.
 */
import { expect, it } from 'vitest';
import { CLIMATE } from '../core/codes/places';
import { natureArchive } from '../core/codes/textures';
import type { Ground } from '../land/ground/ground';
import type { Stage } from '../scenes/stage';
import { LandWorkshop } from './landAround';

it.each([
  ['spring', 'summer'],
  ['summer', 'summer'],
  ['autumn', 'summer'],
  ['winter', 'winter'],
] as const)(
  'in %s the textures of grass are those of %s, on meadows and on the shore',
  async (foliage, season) => {
    const loaded = new Set<number>();
    const art = {
      data: { maps: { getClimateIndex: () => CLIMATE.Highlands } },
      showArchives: async (archives: readonly number[]) => {
        for (const archive of archives) loaded.add(archive);
      },
    };
    const [stage, unused] = [{ art } as unknown as Stage, {} as never];
    const land = new LandWorkshop(stage, unused, unused, unused, unused, unused, unused, unused);
    // One wet square is enough to add the sea's grass to the climate's own. The function that
    // `plant` returns is not called, so the stub needs no renderer.
    await land.plant({ px: 1, py: 1, picture: { highest: 0, wetSquares: 1 } } as Ground, foliage);
    expect([...loaded]).toEqual(
      expect.arrayContaining([natureArchive(CLIMATE.Highlands, season), natureArchive(CLIMATE.Sea, season)]),
    );
  },
);
