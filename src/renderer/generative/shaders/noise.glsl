#include field
uniform float uZoom;
uniform float uWarp;
uniform float uDensity;
uniform float uSoftness;
uniform float uGround;
uniform float uBeams;
uniform float uDrift;

void main() {
  vec2 q = plane() * uZoom + uSeed;
  vec2 flow = 0.12 * uTime * vec2(uDrift, -1.0);
  vec2 curl = vec2(fbm(q + 0.5 * flow), fbm(q + vec2(5.2, 1.3) + 0.7 * flow));
  float threshold = 0.72 - 0.45 * uDensity;
  float fog = smoothstep(threshold, threshold + max(0.5 * uSoftness, 0.0001), fbm(q + uWarp * curl + flow));
  fog *= mix(1.0, smoothstep(-0.1, 1.0, vUV.y), uGround);
  float slant = 1.1 * vUV.x + 0.55 * vUV.y + 0.013 * uSeed.x;
  float band = valueNoise(vec2(7.0 * slant + 0.3 * sin(0.13 * uTime), 3.0 + 0.04 * uTime));
  float beam = smoothstep(0.45, 0.95, band) * (1.0 - 0.75 * vUV.y) * uBeams;
  vec3 color = mix(ground(), 0.5 * (uC2.rgb + uC3.rgb), 0.9 * fog);
  finalColor = vec4(color + uC3.rgb * beam * (0.35 + 0.65 * fog) * 0.6, 1.0);
}
