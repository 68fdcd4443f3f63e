#include field
uniform float uIntensity;
uniform float uSize;
uniform float uMove;
uniform float uStreak;

vec3 blob(float i, float k, vec3 color) {
  float across = 0.55 * sin(k * (1.0 + 0.37 * i) + 2.1 * i + uSeed.x);
  float down = 0.5 * cos(k * (0.8 + 0.21 * i) + 1.3 * i + uSeed.y);
  vec2 d = (plane() - vec2(uAspect * (0.5 + uMove * across), 0.5 + uMove * down)) * vec2(0.6, 1.0);
  return color * exp(-dot(d, d) / max(0.5 * uSize * uSize, 1e-10)) * (0.55 + 0.45 * sin(1.3 * k + 1.9 * i));
}

void main() {
  float k = 0.15 * uTime;
  vec3 light = blob(0.0, k, uC3.rgb) + blob(1.0, k, uC2.rgb);
  light += blob(2.0, k, 0.5 * (uC2.rgb + uC3.rgb)) + blob(3.0, k, 1.4 * uC1.rgb);
  float fy = vUV.y - 0.5 - 0.3 * sin(k + uSeed.x);
  light += uC3.rgb * exp(-90.0 * fy * fy) * 0.5 * uStreak;
  finalColor = vec4(ground() + light * uIntensity, 1.0);
}
