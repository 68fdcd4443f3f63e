// The coordinates that the library's programs expect from a vertex stage of its own.
uniform vec2 uTargetSize;
uniform float uPixelRatio;
uniform float uScale;
uniform float uRotation;
uniform float uOffsetX;
uniform float uOffsetY;
uniform float uFit;

vec2 v_objectUV;
vec2 v_objectBoxSize;
vec2 v_patternUV;
vec2 v_patternBoxSize;
vec2 v_responsiveUV;
vec2 v_responsiveBoxGivenSize;
vec2 v_imageUV;
vec4 pixelPlace;

vec2 paperRotation(vec2 p) {
  float r = radians(uRotation);
  return vec2(p.x * cos(r) - p.y * sin(r), p.x * sin(r) + p.y * cos(r));
}

// From the middle, with y running up.
vec2 paperUV() { return vec2(vUV.x - 0.5, 0.5 - vUV.y); }

vec2 paperOffset() { return vec2(-uOffsetX, uOffsetY); }

vec2 paperPatternUV() {
  return 0.01 * paperRotation((paperUV() + paperOffset()) * uTargetSize / uPixelRatio / uScale);
}

vec2 paperObjectBoxSize() {
  float side = uFit > 1.5 ? max(uTargetSize.x, uTargetSize.y) : min(uTargetSize.x, uTargetSize.y);
  return vec2(side);
}

vec2 paperObjectUV() {
  return paperRotation((paperUV() * uTargetSize / paperObjectBoxSize() + paperOffset()) / uScale);
}

void placeFrame() {
  vec2 aspect = vec2(uTargetSize.x / uTargetSize.y, 1.0);
  v_objectBoxSize = paperObjectBoxSize();
  v_objectUV = paperObjectUV();
  v_patternBoxSize = uTargetSize;
  v_patternUV = paperPatternUV();
  v_responsiveBoxGivenSize = uTargetSize;
  v_responsiveUV = paperRotation((paperUV() + paperOffset()) / uScale * aspect) / aspect;
  v_imageUV = (vUV - 0.5) / uScale + 0.5;
  pixelPlace = vec4((paperUV() + 0.5) * uTargetSize, 0.0, 1.0);
}
