#include common
#include below
uniform float uScale;
uniform vec4 uColorBack;
uniform vec4 uColorHighlight;
uniform float uSize;
uniform float uHighlights;
uniform float uLayering;
uniform float uEdges;
uniform float uCaustic;
uniform float uWaves;

float permuted(float x) { return mod((34.0 * x + 1.0) * x, 289.0); }

// What one corner of a simplex adds at a point that lies `away` from it.
float corner(vec2 cell, vec2 away) {
  vec2 wrapped = mod(cell, 289.0);
  float along = 2.0 * fract(permuted(permuted(wrapped.y) + wrapped.x) / 41.0) - 1.0;
  vec2 gradient = vec2(along - floor(along + 0.5), abs(along) - 0.5);
  float falloff = max(0.5 - dot(away, away), 0.0);
  falloff *= falloff;
  return falloff * falloff * (1.79284291400159 - 0.85373472095314 * dot(gradient, gradient)) * dot(gradient, away);
}

float snoise(vec2 p) {
  float unskew = (3.0 - sqrt(3.0)) / 6.0;
  vec2 cell = floor(p + (p.x + p.y) * (sqrt(3.0) - 1.0) / 2.0);
  vec2 away = p - cell + (cell.x + cell.y) * unskew;
  vec2 next = away.x > away.y ? vec2(1.0, 0.0) : vec2(0.0, 1.0);
  float sum = corner(cell, away) + corner(cell + next, away - next + unskew);
  return 130.0 * (sum + corner(cell + 1.0, away - 1.0 + 2.0 * unskew));
}

float getCausticNoise(vec2 start, float t, float firstScale) {
  vec2 uv = start;
  vec2 bend = vec2(0.1);
  vec2 sum = vec2(0.1);
  float scale = firstScale;
  for (float j = 0.0; j < 6.0; j += 1.0) {
    uv = turned(uv, 0.5);
    bend = turned(bend, 0.5);
    vec2 q = uv * scale + j + bend + (0.5 + 0.5 * j) * (mod(j, 2.0) - 1.0) * t;
    bend += sin(q);
    sum += cos(q) / scale;
    scale *= 1.1;
  }
  return sum.x + sum.y + 1.0;
}

float awayFromEdges(vec2 uv) {
  float weight = smoothstep(0.0, 0.1, uv.x) * smoothstep(0.0, 0.1, uv.y) * (1.0 - smoothstep(0.9, 1.0, uv.y));
  return weight * (smoothstep(1.0, 1.1, uv.x) + 1.0 - smoothstep(0.8, 0.95, uv.x));
}

void main() {
  vec2 uv = (vUV - 0.5) / max(uScale, 0.01) + 0.5;
  vec2 pattern = (uv - 0.5) * vec2(uAspect, 1.0) / (0.01 + 0.09 * uSize);
  float wave = snoise((0.3 + 0.1 * sin(uTime)) * 0.1 * pattern + vec2(0.0, 0.4 * uTime));
  vec2 swell = uWaves * vec2(1.0, -1.0) * wave;
  float k = getCausticNoise(pattern + swell, 2.0 * uTime, 1.5);
  if (uLayering > 0.0) k += uLayering * getCausticNoise(pattern + 2.0 * swell, 1.5 * uTime, 2.0);
  k *= k;
  vec2 shift = 0.1 * swell + uCaustic * 0.02 * k * mix(awayFromEdges(uv), 1.0, uEdges);
  vec4 picture = below(mirrored(uv + shift));
  vec4 color = over(picture, premultiplied(uColorBack));
  float light = 0.025 * uHighlights * k * uColorHighlight.a;
  color = vec4(mix(color.rgb, uColorHighlight.rgb, 2.0 * light), color.a + light) + light * (0.5 + 0.5 * wave);
  // Cut to the picture as the waves have moved it: else its light would show the box around letters.
  finalColor = vec4(color.rgb, clamp(color.a, 0.0, 1.0)) * mix(1.0, picture.a, uClip);
}
