#include shapeMap
uniform vec4 uColors[10];
uniform float uNoise;
uniform float uContour;

float circle(vec2 uv, vec2 centre, float full, float none) { return 1.0 - sst(full, none, length(uv - centre)); }

// Rises between the first two moments and falls between the last two.
float during(float t, float a, float b, float c, float d) { return sst(a, b, t) * (1.0 - sst(c, d, t)); }

float speck(vec2 p) { return fract(sin(dot(p, vec2(12.9898, 78.233))) * 43758.5453123) - 0.5; }

// Soft circles that pass over the shape once while t runs from 0 to 1.
float shadowShape(vec2 uv, float t, float blur) {
  float y = -1.0 + 3.0 * t;
  vec2 squashed = vec2(uv.x, 0.5 + (uv.y - 0.5) * (1.0 + 1.5 * sst(0.0, 0.8, y) * lst(1.4, 0.9, y)));
  float s = 1.2 * pow(circle(squashed, vec2(0.5, y - 0.2), 0.4, 1.0 - 0.3 * during(t, 0.1, 0.2, 0.2, 0.5)), 1.4);
  float ahead = y - uv.y;
  s = mix(pow(lst(-0.4, 0.0, ahead) * (1.0 - sst(0.0, 1.2, ahead)), 3.0), s, 1.0 - sst(0.0, 0.3, ahead));
  float a = -2.0 - TWO_PI * t;
  s *= 1.0 - circle(uv, vec2(0.95 - 0.2 * cos(a), 0.4 - 0.1 * sin(a)), 0.15, 0.3) * during(t, 0.6, 0.7, 0.8, 0.9);
  float top = circle(uv, vec2(0.5, 0.19), 0.05, 0.25) + 2.0 * blur * circle(uv, vec2(0.5, 0.19), 0.2, 0.5);
  s *= 1.0 - top * 0.55 * during(t, 0.2, 0.3, 0.3, 0.45);
  float leaf = circle(uv, vec2(0.53, 0.13), 0.08, 0.19) * sst(0.4, 0.54, uv.x) * sst(0.0, 0.2, uv.y);
  s += leaf * sst(0.5, 1.1, y) * sst(1.5, 1.3, y);
  s *= 1.0 - during(t, 0.0, 0.4, 0.6, 0.8) * circle(uv, vec2(0.52, 0.92), 0.09, 0.25);
  float sweep = during(t, 0.0, 0.6, 0.6, 1.0);
  s = mix(s, 0.5, circle(uv, vec2(0.0, 1.2 - 0.5 * sweep), 0.1, 0.3));
  s *= 1.0 - circle(uv, vec2(1.0, 0.5 + 0.5 * sweep), 0.1, 0.3);
  float right = circle(uv, vec2(0.95, 0.2 + 0.2 * during(t, 0.3, 0.4, 0.5, 0.7)), 0.07, 0.22);
  s = mix(mix(s, 1.0, right), 1.0, right);
  return min(1.0, s / max(0.0001, sst(1.0, 0.85, uv.y)));
}

float blurredOutside() {
  float sum = 0.0;
  for (float y = -1.0; y < 1.5; y += 1.0)
    for (float x = -1.0; x < 1.5; x += 1.0) sum += tentWeight(x, y) * mapAt(vUV + vec2(x, y) * 8.0 * uPaperPx).g;
  return sum;
}

float heat() {
  float frame = boxFade(150.0);
  float inside = belowAlpha(vUV);
  float phase = fract(0.1 * uTime - 0.3);
  vec2 uv = turned(vUV - 0.5, radians(uAngle)) + 0.5;
  float outside = blurredOutside();
  float innerBlur = outside * inside;
  float inner = 0.8 + 0.8 * innerBlur;
  for (float i = 0.0; i < 3.0; i += 1.0) inner *= 1.0 - shadowShape(uv, fract(phase + i / 3.0), innerBlur);
  inner = clamp(2.0 * uInnerGlow * inner + 2.0 * uContour * mapAt(vUV).b * inside, 0.0, 1.0) * inside;
  float band = 0.5 + during(fract(uv.y - fract(3.0 * phase - 0.1)), 0.3, 0.65, 0.65, 1.0);
  float outer = 0.9 * pow(max((1.0 - outside) * (1.0 - inside) * frame, 0.0), 0.8) * band;
  outer *= 5.0 * uOuterGlow * uOuterGlow * frame;
  return clamp(pow(inner, 1.2) + outer, 0.0, 1.0) + (0.005 + 0.35 * uNoise) * speck(vUV);
}

void main() {
  float mixer = heat() * uColorsCount;
  vec4 ramp = premultiplied(uColors[0]);
  for (int i = 1; i < 10; i++) {
    if (float(i) >= uColorsCount) break;
    ramp = mix(ramp, premultiplied(uColors[i]), clamp(mixer - float(i), 0.0, 1.0));
  }
  vec4 color = over(ramp * clamp(mixer, 0.0, 1.0), premultiplied(uColorBack));
  finalColor = vec4(color.rgb + 0.02 * color.a * speck(vUV + 1.0), color.a);
}
