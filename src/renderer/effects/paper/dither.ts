import { noiseCode } from './grain.ts'

export const ditherCode = `${noiseCode}
float bayer(vec2 cell, float levels) {
  float value = 0.0;
  for (float level = 0.0; level < levels; level += 1.0) {
    vec2 bit = 2.0 * fract(floor(cell / exp2(level)) * 0.5);
    value += (2.0 * abs(bit.x - bit.y) + bit.y) / exp2(2.0 * level + 2.0);
  }
  return value;
}
float chance(vec2 p) {
  vec2 q = fract(p * vec2(0.3183099, 0.3678794)) + 0.1;
  q += dot(q, q + 19.19);
  return fract(q.x * q.y);
}
vec4 shade(vec2 uv) {
  vec2 cell = floor((placeOf(uv) - 0.5 * uFrame) / u_pxSize);
  vec2 middle = (cell + 0.5) * u_pxSize;
  vec4 seen = tap(uvOf(clamp(middle + 0.5 * uFrame, vec2(0.5), uFrame - 0.5)));
  float plain = dot(straight(seen), vec3(0.2126, 0.7152, 0.0722));
  float light = mix(plain, 1.0 - plain, u_inverted);
  float threshold = step(chance(middle), light);
  if (u_pattern > 1.5) { threshold = bayer(cell, min(u_pattern - 1.0, 3.0)); }
  float brightness = saturate(light + (threshold - 0.5) / u_colorSteps) * seen.a;
  float level = floor(brightness * u_colorSteps + 0.5) / u_colorSteps;
  // Cells smaller than a pixel would beat against the screen: it shows their mean.
  level = mix(level, light * seen.a, saturate(2.0 * pixelSize() / u_pxSize - 2.0));
  vec4 front = mix(paint(u_colorFront), paint(u_colorHighlight), step(1.02 - 0.02 * u_colorSteps, brightness));
  vec4 color = over(front * level, paint(u_colorBack));
  if (u_originalColors > 0.5) {
    color = vec4(straight(seen) / max(light, 0.001) * level, mix(level, 1.0, floor(seen.a * u_colorSteps + 0.5) / u_colorSteps));
  }
  return min(color, vec4(color.a)) * tap(uv).a;
}`
