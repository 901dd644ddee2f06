/*
 * Builds the GLSL source of the land's shaders, and packs the numbers that they decode for a map
 * pixel. The vertex stage reads a height and a slope by vertex number, and hands on the position,
 * normal, page, climates and wide noise. The fragment stage uses these to choose a climate and a
 * surface, blend its borders, tint it, light it, and at last apply air and rivers. Kind and air
 * decide while the string is built which snippets go in. The snippets share the names of the main
 * text, such as wide, own and patches, so they must stand after those declarations.
 */
import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { HEIGHTS_PER_PIXEL, MAP_PIXEL_METRES, TILE_METRES } from '../../core/units';
import { RIVERS_FROM_M, ROCK_BELOW, SURFACE_MASK, SURFACE_SIDE } from '../../land/ground/ground';
import { SNOW_LINE } from '../../land/ground/snowLine';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { POINT_BITS } from './groundMesh';
import { type LandKind, pieceGlsl } from './groundPieces';

/** The first surface that people have built. Their numbers are consecutive, and so are their records. */
export const FIRST_LAID = GROUND.Cobbles;

/** Textures of natural ground are snow where the product of green and the darker other channel exceeds this. */
export const WHITE_FROM = 0.3;

/** Pixels of snow in a metre, about as large as those of plants. */
const SNOW_PIXELS_PER_M = 32;

/**
 * Numbers of a map pixel for the shader: its page together with its position in a grid of 8 x 8, and the places
 * in `GroundPictures` of the climates around it.
 */
export function groundNumbers(
  page: number,
  px: number,
  py: number,
  climates: readonly number[],
): readonly [own: number, five: number, four: number] {
  // Islands are west of the map, where x is negative.
  const own = page + ((px & 7) << 8) + ((7 - (py & 7)) << 11);
  // Going from the right puts the first climate into the lowest four bits, so that the shader
  // finds climate n at bit 4 * n. For 1, 2, 3 the sum goes 3, then 3 * 16 + 2 = 50, then 50 * 16 +
  // 1 = 801. A place must be below 16, or it would spill into its neighbour's bits.
  const packed = (some: readonly number[]) => some.reduceRight((sum, climate) => sum * 16 + climate, 0);
  // Nine climates would need 36 bits, but a 32-bit float holds whole numbers exactly only up to 24
  // bits. Five take 20 bits and four take 16, so both survive the Float32Array. The own number has
  // the page in its low 8 bits, then three bits each for column and row: page 5 with px 10 and py
  // 3 gives 5 + (2 << 8) + (4 << 11) = 8709. Pages must therefore stay below 256. The row counts
  // against py, because it is added to a region that grows with z.
  return [own, packed(climates.slice(0, 5)), packed(climates.slice(5))];
}

/** Reads the position of a vertex by its number. Vertices after the grid are the skirt. */
export const groundPointGlsl = (kind: LandKind) => `${pieceGlsl(kind)}
uniform highp usampler2DArray heightsMap;

/** Position in a grid of 8 x 8 map pixels. */
vec2 cornerOf(uint number) {
  return vec2((number >> 8u) & 7u, number >> 11u);
}

/**
 * Returns the position relative to the eye. place counts from the corner of the map pixel; slope is x and z of
 * the normal.
 */
vec3 groundPoint(float skirt, out vec2 place, out float height, out vec2 slope) {
  int side = ${HEIGHTS_PER_PIXEL};
  vec4 stands = standing();
  int index = (gl_VertexID & ${(1 << POINT_BITS) - 1}) + int(besides().z);
  float down = 0.0;
  if (index >= side * side) {
    index -= side * side;
    down = skirt;
  }
  int column = index / side;
  int row = index - column * side;
  uvec2 point = texelFetch(heightsMap, ivec3(row, column, int(uint(stands.w) & 255u)), 0).rg;
  height = uintBitsToFloat(point.r);
  slope = unpackSnorm2x16(point.g);
  place = vec2(column, row) * ${TILE_METRES.toFixed(4)};
  return stands.xyz - eye.xyz + vec3(place.x, height - down, place.y);
}
`;

/**
 * The slope holds two parts of a unit normal, so the third follows from its length: 0.6 and 0 give
 * 0.8. The max keeps rounding from taking the root of a negative number. Clouds are looked up by
 * the corner in the 8 x 8 grid plus the place within the map pixel, so their shade runs on across
 * neighbours, and dims sunlight to 0.45 at most. GroundPass finds eternal snow on the CPU with the
 * same noise channel and the same factor 5 as wide.r: change them together, or the two disagree
 * about where snow lies.
 */
export const groundVertex = (kind: LandKind) => `${LIGHT_GLSL}${groundPointGlsl(kind)}
out vec3 at;
out vec2 place;
out vec3 facing;
out float elevation;
out vec4 air;
out vec3 wide; // two noises for wide patches, and how much light the clouds let through
uniform mediump sampler2D noiseMap;
flat out int page;
flat out uvec2 climates;

void main() {
  vec2 slope;
  vec4 piece = besides();
  at = groundPoint(piece.w, place, elevation, slope);
  facing = vec3(slope.x, sqrt(max(0.0, 1.0 - dot(slope, slope))), slope.y);
  air = airBefore(at);
  vec2 region = place / ${MAP_PIXEL_METRES.toFixed(1)};
  uint number = uint(standing().w);
  climates = uvec2(piece.xy);
  page = int(number & 255u);
  vec2 cloud = (cornerOf(number) + region) / 8.0 + drift.xy * 0.00015;
  float open = 0.62 - fromAbove.w * 0.3;
  float shade = smoothstep(open, open + 0.24, textureLod(noiseMap, cloud * 3.0, 0.0).r);
  wide = vec3(textureLod(noiseMap, region * 5.0, 0.0).rg, 1.0 - 0.55 * shade);
  gl_Position = matrix * vec4(at, 1.0);
}`;

/**
 * Three squarings and a cube raise facing to the 24th power, which leaves small, sharp reflections
 * of lamps; their light ends at twice the radius in lights[i].w. Puddles have a narrow range, 0.74
 * to 0.765, and so a clear shore, while damp ground fades in from 0.5. Ground tilted by more than
 * about 20 degrees, where normal.y is below 0.94, holds no water. In a puddle the mirror goes from
 * 0.04 seen from straight above to 0.79 at a flat angle; dry paving reaches 0.19. Making bounced.y
 * positive keeps the reflection from looking below the horizon.
 */
const RAIN_GLSL = `
/** Light of the lamps around, as a wet street mirrors it. */
vec3 lampsIn(vec3 bounced) {
  vec3 light = vec3(0.0);
  int count = int(source.w);
  for (int i = 0; i < count; i++) {
    vec3 to = lights[i].xyz - at;
    float squared = dot(to, to);
    float near = max(0.0, 1.0 - squared / (lights[i].w * lights[i].w * 4.0));
    float facing = max(dot(to, bounced) * inversesqrt(squared + 0.01), 0.0);
    facing *= facing;
    facing *= facing;
    facing *= facing;
    light += lightColours[i].rgb * (near * facing * facing * facing);
  }
  return light;
}

/**
 * Rain makes the ground dark, and paving mirrors sky and lamps. Water gathers where noise and dark pixels of the
 * texture show a hollow: in meadows wide pools, on paving only the joints. It mirrors at flat angles, and near the feet
 * the ground shows through.
 */
vec3 rainedOn(vec3 colour, vec3 own, vec3 normal, vec2 region, bool isPaved) {
  float low = wide.g * 0.45 + texture(noiseMap, region * 71.0).g * 0.55 - (own.g - (isPaved ? 0.27 : 0.35)) * (isPaved ? 0.8 : 0.3);
  low *= smoothstep(0.94, 0.99, normal.y);
  float damp = smoothstep(0.5, 0.74, low);
  float puddle = smoothstep(0.74, 0.765, low);

  // Each drop leaves a ring that widens and fades.
  vec2 cell = place * 2.6;
  vec2 corner = floor(cell);
  float chance = fract(52.983 * fract(dot(corner, vec2(0.06711, 0.005837))));
  float age = fract(eye.w * 1.3 + chance);
  float ring = max(0.0, 1.0 - abs(length(cell - corner - 0.35 - chance * 0.3) - age * 0.34) * 16.0);
  ring *= (1.0 - age) * puddle / (1.0 + dot(at, at) * 0.006);

  vec3 ray = normalize(at);
  vec2 drops = texture(noiseMap, region * 409.0 + eye.w * 0.37).rb;
  vec3 tilted = vec3(drops.x - drops.y, 0.0, drops.y - drops.x) * mix(0.1 + 0.25 * own.g, 0.04, puddle);
  vec3 bounced = reflect(ray, normalize(normal + tilted));
  bounced.y = abs(bounced.y);
  float grazing = 1.0 - clamp(-dot(ray, normal), 0.0, 1.0);
  float flat3 = grazing * grazing * grazing;
  float mirror = mix(isPaved ? 0.02 + 0.17 * flat3 : 0.0, 0.04 + 0.75 * flat3, puddle);
  vec3 soaked = colour * mix(0.85, 0.5, damp);
  vec3 seen = mix(soaked, heavensIn(bounced), mirror + ring * 0.3) + lampsIn(bounced) * (0.1 + mirror);
  return mix(colour, seen, min(1.0, weather.z * 1.6));
}
`;

/**
 * Two readings of the noise slide in opposite directions, and light gathers where they are nearly
 * equal. A difference of 0.05 gives 1 - 0.35 = 0.65, squared 0.42; from 1/7 on there is none. The
 * factors 47 and 53 are whole so that the pattern meets itself at the edge of a map pixel. The
 * result joins the light before the albedo is multiplied in, so a dark bed shows it weakly.
 */
const CAUSTICS_GLSL = `
/** Sunlight that the waves gather into bright lines on the bed. */
float caustics(vec2 region) {
  float drift = eye.w * 0.011;
  float waves = texture(noiseMap, region * 47.0 + drift).r - texture(noiseMap, region.yx * 53.0 - drift).r;
  float line = max(0.0, 1.0 - abs(waves) * 7.0);
  return line * line;
}
`;

/** What lies over the ground. */
export type GroundAir = 'dry' | 'rain' | 'snow' | 'water';
/** Plain land has one climate, no rocks, no snow and no river. */
export type GroundKind = 'plain' | 'varied';

/**
 * Defines the same two functions as the varied kind, so that main and the falling snow can call
 * them without knowing the kind; region is there for the matching signature. Bits 16 to 19 hold
 * the fifth climate, the middle of the 3 x 3: a 3 there leads to layer 3 * CLIMATE_LAYERS.
 * GroundPatch marks squares beside another climate as varied, and those use the version that looks
 * at neighbours.
 */
const ONE_CLIMATE_GLSL = `
float climateLayer(vec2 region) {
  return float((climates.x >> 16) & 15u) * CLIMATE_LAYERS;
}

/** Plain land has no snow to leave footprints in. */
vec3 trodden(vec3 albedo) {
  return albedo;
}
`;

/**
 * Red decides whether to step east or west, green whether to step north or south, and region picks
 * the nearer side; both together lead to a corner neighbour. At region (0.9, 0.3) with red 0.2 and
 * green 0.8, way becomes (2, 1) and other 1 * 3 + 2 = 5, the lowest four bits of climates.y. This
 * order must match the packing in groundNumbers. The result is the first layer of a climate, to
 * which recordOf adds the surface.
 */
const CLIMATES_GLSL = `
uniform mediump sampler2D climateEdgesMap;

/** First layer of the pixel's own climate, or in patches near the border that of a neighbour. */
float climateLayer(vec2 region) {
  vec2 own = texture(climateEdgesMap, region).rg;
  ivec2 way = ivec2(1);
  if (own.x < 0.5) way.x = region.x < 0.5 ? 0 : 2;
  if (own.y < 0.5) way.y = region.y < 0.5 ? 0 : 2;
  int other = way.y * 3 + way.x;
  uint climate = other < 5 ? climates.x >> (other * 4) : climates.y >> (other * 4 - 20);
  return float(climate & 15u) * CLIMATE_LAYERS;
}
`;

/**
 * There are two quarters to a tile, so quarters 1 and 2 both belong to vertex 1, and 3 to vertex
 * 2. The swizzle yx is needed because the heights are stored with the row as the texture's x,
 * unlike the surfaces. The vertex stage declares heightsMap too, and both declarations must keep
 * the same type and precision for the program to link. Main calls flowing after rain or snow has
 * been applied, with the bare albedo, so a river replaces what fell on it.
 */
const RIVER_GLSL = `
uniform highp usampler2DArray heightsMap;

/**
 * Between the vertices of steep or distant land, the mesh can be above the sea: then elevation alone does not show a
 * river. The vertex must be that of the quarter tile whose surface is drawn: borders are irregular.
 */
bool isRiver(uint surface, ivec2 quarter) {
  if (surface != ${GROUND.Water}u || elevation <= ${RIVERS_FROM_M}) return false;
  ivec2 nearest = (quarter + 1) >> 1;
  return uintBitsToFloat(texelFetch(heightsMap, ivec3(nearest.yx, page), 0).r) > ${RIVERS_FROM_M};
}

/** Rivers are shallow: their ripples reflect the sky, and their bed shows through. */
vec3 flowing(vec3 bed, vec3 light, vec2 region) {
  float drift = eye.w * 0.02;
  float ripple = texture(noiseMap, region * 83.0 + drift).r - texture(noiseMap, region.yx * 61.0 - drift).r;
  vec3 normal = normalize(vec3(ripple * 0.35, 1.0, ripple * 0.25));
  vec3 ray = normalize(at);
  float grazing = 1.0 - clamp(-dot(ray, normal), 0.0, 1.0);
  float mirror = 0.05 + 0.6 * grazing * grazing * grazing;
  vec3 bounced = reflect(ray, normal);
  bounced.y = abs(bounced.y);
  vec3 body = bed * 0.25 + vec3(0.02, 0.09, 0.1) * light;
  return mix(body, heavensIn(bounced), mirror) + light * smoothstep(0.32, 0.5, ripple) * 0.18;
}
`;

/**
 * The derivatives are taken before the early return, because GLSL leaves them undefined after a
 * branch that differs between neighbouring fragments. textureGrad then gets them explicitly and
 * may stand behind it. A normal of (0.8, 0.6, 0) looks east, so the texture is laid along z and
 * height; one that leans more towards z uses x and height. Coordinates and both gradients must
 * follow the same choice, or the wrong mip level is read.
 */
const STEEP_GLSL = `
/** Steep rock takes its texture from the side: from above it would be stretched into stripes. */
vec3 steep(vec3 albedo, vec3 normal, float layer) {
  float wall = smoothstep(${ROCK_BELOW}, 0.6, normal.y);
  bool looksEast = abs(normal.x) > abs(normal.z);
  vec3 side = vec3(place, elevation) / TEXTURE_METRES;
  vec3 along = dFdx(side);
  vec3 across = dFdy(side);
  if (wall == 0.0) return albedo;
  vec3 rock = textureGrad(
    groundMap,
    vec3(looksEast ? side.yz : side.xz, layer),
    looksEast ? along.yz : along.xz,
    looksEast ? across.yz : across.xz
  ).rgb;
  return mix(albedo, rock, wall);
}
`;

/**
 * Drifts come in steps of 1/8, and speck roughens their edges: noise summing to 1.1 gives 4.4,
 * which a speck of 0.5 leaves at step 4 and one of 0.9 lifts to step 5, brighter by 0.02 near the
 * eye. A size of 0 in prints or farPrints means that there is no such area. In trodden, a y of 0.4
 * is read at 0.2 for near prints and at 0.7 for far ones. The margin of 0.01 keeps filtering away
 * from the other half, and the offset towards the light is halved in y because each half is
 * squeezed.
 */
const SNOW_GLSL = `
uniform mediump sampler2D printsMap;
uniform vec3 prints; // corner of the area with footprints, relative to the eye; 1 / its size
uniform vec3 farPrints; // the same for the wider area

/** Low drifts in a few tones, with edges along the pixels of the ground. They are seen near the eye only. */
vec3 windblown(vec2 region, vec3 normal, float grain) {
  vec2 pixel = floor(place * ${SNOW_PIXELS_PER_M.toFixed(1)});
  // Whole numbers, so that the drifts continue on the next map pixel.
  vec2 blown = textureLod(noiseMap, pixel * (vec2(29.0, 67.0) / (SIDE * ${SNOW_PIXELS_PER_M.toFixed(1)})), 0.0).rg;
  float speck = fract(52.983 * fract(dot(pixel, vec2(0.06711, 0.005837))));
  float drift = floor((blown.r + blown.g) * 4.0 + speck * 0.8) * 0.125;
  float near = 1.0 / (1.0 + dot(at, at) * 0.0015);
  float towardsLight = smoothstep(0.0, 0.75, dot(normal, source.xyz));
  vec3 tone = mix(vec3(0.35, 0.47, 0.72), vec3(0.6, 0.65, 0.75), towardsLight);
  return tone * (0.92 + 0.12 * grain + (drift - 0.5) * 0.16 * near);
}

/** Footprints darken the snow. */
vec3 trodden(vec3 albedo) {
  if (farPrints.z == 0.0) return albedo;
  // The near prints are in the lower half of the texture, the others above.
  vec2 place = (at.xz - prints.xy) * prints.z;
  bool isNear = prints.z > 0.0 && place == clamp(place, 0.01, 0.99);
  if (!isNear) place = (at.xz - farPrints.xy) * farPrints.z;
  if (place != clamp(place, 0.01, 0.99)) return albedo;
  vec2 texel = vec2(place.x, (place.y + (isNear ? 0.0 : 1.0)) * 0.5);
  float level = texture(printsMap, texel).r;
  // The side that faces the light is bright, the other is dark.
  float rim = level - texture(printsMap, texel + source.xz * vec2(0.0028, 0.0014)).r;
  return albedo * mix(vec3(0.3, 0.34, 0.42), vec3(1.0), level) * (1.0 - rim * 0.5);
}
`;

/**
 * These statements run inside main, after the tints and before the light, and use its locals. The
 * numbers of SNOW_LINE must be whole, since ".0" is appended, while WHITE_FROM needs its own
 * decimal point. With snow at 0.5 and fine.a at 0.5, a green of 0.35 gives half cover, but 0.45
 * lowers the sum to 0.46 and the blade stays bare. The white test reads own, as tints have already
 * changed albedo: 0.75 * 0.8 = 0.6 is full snow. It ignores the slope, unlike the snow line.
 */
const SNOWS_GLSL = `
  float snow = smoothstep(0.0, ${SNOW_LINE.full}.0, elevation - ${SNOW_LINE.from}.0 - ${SNOW_LINE.patches}.0 * patches) * smoothstep(0.62, 0.78, normal.y);
  // A sharp, irregular edge, at which single blades and stones stand out.
  snow = smoothstep(0.47, 0.53, snow + (fine.a - 0.5) * 0.35 - (own.g - 0.35) * 0.4);
  // In winter the texture itself is snow.
  if (surface < ${FIRST_LAID}u) snow = max(snow, smoothstep(${WHITE_FROM}, 0.5, min(own.r, own.b) * own.g));
  if (snow > 0.0) albedo = mix(albedo, trodden(windblown(region, normal, grain)), snow);
`;

/** What the air does to the ground's colour. */
const OVER_GROUND: Readonly<Record<GroundAir, string>> = {
  dry: '',
  rain: `colour = rainedOn(colour, own, normal, region, surface >= ${FIRST_LAID}u);`,
  // It covers hollows first, and single blades and stones still stand out at the edges.
  snow: `float fallen = wide.g * 0.3 + fine.a * 0.45 + patches * 0.25 - (own.g - 0.35) * 0.5;
  fallen = smoothstep(0.0, 0.03, fallen - 0.8 + min(0.42, weather.w * 0.55)) * smoothstep(0.6, 0.7, normal.y);
  colour = mix(colour, trodden(vec3(0.78, 0.82, 0.9)) * (0.88 + 0.12 * grain + 0.1 * own.g) * light, fallen);`,
  water: '',
};

/**
 * The border between two surfaces is irregular, and the climates of two map pixels blend in patches. Each kind of land
 * and air has its own program, because a software renderer skips only the reading of textures on the side of an `if`
 * that is not needed. There, `textureGrad` takes four times as long as `texture`.
 */
export const groundFragment = (kind: GroundKind, air: GroundAir) => `${LIGHT_GLSL}
uniform mediump sampler2DArray groundMap;
uniform mediump usampler2DArray surfacesMap;
uniform mediump sampler2D noiseMap;
flat in int page;
flat in uvec2 climates; // five and four climates, four bits each
in vec3 at;
in vec2 place;
in vec3 facing;
in float elevation;
in vec4 air;
in vec3 wide;
out vec4 shownColour;

const float TEXTURE_METRES = ${(TILE_METRES / 2).toFixed(4)};
const float SIDE = ${MAP_PIXEL_METRES.toFixed(1)};
const float CLIMATE_LAYERS = ${GROUND_SURFACES.length}.0;
${kind === 'plain' ? ONE_CLIMATE_GLSL : CLIMATES_GLSL + STEEP_GLSL + RIVER_GLSL + SNOW_GLSL}
float recordOf(uint surface) {
  // The sea's own tile is water; the bed below is sand.
  return surface < ${FIRST_LAID}u ? max(float(surface), ${GROUND.Earth}.0) : float(surface) - ${FIRST_LAID - GROUND_SURFACES.indexOf(FIRST_LAID)}.0;
}

/**
 * Blends the surfaces at a border: brighter grains of one stand out of the other. own is the colour of surface
 * here, which was read already.
 */
vec3 meeting(vec2 wavering, vec2 uv, float first, uint here, vec3 own) {
  vec2 along = dFdx(uv);
  vec2 across = dFdy(uv);
  vec2 cell = floor(wavering);
  vec2 share = wavering - cell;
  vec3 sum = vec3(0.0);
  float total = 0.0;
  int i = 0;
  do {
    ivec2 corner = ivec2(i & 1, i >> 1);
    uint surface = texelFetch(surfacesMap, ivec3(clamp(ivec2(cell) + corner, 0, ${SURFACE_SIDE - 1}), page), 0).r & ${SURFACE_MASK}u;
    vec3 colour = own;
    if (surface != here) colour = textureGrad(groundMap, vec3(uv, first + recordOf(surface)), along, across).rgb;
    vec2 near = mix(1.0 - share, share, vec2(corner));
    float weight = max(0.0, near.x * near.y + (colour.g - 0.4) * 0.35);
    weight *= weight;
    weight *= weight * weight;
    sum += colour * weight;
    total += weight;
  } while (++i < 4);
  return total > 0.0 ? sum / total : own;
}

${air === 'rain' ? RAIN_GLSL : ''}${air === 'water' ? CAUSTICS_GLSL : ''}
void main() {
  vec2 uv = place / TEXTURE_METRES;
  vec2 region = place / SIDE;
  vec4 fine = texture(noiseMap, region * 37.0);
  float patches = wide.r;
  float grain = fine.r;
  float first = climateLayer(region);

  vec2 wavering = uv - 0.5 + (fine.gb - 0.5) * 1.1;
  ivec2 quarter = clamp(ivec2(wavering + 0.5), 0, ${SURFACE_SIDE - 1});
  uint surface = texelFetch(surfacesMap, ivec3(quarter, page), 0).r;
  bool even = surface > ${SURFACE_MASK}u;
  surface &= ${SURFACE_MASK}u;
  vec3 own = texture(groundMap, vec3(uv, first + recordOf(surface))).rgb;
  vec3 albedo = own;
  vec3 normal = normalize(facing);
  ${kind === 'varied' ? 'albedo = steep(albedo, normal, first + recordOf(surface));' : ''}
  // Far away a pixel covers several tiles, so borders need no blending.
  if (!even && dot(at, at) < 160000.0) albedo = meeting(wavering, uv, first, surface, own);
  albedo *= albedo;
  // Low ground near the sea is sand, whatever the climate's soil is.
  float sandy = surface <= ${GROUND.Earth}u ? smoothstep(9.0, 4.0, elevation + patches * 3.0) * smoothstep(0.5, 0.3, albedo.b) : 0.0;
  albedo = mix(albedo, vec3(0.34, 0.27, 0.165) * (0.55 + 3.2 * albedo.g), sandy);
  // Wide patches of dry and lush colour hide the repetition of the texture.
  float lush = wide.g * 0.6 + patches * 0.4;
  vec3 patchTint = mix(vec3(2.05, 1.8, 1.2), vec3(1.15, 1.38, 1.22), lush) * (0.8 + 0.4 * grain);
  // Snow stays white, and built surfaces keep their colour.
  // On paving, dirt gathers in some places, and feet polish others.
  vec3 worn = mix(vec3(0.88, 0.8, 0.68), vec3(1.3, 1.28, 1.24), smoothstep(0.25, 0.7, patches * 0.45 + fine.a * 0.55));
  patchTint = surface < ${FIRST_LAID}u ? patchTint : worn + 0.2 * grain;
  albedo *= mix(patchTint, vec3(1.05 + 0.1 * grain), smoothstep(0.2, 0.5, albedo.b));
  // Bright sand is golden in the sun, not yellow.
  float glare = 0.7 * smoothstep(0.22, 0.5, albedo.r - albedo.b);
  albedo = mix(albedo, (albedo.r + albedo.g) * vec3(0.6, 0.405, 0.2), glare);

  ${kind === 'varied' ? SNOWS_GLSL : ''}
  // A dark strip where the waves have been.
  float wet = smoothstep(0.5, 0.3, elevation + (patches + fine.a - 1.0) * 0.2);
  albedo *= 1.0 - 0.5 * wet;

  vec3 light = skylightOn(normal) + sunlight.rgb * (max(dot(normal, source.xyz), 0.0) * wide.b * reached(at, normal));
  light += lampsOn(at, normal, 0.1);
  ${air === 'water' ? 'light += (sunlight.rgb + fromAbove.rgb) * caustics(region) * 0.9;' : ''}
  vec3 colour = albedo * light;
  ${OVER_GROUND[air]}
  ${kind === 'varied' ? 'if (isRiver(surface, quarter)) colour = flowing(albedo * light, light, region);' : ''}
  shownColour = vec4(shown(mix(colour, air.rgb, air.a)), 1.0);
}`;
