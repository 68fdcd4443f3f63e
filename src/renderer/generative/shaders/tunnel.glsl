#include common
#include below
uniform vec4 uC0;
uniform vec4 uC1;
uniform float uShape;
uniform float uTiling;
uniform float uFly;
uniform float uRepeat;
uniform float uRoll;
uniform float uDepth;
uniform float uRoom;
uniform float uFog;
uniform float uWobble;

// The place on the wall, and how near it is.
vec3 wallAt(vec2 p) {
  if (uShape < 0.5) {
    float r = max(length(p), 0.001);
    return vec3(atan(p.y, p.x) / TWO_PI * 2.0 * uRepeat, uDepth / r, r);
  }
  if (uShape > 1.5) {
    float r = max(abs(p.y), 0.001);
    return vec3(p.x / r * 0.25 * uRepeat, uDepth / r, r);
  }
  vec2 room = p / vec2(0.5 * uRoom, 0.5);
  bool isSide = abs(room.x) > abs(room.y);
  vec2 q = isSide ? room : room.yx;
  float r = max(abs(q.x), 0.001);
  float wall = (isSide ? 0.0 : 1.0) + (q.x > 0.0 ? 0.0 : 2.0);
  return vec3((wall + q.y / r * 0.5 + 0.5) * uRepeat, 2.0 * uDepth / r, r / 2.0);
}

vec3 panel(vec2 f) {
  float edge = min(min(f.x, 1.0 - f.x), min(f.y, 1.0 - f.y));
  vec3 color = mix(0.6 * uC0.rgb + 0.2 * uC1.rgb, below((f - 0.07) / 0.86).rgb, smoothstep(0.055, 0.075, edge));
  return color * (0.85 + 0.15 * smoothstep(0.07, 0.2, edge));
}

void main() {
  vec2 p = (vUV - 0.5) * vec2(uAspect, 1.0) - uWobble * vec2(sin(0.31 * uTime), cos(0.23 * uTime));
  vec3 wall = wallAt(turned(p, uRoll * uTime));
  vec2 t = wall.xy + vec2(0.0, mod(uFly * uTime, 2.0));
  vec3 color = uTiling < 0.5 ? below(mirrored(t)).rgb : panel(fract(t));
  finalColor = clipped(vec4(mix(uC0.rgb, color, smoothstep(0.0, uFog, wall.z)), 1.0));
}
