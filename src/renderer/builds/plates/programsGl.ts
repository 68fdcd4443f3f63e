/*
 * Holds the GLSL programs of the passes for WebGL as text. glFragment joins the shared
 * declarations with the body of the pass asked for, and one vertex program serves them all. The
 * passes hand data on through textures of 8 bits a channel, so positions and piece numbers travel
 * as pairs of bytes that the shared functions write and read. The WGSL programs have to give the
 * same results, since both get the same inputs.
 */
import type { PassName } from './passes.ts'

/**
 * All four corners of a quad carry the same number in aUV.x. It is passed on flat, without
 * interpolation, so each pixel knows the piece it is drawn for.
 */
export const glVertex = `#version 300 es
precision highp float;
in vec2 aPosition;
in vec2 aUV;
flat out float vUnit;
uniform mat3 uProjectionMatrix;
uniform mat3 uWorldTransformMatrix;
uniform mat3 uTransformMatrix;
void main(void) {
  mat3 place = uProjectionMatrix * uWorldTransformMatrix * uTransformMatrix;
  gl_Position = vec4((place * vec3(aPosition, 1.0)).xy, 0.0, 1.0);
  vUnit = aUV.x;
}`

/**
 * enc16 splits a number into low and high byte, so 300 becomes 44 and 1, and b16 or pair gives
 * back 44 + 256 * 1. Adding 0.5 before floor undoes the division by 255 without rounding errors.
 * unitAt reads one table row of four texels for each piece. slotAt finds an entry in the candidate
 * table: with tiles of 32 and 16 slots, pixel (40, 70) and slot 3 lead to column 1 and row 2 * 16
 * + 3 = 35. Slot 0 holds the count, so candidate i is in slot 1 + i.
 */
const shared = `#version 300 es
precision highp float;
precision highp int;
precision highp sampler2D;
flat in float vUnit;
out vec4 finalColor;
uniform vec4 uA;
uniform vec4 uB;
uniform sampler2D t0;
uniform sampler2D t1;
uniform sampler2D t2;
uniform sampler2D t3;
uniform sampler2D t4;
struct Unit { vec2 o; vec2 s; vec2 a; vec2 anchor; };
vec4 bytes4(vec4 c) { return floor(c * 255.0 + 0.5); }
float b16(vec2 c) { vec2 b = floor(c * 255.0 + 0.5); return b.x + 256.0 * b.y; }
vec2 pair(vec4 c) { vec4 b = bytes4(c); return vec2(b.x + 256.0 * b.y, b.z + 256.0 * b.w); }
vec4 enc16(vec2 v) {
  vec2 high = floor(v / 256.0);
  vec2 low = v - 256.0 * high;
  return vec4(low.x, high.x, low.y, high.y) / 255.0;
}
bool inside(vec2 q, vec2 s) { return q.x >= 0.0 && q.y >= 0.0 && q.x < s.x && q.y < s.y; }
Unit unitAt(sampler2D table, int i) {
  return Unit(pair(texelFetch(table, ivec2(0, i), 0)), pair(texelFetch(table, ivec2(1, i), 0)),
    pair(texelFetch(table, ivec2(2, i), 0)), pair(texelFetch(table, ivec2(3, i), 0)));
}
vec2 seedAt(vec2 q) { return pair(texelFetch(t1, ivec2(q), 0)); }
ivec2 slotAt(vec2 p, float tile, float slots, float slot) {
  vec2 t = floor(p / tile);
  return ivec2(int(t.x), int(t.y * slots + slot));
}
int candCount(vec2 p, float tile, float slots) { return int(b16(texelFetch(t4, slotAt(p, tile, slots, 0.0), 0).rg)); }
int candAt(vec2 p, float tile, float slots, int i) {
  return int(b16(texelFetch(t4, slotAt(p, tile, slots, float(1 + i)), 0).rg));
}
vec2 here() { return floor(gl_FragCoord.xy); }
`

/** The piece with the nearest letter; where that can't hold the pixel, the nearest one that can; -1 for none. */
const owner = `int ownerOf(vec2 p) {
  vec2 last = vec2(textureSize(t1, 0)) - 1.0;
  vec2 seed = seedAt(clamp(floor((p - uA.yz) / uA.w), vec2(0.0), last));
  if (seed.x < 65535.0) {
    int nearest = int(b16(texelFetch(t2, ivec2(seed), 0).rg)) - 1;
    Unit unit = unitAt(t3, nearest);
    if (inside(p - unit.o, unit.s)) return nearest;
  }
  int best = -1;
  float least = 1e20;
  int count = candCount(p, uB.z, uB.w);
  for (int i = 0; i < count; i++) {
    int index = candAt(p, uB.z, uB.w, i);
    Unit unit = unitAt(t3, index);
    float far = distance(p, unit.anchor);
    if (inside(p - unit.o, unit.s) && far < least) { best = index; least = far; }
  }
  return best;
}
`

/**
 * label stores the piece number plus one, so a cleared pixel means none, and its 65535 gives the
 * full alpha that jfaInit tests. It discards instead of writing zero, so that overlapping quads
 * don't erase each other. In the seeds 65535 stands for none, and jfaStep keeps the nearest seed
 * of nine samples uA.x apart. inkRows gives the first inked column and the one after the last: ink
 * at 3 and 9 gives 3, 10, and 0, 0 means no ink. inkBox merges these rows, across in even columns
 * and down in odd ones.
 */
const bodies: Record<PassName, string> = {
  label: `void main(void) {
  Unit unit = unitAt(t1, int(vUnit + 0.5));
  vec2 q = here() - unit.o;
  if (!inside(q, unit.s) || texelFetch(t0, ivec2(unit.a + q), 0).a < uA.y) discard;
  finalColor = enc16(vec2(floor(vUnit + 0.5) + 1.0, 65535.0));
}`,
  jfaInit: `void main(void) {
  vec2 p = here();
  finalColor = enc16(texelFetch(t0, ivec2(p), 0).a > 0.5 ? p : vec2(65535.0));
}`,
  jfaStep: `void main(void) {
  vec2 p = here();
  vec2 best = vec2(65535.0);
  float least = 1e20;
  for (int y = -1; y <= 1; y++)
    for (int x = -1; x <= 1; x++) {
      vec2 q = p + uA.x * vec2(float(x), float(y));
      if (!inside(q, uA.yz)) continue;
      vec2 seed = seedAt(q);
      float far = distance(seed, p);
      if (seed.x < 65535.0 && far < least) { best = seed; least = far; }
    }
  finalColor = enc16(best);
}`,
  partition: `${owner}void main(void) {
  int index = int(vUnit + 0.5);
  Unit unit = unitAt(t3, index);
  vec2 p = unit.o + here() - unit.a;
  finalColor = ownerOf(p) == index ? texelFetch(t0, ivec2(p), 0) : vec4(0.0);
}`,
  residual: `${owner}void main(void) {
  vec2 p = here() + uB.xy;
  finalColor = ownerOf(p) < 0 ? texelFetch(t0, ivec2(p), 0) : vec4(0.0);
}`,
  copy: `void main(void) {
  Unit unit = unitAt(t3, int(vUnit + 0.5));
  finalColor = texelFetch(t0, ivec2(unit.o + here() - unit.a), 0);
}`,
  inkRows: `void main(void) {
  vec2 p = here();
  Unit unit = unitAt(t3, int(p.x));
  vec2 ink = vec2(0.0);
  if (p.y < unit.s.y)
    for (float x = 0.0; x < unit.s.x; x++)
      if (texelFetch(t0, ivec2(unit.a + vec2(x, p.y)), 0).a > 0.0) ink = vec2(ink.y > 0.0 ? ink.x : x, x + 1.0);
  finalColor = enc16(ink);
}`,
  inkBox: `void main(void) {
  vec2 p = here();
  int index = int(floor(p.x / 2.0));
  float height = unitAt(t3, index).s.y;
  vec2 across = vec2(65535.0, 0.0);
  vec2 down = vec2(0.0);
  for (float y = 0.0; y < height; y++) {
    vec2 ink = pair(texelFetch(t0, ivec2(index, int(y)), 0));
    if (ink.y <= ink.x) continue;
    across = vec2(min(across.x, ink.x), max(across.y, ink.y));
    down = vec2(down.y > 0.0 ? down.x : y, y + 1.0);
  }
  finalColor = enc16(mod(p.x, 2.0) < 0.5 ? across : down);
}`,
}

/**
 * The shared part has to come first, because GLSL accepts the version line only at the very start.
 * The bodies that call ownerOf already contain it.
 */
export const glFragment = (name: PassName): string => shared + bodies[name]
