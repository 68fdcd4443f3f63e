#include common
#include below
uniform float uMode;
uniform float uSegments;
uniform float uCell;
uniform float uZoom;
uniform float uTurn;
uniform float uDrift;
uniform float uPulse;

vec2 reflected(vec2 p, vec2 normal, float apart) { return p - 2.0 * max(dot(p, normal) - apart, 0.0) * normal; }

vec2 triFold(vec2 start, float size) {
  vec2 p = start;
  for (int i = 0; i < 28; i++) {
    p = reflected(p, vec2(0.0, -1.0), size / 2.0);
    p = reflected(p, vec2(0.8660254, 0.5), size / 2.0);
    p = reflected(p, vec2(-0.8660254, 0.5), size / 2.0);
  }
  return p;
}

vec2 folded(vec2 p) {
  if (uMode > 1.5 && uMode < 2.5) return triFold(p, uCell);
  if (uMode > 2.5 && uMode < 3.5) return (mirrored(p / uCell) - 0.5) * uCell;
  float wedge = TWO_PI / max(uSegments, 1.0);
  float r = length(p);
  float a = mod(atan(p.y, p.x) + step(3.5, uMode) * 1.6 * log(r + 0.02), wedge);
  if (uMode < 0.5 || uMode > 3.5) a = abs(a - wedge / 2.0);
  return r * vec2(cos(a), sin(a));
}

void main() {
  vec2 q = folded(turned((vUV - 0.5) * vec2(uAspect, 1.0), uTurn * uTime));
  q *= uZoom * (1.0 + uPulse * sin(0.25 * uTime));
  q += 0.5 * uDrift * vec2(cos(0.07 * uTime), sin(0.05 * uTime)) + 0.5;
  finalColor = clipped(vec4(below(mirrored(q)).rgb, 1.0));
}
