/** Noise in design units, and the grain that all paper effects have. */
export const noiseCode = `
float cloud(vec2 p) {
  vec2 i = floor(p);
  vec2 u = smoothstep(vec2(0.0), vec2(1.0), fract(p));
  float upper = mix(random(i), random(i + vec2(1.0, 0.0)), u.x);
  return mix(upper, mix(random(i + vec2(0.0, 1.0)), random(i + 1.0), u.x), u.y);
}
vec4 over(vec4 front, vec4 back) { return front + back * (1.0 - front.a); }
vec4 paint(vec4 color) { return vec4(color.rgb * color.a, color.a); }
float pixelSize() { return 1.0 / (uScale * uInputPixel.x * uInputSize.z); }`

export const grainCode = `${noiseCode}
float grainAt(vec2 place) { return cloud(turned(place, 1.0) * 0.45) - 0.5; }
vec4 grained(vec4 color, vec2 place) {
  float grain = 2.0 * grainAt(place.yx + 311.0);
  return covered(mix(straight(color), vec3(step(0.0, grain)), 0.45 * u_grainOverlay * abs(grain)), color.a);
}`
