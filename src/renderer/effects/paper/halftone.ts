import { grainCode } from './grain.ts'

/** Each dot takes the tone at its middle; a large one reaches into the cells beside it. */
export const dotsCode = `${grainCode}
float coverOf(float away, float radius, float edge) {
  if (u_style > 2.5) { return 1.0 - smoothstep(0.0, 1.5 * radius + 0.001, away); }
  if (u_style > 0.5 && u_style < 1.5) { float rest = saturate(1.0 - away / (2.0 * radius + 0.001)); return 2.0 * rest * rest; }
  return saturate((radius - away) / edge + 0.5) * saturate(2.0 * radius / edge);
}
vec4 shade(vec2 uv) {
  vec2 place = placeOf(uv);
  vec2 p = turned(place - 0.5 * uFrame, -u_rotation) / u_size;
  float edge = pixelSize() / u_size;
  float rowStep = mix(1.0, 0.866, u_grid);
  vec4 sum = vec4(0.0);
  float holes = 0.0;
  for (float y = -1.0; y < 1.5; y += 1.0) {
    float row = round(p.y / rowStep) + y;
    float shift = u_grid * fract(row * 0.5);
    for (float x = -1.0; x < 1.5; x += 1.0) {
      vec2 middle = vec2(round(p.x - shift) + x + shift, row * rowStep);
      vec4 seen = tap(uvOf(clamp(turned(middle * u_size, u_rotation) + 0.5 * uFrame, vec2(0.5), uFrame - 0.5)));
      float tone = saturate((luma(straight(seen)) - 0.5) * (0.6 + 2.0 * u_contrast * u_contrast) + 0.5);
      float ink = mix(1.0 - tone, tone, u_inverted) * seen.a;
      float radius = 0.5 * u_radius * sqrt(ink) * (1.0 + u_grainMixer * grainAt(place));
      float away = distance(p, middle);
      sum += vec4(straight(seen), 1.0) * coverOf(away, radius, edge);
      if (u_style > 1.5 && u_style < 2.5) { holes += coverOf(away, 0.45 * radius * ink, edge); }
    }
  }
  float cover = saturate(sum.a) * saturate(1.0 - holes);
  if (u_style > 0.5 && u_style < 1.5) { cover = saturate((sum.a - 0.5) / (2.5 * edge) + 0.5) * saturate(4.0 * sum.a); }
  vec4 front = mix(vec4(saturate(sum.rgb / max(sum.a, 0.0001)), 1.0), paint(u_colorFront), u_grayscale);
  return grained(over(front * cover, paint(u_colorBack)), place) * tap(uv).a;
}`

/** Four screens at the angles of a press, each darkening the paper by its ink. */
export const cmykCode = `${grainCode}
vec4 inksAt(vec2 place) {
  vec4 seen = tap(uvOf(clamp(place, vec2(0.5), uFrame - 0.5)));
  vec3 color = saturate((straight(seen) - 0.5) * u_inkContrast + 0.5);
  float light = max(color.r, max(color.g, color.b));
  vec4 inks = vec4((light - color) / max(light, 0.001) * sqrt(light), (1.0 - light) * (1.0 - light));
  return (inks * vec4(1.3, 1.0, 1.2, 1.0) + vec4(0.0225, 0.0, 0.0, 0.0)) * seen.a;
}
vec3 screen(vec2 place, float degree, vec4 plate, vec4 color) {
  float angle = u_rotation + radians(degree);
  vec2 p = turned(place - 0.5 * uFrame, -angle) / u_size;
  float edge = pixelSize() / u_size + 0.35 * u_softness;
  float here = dot(inksAt(place), plate);
  float most = 0.0;
  float sum = 0.0;
  for (float i = 0.0; i < 4.0; i += 1.0) {
    vec2 cell = floor(p) + vec2(2.0 * fract(i * 0.5), floor(i * 0.5));
    vec2 middle = cell + 0.5 * u_gridNoise * (vec2(random(cell + degree), random(cell.yx + 57.0)) - 0.5);
    float amount = here;
    if (u_ink < 1.5) { amount = dot(inksAt(turned(middle * u_size, angle) + 0.5 * uFrame), plate); }
    float radius = 0.62 * sqrt(saturate(amount)) * (1.0 + u_grainMixer * grainAt(place + degree));
    float cover = saturate((radius - distance(p, middle)) / edge + 0.5) * saturate(2.0 * radius / edge);
    most = max(most, cover);
    sum += cover;
  }
  if (u_ink > 0.5) { most = smoothstep(0.1, 0.8, sum); }
  return mix(vec3(1.0), color.rgb, most * color.a);
}
vec4 shade(vec2 uv) {
  vec2 place = placeOf(uv);
  vec3 print = screen(place, 15.0, vec4(1.0, 0.0, 0.0, 0.0), u_colorC) * screen(place, 75.0, vec4(0.0, 1.0, 0.0, 0.0), u_colorM);
  print *= screen(place, 0.0, vec4(0.0, 0.0, 1.0, 0.0), u_colorY) * screen(place, 45.0, vec4(0.0, 0.0, 0.0, 1.0), u_colorK);
  float bare = min(print.r, min(print.g, print.b));
  vec4 color = mix(vec4(print - bare, 1.0 - bare), vec4(print * u_colorBack.rgb, 1.0), u_colorBack.a);
  return grained(color, place) * tap(uv).a;
}`
