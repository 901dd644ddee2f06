/**
 * Builds the recorded scene in the other engine as its users would: merged meshes, and its own materials, sun and fog.
 */

import * as pc from 'playcanvas';
import type { DrawnMesh, DrawnScene, TextureArray } from './drawnScene';

/** Shadow range in metres and resolution of the shadow map: same as ours. */
const SHADOWS = { shadowDistance: 115, shadowResolution: 1536, shadowType: pc.SHADOW_PCF1_32F };
/** Seconds between updates of the shadow map: same as ours. */
const SHADOW_INTERVAL_S = 2.5;
const SKY = [140, 175, 215, 255];

/** Shader code for texture arrays, which its materials do not support. */
const CHUNKS = {
  litUserDeclarationVS: 'attribute vec3 picture;\nout vec2 texel;\nflat out float layer;',
  litUserMainEndVS: 'texel = picture.xy;\nlayer = picture.z;',
  litUserDeclarationPS: 'uniform mediump sampler2DArray pictures;\nin vec2 texel;\nflat in float layer;',
  diffusePS: `void getAlbedo() {
    vec3 colour = texture(pictures, vec3(texel, layer)).rgb;
    dAlbedo = colour * colour;
  }`,
} as const;
const OPACITY = 'void getOpacity() { dAlpha = texture(pictures, vec3(texel, layer)).a; }';

/** Returns the function that draws a frame. */
export function startEngine(
  canvas: HTMLCanvasElement,
  { statics, people }: DrawnScene,
  fieldOfView: number,
): (yaw: number, seconds: number) => void {
  const graphicsDeviceOptions = { antialias: false, alpha: false, powerPreference: 'high-performance' };
  const app = new pc.Application(canvas, { graphicsDeviceOptions });
  app.start();
  const device = app.graphicsDevice;

  const upload = ({ width, height, layers }: TextureArray) => {
    const blank = new Uint8Array(width * height * 4);
    const levels = [Array.from(layers, (layer) => layer ?? blank)];
    const magFilter = pc.FILTER_NEAREST;
    return new pc.Texture(device, { width, height, arrayLength: layers.length, magFilter, levels });
  };
  const textures = new Map<TextureArray, ReturnType<typeof upload>>();
  const createMaterial = ({ textures: pictures, hasAlpha }: DrawnMesh) => {
    const material = new pc.StandardMaterial();
    material.setAttribute('picture', pc.SEMANTIC_ATTR8);
    const chunks = material.getShaderChunks();
    for (const [name, text] of Object.entries(CHUNKS)) chunks.set(name, text);
    if (hasAlpha) {
      chunks.set('opacityPS', OPACITY);
      material.alphaTest = 0.5;
      material.cull = pc.CULLFACE_NONE;
    }
    material.useSkybox = false;
    if (!textures.has(pictures)) textures.set(pictures, upload(pictures));
    material.setParameter('pictures', textures.get(pictures));
    material.update();
    return material;
  };
  const materials = new Map<TextureArray, Map<boolean, ReturnType<typeof createMaterial>>>();
  const materialOf = (drawn: DrawnMesh) => {
    const known = materials.get(drawn.textures) ?? new Map<boolean, unknown>();
    materials.set(drawn.textures, known);
    if (!known.has(drawn.hasAlpha)) known.set(drawn.hasAlpha, createMaterial(drawn));
    return known.get(drawn.hasAlpha);
  };
  const meshOf = ({ positions, normals, texels, indices }: DrawnMesh, changes: boolean) => {
    const mesh = new pc.Mesh(device);
    mesh.clear(changes, false);
    mesh.setPositions(mirrored(positions));
    mesh.setNormals(mirrored(normals));
    mesh.setVertexStream(pc.SEMANTIC_ATTR8, new Float32Array(texels), 3);
    mesh.setIndices(new Uint32Array(indices));
    mesh.update();
    return mesh;
  };

  const crowds = people.map((drawn) => ({ mesh: meshOf(drawn, true), positions: mirrored(drawn.positions) }));
  const add = (component: string, options: object) => {
    const entity = new pc.Entity();
    entity.addComponent(component, options);
    app.root.addChild(entity);
    return entity;
  };
  for (const castShadows of [true, false]) {
    const meshInstances = statics
      .filter(({ castsShadow }) => castsShadow === castShadows)
      .map((drawn) => new pc.MeshInstance(meshOf(drawn, false), materialOf(drawn)));
    add('render', { meshInstances, castShadows });
  }
  add('render', {
    meshInstances: crowds.map(({ mesh }, at) => new pc.MeshInstance(mesh, materialOf(people[at]!))),
    castShadows: false,
  });
  const sun = add('light', { type: 'directional', castShadows: true, ...SHADOWS });
  sun.setEulerAngles(45, 40, 0);
  const fov = (fieldOfView * 180) / Math.PI;
  const camera = add('camera', { fov, nearClip: 0.12, farClip: 20_000 });

  const { scene } = app;
  scene.ambientLight = new pc.Color(0.3, 0.36, 0.48);
  Object.assign(scene.fog, { type: pc.FOG_LINEAR, start: 200, end: 12_000 });
  scene.fog.color = new pc.Color(0.5, 0.65, 0.85);
  const levels = [Array.from({ length: 6 }, () => new Uint8Array(SKY))];
  scene.skybox = new pc.Texture(device, { cubemap: true, width: 1, height: 1, mipmaps: false, levels });

  let shadowAge = Infinity;
  return (yaw, seconds) => {
    camera.setEulerAngles(0, (-yaw * 180) / Math.PI, 0);
    for (const { mesh, positions } of crowds) {
      mesh.setPositions(positions);
      mesh.update(pc.PRIMITIVE_TRIANGLES, false);
    }
    shadowAge += seconds;
    const isOld = shadowAge > SHADOW_INTERVAL_S;
    if (isOld) shadowAge = 0;
    sun.light.shadowUpdateMode = isOld ? pc.SHADOWUPDATE_THISFRAME : pc.SHADOWUPDATE_NONE;
    app.tick(performance.now());
  };
}

/** The other engine's z axis points the opposite way. */
function mirrored(numbers: readonly number[]): Float32Array {
  return Float32Array.from(numbers, (value, index) => (index % 3 === 2 ? -value : value));
}
