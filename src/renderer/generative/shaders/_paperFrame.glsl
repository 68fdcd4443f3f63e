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

void placeFrame() {
  vec2 centred = vec2(vUV.x - 0.5, 0.5 - vUV.y);
  vec2 offset = vec2(-uOffsetX, uOffsetY);
  vec2 aspect = vec2(uTargetSize.x / uTargetSize.y, 1.0);
  float side = uFit > 1.5 ? max(uTargetSize.x, uTargetSize.y) : min(uTargetSize.x, uTargetSize.y);
  v_objectBoxSize = vec2(side);
  v_objectUV = paperRotation((centred * uTargetSize / side + offset) / uScale);
  v_patternBoxSize = uTargetSize;
  v_patternUV = 0.01 * paperRotation((centred + offset) * uTargetSize / uPixelRatio / uScale);
  v_responsiveBoxGivenSize = uTargetSize;
  v_responsiveUV = paperRotation((centred + offset) / uScale * aspect) / aspect;
  v_imageUV = (vUV - 0.5) / uScale + 0.5;
  pixelPlace = vec4((centred + 0.5) * uTargetSize, 0.0, 1.0);
}
