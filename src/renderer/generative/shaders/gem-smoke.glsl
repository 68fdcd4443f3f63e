#include shapeMap
uniform vec2 uTexel;
uniform vec4 uColors[6];
uniform vec4 uColorInner;
uniform float uInnerDistortion;
uniform float uOuterDistortion;
uniform float uOffset;
uniform float uSize;

float silhouette() {
  float sum = 0.0;
  for (float y = -1.0; y < 1.5; y += 1.0)
    for (float x = -1.0; x < 1.5; x += 1.0) sum += tentWeight(x, y) * belowAlpha(vUV + vec2(x, y) * uTexel);
  return sum;
}

float smoke(vec2 space, float distortion, float lift, float swirl) {
  vec2 uv = space + vec2(0.0, distortion * (0.6 - sst(0.0, 1.0, length(0.4 * space))) + lift);
  for (float i = 1.0; i < 4.5; i += 1.0) {
    float strength = swirl / (1.0 + 8.0 * max(length(dFdx(uv)), length(dFdy(uv)))) / i;
    uv.x += strength * cos(uTime + 2.9 * i * uv.y);
    uv.y += strength * cos(uTime + 1.5 * i * uv.x);
  }
  return exp(-1.5 * dot(uv, uv));
}

void main() {
  float roundness = 1.0 - mapAt(vUV).r;
  float inside = silhouette();
  vec2 space = vec2((vUV.x - 0.5) * clamp(uAspect, 1.0, 2.0), (0.5 - vUV.y) / clamp(uAspect, 0.5, 1.0));
  space = turned(space, -radians(uAngle)) * (4.0 - 3.0 * uSize);
  float inner = smoke(space, uInnerDistortion, 0.7 * uOffset * roundness, uInnerDistortion * roundness);
  float outer = smoke(space, uOuterDistortion, 0.0, uOuterDistortion);
  inner *= (0.01 + 0.99 * uInnerGlow) * inside;
  outer *= uOuterGlow * uOuterGlow * (1.0 - inside) * boxFade(250.0);
  float mixer = (inner + outer) * uColorsCount;
  vec4 ramp = premultiplied(uColors[0]);
  for (int i = 1; i < 6; i++) {
    if (float(i) >= uColorsCount) break;
    ramp = mix(ramp, premultiplied(uColors[i]), sst(0.0, 1.0, mixer - float(i)));
  }
  finalColor = over(over(ramp * sst(0.0, 1.0, mixer), premultiplied(uColorInner) * inside), premultiplied(uColorBack));
}
