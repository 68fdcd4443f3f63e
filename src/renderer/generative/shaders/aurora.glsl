#include field
uniform float uIntensity;
uniform float uHeight;
uniform float uWidth;
uniform float uSway;
uniform float uStreaks;

void main() {
  float x = plane().x;
  vec2 drift = vec2(0.035, 0.02) * uTime;
  float width = max(uWidth, 0.00001);
  vec3 light = vec3(0.0);
  for (float i = 0.0; i < 3.0; i += 1.0) {
    float edge = uHeight + 0.1 * i - 0.1 + 0.6 * uSway * (fbm(vec2(0.7 * x + 3.1 * i, i) + drift + uSeed) - 0.5);
    float dy = (vUV.y - edge) / width;
    float falloff = exp(-dy * dy / (dy < 0.0 ? 4.0 : 0.2));
    float streaks = mix(1.0, 0.35 + 0.9 * valueNoise(vec2(30.0 * x + 7.0 * i, i) + 4.0 * drift + uSeed), uStreaks);
    light += mix(uC2.rgb, uC3.rgb, clamp(-dy / 2.5, 0.0, 1.0)) * falloff * streaks * (0.9 - 0.25 * i);
  }
  finalColor = vec4(ground() + light * uIntensity, 1.0);
}
