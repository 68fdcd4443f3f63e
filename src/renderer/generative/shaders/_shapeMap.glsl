#include common
#include below
uniform sampler2D uMap;
uniform vec2 uPaperPx;
uniform vec4 uColorBack;
uniform float uColorsCount;
uniform float uAngle;
uniform float uInnerGlow;
uniform float uOuterGlow;

// Unlike the built-in step, these two fall when their edges are given the other way round.
float lst(float a, float b, float x) { return clamp((x - a) / (b - a), 0.0, 1.0); }
float sst(float a, float b, float x) { return smoothstep(0.0, 1.0, lst(a, b, x)); }

vec4 mapAt(vec2 uv) { return textureLod(uMap, uv, 0.0); }

// A glow must have faded out where the layer's box ends.
float boxFade(float referencePixels) {
  vec2 width = clamp(referencePixels * uPaperPx, 0.03, 0.5);
  return sst(0.0, width.x, min(vUV.x, 1.0 - vUV.x)) * sst(0.0, width.y, min(vUV.y, 1.0 - vUV.y));
}

float tentWeight(float x, float y) { return (2.0 - abs(x)) * (2.0 - abs(y)) / 16.0; }
