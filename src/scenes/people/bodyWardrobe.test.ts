/*
 * Tests how outfits are loaded, shared and released, with a renderer whose sets hold the meshes
 * and bodies not yet released. `dressing` connects it to a wardrobe, `Person3d` takes outfits from
 * there, and the tests then look into the sets. Builds are asynchronous, so a result can only be
 * checked after awaiting `dressed` or a timer.
 */
import { expect, it } from 'vitest';
import type { BodyLook, BodyStock } from '../../assets/tarnwick/body';
import { BodyWardrobe } from './bodyWardrobe';
import { Person3d } from './person3d';

const lookOf = (face: number): BodyLook => ({
  race: 'nord',
  gender: 'male',
  face,
  worn: [],
  sheathed: false,
});

function dressing() {
  const meshes = new Set<object>();
  const bodies = new Set<object>();
  const keep = (set: Set<object>, fields: object) => {
    const thing = { ...fields, release: () => void set.delete(thing) };
    set.add(thing);
    return thing;
  };
  const renderer = {
    createBodyMesh: (mesh: object) => keep(meshes, mesh),
    createBody: (mesh: object) => keep(bodies, { mesh, visible: true }),
  };
  // Each bone hangs from the one before: the hips get parent -1, the head 3.
  const bones = ['hips', 'waist', 'chest', 'neck', 'head'].map((name, bone) => ({
    name,
    parent: bone - 1,
    position: [0, 0, 0],
    turn: [0, 0, 0, 1],
  }));
  const stock = {
    skeleton: { bones },
    clips: new Map(),
    // The face number is all the mesh data; `keep` copies it into the renderer's mesh, where
    // `faceOf` reads it.
    dress: async ({ face }: BodyLook) => ({ face }),
  } as unknown as BodyStock;
  const wardrobe = new BodyWardrobe(renderer as never, async () => stock);
  const dressed = async (body: Person3d) => {
    // Gives up silently after 200 timer turns, so a build that never ends only shows in the
    // caller's expectations.
    for (let tries = 0; tries < 200 && !body.isDressed; tries++)
      await new Promise((wait) => setTimeout(wait));
  };
  return { wardrobe, meshes, bodies, dressed };
}
const faceOf = ({ body }: Person3d) => (body?.mesh as unknown as { face: number } | undefined)?.face;

it('somebody who changes clothes keeps the old ones until the new ones are loaded', async () => {
  const { wardrobe, dressed } = dressing();
  const body = new Person3d(wardrobe);
  body.wear(lookOf(1));
  await dressed(body);
  body.wear(lookOf(2));
  // Nothing was awaited since `wear`, so the second build cannot have finished.
  expect(faceOf(body)).toBe(1);
  await new Promise((wait) => setTimeout(wait, 20));
  expect([body.isDressed, faceOf(body)]).toEqual([true, 2]);
});

it('unused outfits are released, and used ones stay', async () => {
  const { wardrobe, meshes, bodies, dressed } = dressing();
  const [friend, twin] = [new Person3d(wardrobe), new Person3d(wardrobe)];
  for (const one of [friend, twin]) {
    one.wear(lookOf(0));
    await dressed(one);
  }
  expect(meshes.size).toBe(1);
  for (let stranger = 1; stranger < 60; stranger++) {
    const body = new Person3d(wardrobe);
    body.wear(lookOf(stranger));
    await dressed(body);
    body.release();
  }
  // The cache keeps up to 24 unused outfits, plus the one that friend and twin share: 25 meshes.
  expect(meshes.size).toBeLessThan(40);
  expect(meshes.has(friend.body!.mesh)).toBe(true);
  expect(bodies.size).toBe(2);
});

it('changed files rebuild all outfits and release the old ones', async () => {
  const { wardrobe, meshes, dressed } = dressing();
  const body = new Person3d(wardrobe);
  body.wear(lookOf(0));
  await dressed(body);
  const old = body.body!.mesh;
  wardrobe.renew();
  // `renew` forgets the outfit but spares its mesh while somebody wears it; `leave` releases it
  // later.
  expect([body.isOutdated, meshes.has(old)]).toEqual([true, true]);
  body.wear(lookOf(0));
  await dressed(body);
  expect([body.isOutdated, meshes.has(old), meshes.size]).toEqual([false, false, 1]);
});
