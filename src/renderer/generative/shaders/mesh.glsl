#include field
uniform float uWarp;
uniform float uBlend;
uniform vec2 uP0;
uniform vec2 uP1;
uniform vec2 uP2;
uniform vec2 uP3;

vec4 pull(vec2 away, vec4 color) { return vec4(color.rgb, 1.0) / pow(dot(away, away) + 0.02, uBlend); }

void main() {
  vec2 drift = vec2(0.03, -0.02) * uTime;
  vec2 q = 1.5 * plane() + uSeed;
  vec2 p = plane() + (vec2(valueNoise(q + drift), valueNoise(q + drift.yx + 7.3)) - 0.5) * uWarp;
  vec4 sum = pull(p - uP0, uC0) + pull(p - uP1, uC1) + pull(p - uP2, uC2) + pull(p - uP3, uC3);
  finalColor = sum / sum.a;
}
