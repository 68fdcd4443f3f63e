#include field
uniform float uTile;
uniform float uBright;
uniform float uSharp;

void main() {
  float time = 0.5 * uTime + 23.0;
  vec2 p = (plane() * uTile + 0.01 * uSeed) * TWO_PI - 250.0;
  vec2 q = p;
  float c = 1.0;
  for (float n = 0.0; n < 5.0; n += 1.0) {
    float t = time * (1.0 - 3.5 / (n + 1.0));
    q = p + vec2(cos(t - q.x) + sin(t + q.y), sin(t - q.y) + cos(t + q.x));
    c += 1.0 / length(0.005 * p / vec2(sin(q.x + t), cos(q.y + t)));
  }
  float lines = clamp(pow(max(abs(1.17 - pow(c / 5.0, 1.4)), 0.00001), uSharp), 0.0, 1.0);
  finalColor = vec4(mix(0.55 * uC2.rgb, uC1.rgb, vUV.y) + uC3.rgb * lines * uBright, 1.0);
}
