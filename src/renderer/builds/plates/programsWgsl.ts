/*
 * Holds the WGSL programs of the same passes for WebGPU. Unlike in GLSL, one source has both entry
 * points, and each body is only the inside of mainFragment, which has worked out the pixel p and
 * the piece number unit beforehand. wgslProgram joins the shared part, the owner function where it
 * is needed, and the body. A change to a body or an encoding belongs in both languages, or the
 * backends would cut differently.
 */
import type { PassName } from './passes.ts'

/**
 * Groups 0 and 1 are filled by PixiJS, so their structs keep its fields in its order, even those
 * that no program here reads; leaving one out would shift the others. Group 2 belongs to the
 * passes, and its variables carry the names of the resources given to the shader. Textures are
 * read with textureLoad at whole pixels, so no sampler is bound. Indices stay floats here and
 * become integers only in texel.
 */
const shared = `struct GlobalUniforms {
  uProjectionMatrix: mat3x3<f32>,
  uWorldTransformMatrix: mat3x3<f32>,
  uWorldColorAlpha: vec4<f32>,
  uResolution: vec2<f32>,
}
struct LocalUniforms {
  uTransformMatrix: mat3x3<f32>,
  uColor: vec4<f32>,
  uRound: f32,
}
struct PlateUniforms {
  uA: vec4<f32>,
  uB: vec4<f32>,
}
@group(0) @binding(0) var<uniform> globalUniforms: GlobalUniforms;
@group(1) @binding(0) var<uniform> localUniforms: LocalUniforms;
@group(2) @binding(0) var<uniform> plateUniforms: PlateUniforms;
@group(2) @binding(1) var t0: texture_2d<f32>;
@group(2) @binding(2) var t1: texture_2d<f32>;
@group(2) @binding(3) var t2: texture_2d<f32>;
@group(2) @binding(4) var t3: texture_2d<f32>;
@group(2) @binding(5) var t4: texture_2d<f32>;
struct VSOutput {
  @builtin(position) position: vec4<f32>,
  @location(0) @interpolate(flat) vUnit: f32,
}
@vertex
fn mainVertex(@location(0) aPosition: vec2<f32>, @location(1) aUV: vec2<f32>) -> VSOutput {
  let place = globalUniforms.uProjectionMatrix * globalUniforms.uWorldTransformMatrix * localUniforms.uTransformMatrix;
  return VSOutput(vec4<f32>((place * vec3<f32>(aPosition, 1.0)).xy, 0.0, 1.0), aUV.x);
}
struct Unit { o: vec2<f32>, s: vec2<f32>, a: vec2<f32>, anchor: vec2<f32> }
fn bytes4(c: vec4<f32>) -> vec4<f32> { return floor(c * 255.0 + 0.5); }
fn b16(c: vec2<f32>) -> f32 { let b = floor(c * 255.0 + 0.5); return b.x + 256.0 * b.y; }
fn pair(c: vec4<f32>) -> vec2<f32> { let b = bytes4(c); return vec2<f32>(b.x + 256.0 * b.y, b.z + 256.0 * b.w); }
fn enc16(v: vec2<f32>) -> vec4<f32> {
  let high = floor(v / 256.0);
  let low = v - 256.0 * high;
  return vec4<f32>(low.x, high.x, low.y, high.y) / 255.0;
}
fn inside(q: vec2<f32>, s: vec2<f32>) -> bool { return q.x >= 0.0 && q.y >= 0.0 && q.x < s.x && q.y < s.y; }
fn texel(source: texture_2d<f32>, p: vec2<f32>) -> vec4<f32> { return textureLoad(source, vec2<i32>(p), 0); }
fn unitAt(table: texture_2d<f32>, index: f32) -> Unit {
  return Unit(pair(texel(table, vec2<f32>(0.0, index))), pair(texel(table, vec2<f32>(1.0, index))),
    pair(texel(table, vec2<f32>(2.0, index))), pair(texel(table, vec2<f32>(3.0, index))));
}
fn seedAt(q: vec2<f32>) -> vec2<f32> { return pair(texel(t1, q)); }
fn slotAt(p: vec2<f32>, tile: f32, slots: f32, slot: f32) -> vec2<f32> {
  let t = floor(p / tile);
  return vec2<f32>(t.x, t.y * slots + slot);
}
fn candCount(p: vec2<f32>, tile: f32, slots: f32) -> f32 { return b16(texel(t4, slotAt(p, tile, slots, 0.0)).xy); }
fn candAt(p: vec2<f32>, tile: f32, slots: f32, i: f32) -> f32 {
  return b16(texel(t4, slotAt(p, tile, slots, 1.0 + i)).xy);
}
`

/**
 * Decides which piece gets pixel p. The seed map may be shifted by uA.yz and coarser by uA.w: with
 * a shift of (10, 0) and a scale of 2, pixel (15, 4) reads seed (2, 2). The seed leads to a label
 * in t2, which is the piece number plus one. A piece can't take pixels outside its own rectangle,
 * so then the candidates of the tile are compared by their anchors, and on a tie the earlier one
 * stays. partition draws only where the answer is its own piece and residual only where it is -1,
 * so no pixel ends up in both.
 */
const owner = `fn ownerOf(p: vec2<f32>) -> f32 {
  let uA = plateUniforms.uA;
  let uB = plateUniforms.uB;
  let last = vec2<f32>(textureDimensions(t1)) - 1.0;
  let seed = seedAt(clamp(floor((p - uA.yz) / uA.w), vec2<f32>(0.0), last));
  if (seed.x < 65535.0) {
    let nearest = b16(texel(t2, seed).xy) - 1.0;
    let unit = unitAt(t3, nearest);
    if (inside(p - unit.o, unit.s)) { return nearest; }
  }
  var best = -1.0;
  var least = 1e20;
  let count = candCount(p, uB.z, uB.w);
  for (var i = 0.0; i < count; i += 1.0) {
    let index = candAt(p, uB.z, uB.w, i);
    let unit = unitAt(t3, index);
    let far = distance(p, unit.anchor);
    if (inside(p - unit.o, unit.s) && far < least) { best = index; least = far; }
  }
  return best;
}
`

/** Each answers the colour of pixel `p` for the piece `unit`. */
const bodies: Record<PassName, string> = {
  label: `  let cell = unitAt(t1, unit);
  let q = p - cell.o;
  if (!inside(q, cell.s) || texel(t0, cell.a + q).a < plateUniforms.uA.y) { discard; }
  return enc16(vec2<f32>(unit + 1.0, 65535.0));`,
  jfaInit: `  return enc16(select(vec2<f32>(65535.0), p, texel(t0, p).a > 0.5));`,
  jfaStep: `  let uA = plateUniforms.uA;
  var best = vec2<f32>(65535.0);
  var least = 1e20;
  for (var y = -1.0; y <= 1.0; y += 1.0) {
    for (var x = -1.0; x <= 1.0; x += 1.0) {
      let q = p + uA.x * vec2<f32>(x, y);
      if (!inside(q, uA.yz)) { continue; }
      let seed = seedAt(q);
      let far = distance(seed, p);
      if (seed.x < 65535.0 && far < least) { best = seed; least = far; }
    }
  }
  return enc16(best);`,
  partition: `  let cell = unitAt(t3, unit);
  let q = cell.o + p - cell.a;
  if (ownerOf(q) != unit) { return vec4<f32>(0.0); }
  return texel(t0, q);`,
  residual: `  let q = p + plateUniforms.uB.xy;
  if (ownerOf(q) >= 0.0) { return vec4<f32>(0.0); }
  return texel(t0, q);`,
  copy: `  let cell = unitAt(t3, unit);
  return texel(t0, cell.o + p - cell.a);`,
  inkRows: `  let cell = unitAt(t3, p.x);
  var ink = vec2<f32>(0.0);
  if (p.y < cell.s.y) {
    for (var x = 0.0; x < cell.s.x; x += 1.0) {
      if (texel(t0, cell.a + vec2<f32>(x, p.y)).a > 0.0) { ink = vec2<f32>(select(x, ink.x, ink.y > 0.0), x + 1.0); }
    }
  }
  return enc16(ink);`,
  inkBox: `  let index = floor(p.x / 2.0);
  let height = unitAt(t3, index).s.y;
  var across = vec2<f32>(65535.0, 0.0);
  var down = vec2<f32>(0.0);
  for (var y = 0.0; y < height; y += 1.0) {
    let ink = pair(texel(t0, vec2<f32>(index, y)));
    if (ink.y <= ink.x) { continue; }
    across = vec2<f32>(min(across.x, ink.x), max(across.y, ink.y));
    down = vec2<f32>(select(y, down.x, down.y > 0.0), y + 1.0);
  }
  return enc16(select(down, across, p.x - 2.0 * index < 0.5));`,
}

/**
 * The passes whose bodies call ownerOf. A new one that calls it has to be listed here, or its
 * program won't compile.
 */
const needsOwner = new Set<PassName>(['partition', 'residual'])

/**
 * The position of a fragment is the middle of its pixel, such as 3.5, so floor gives pixel 3. The
 * piece number is rounded because it arrives as a float. Each body has to return a colour on every
 * path that doesn't discard. The names of both entry points are those that createShader asks for.
 */
export const wgslProgram = (name: PassName): string => `${shared}${needsOwner.has(name) ? owner : ''}@fragment
fn mainFragment(input: VSOutput) -> @location(0) vec4<f32> {
  let p = floor(input.position.xy);
  let unit = floor(input.vUnit + 0.5);
${bodies[name]}
}`
