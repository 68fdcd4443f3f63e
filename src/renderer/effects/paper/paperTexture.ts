import { noiseCode } from './grain.ts'

/** A sheet's height is summed of its marks; the light shows its slopes, and the picture slides along them. */
export const paperTextureCode = `${noiseCode}
float crease(float along, float period) {
  float away = abs(fract(along / period + 0.5) - 0.5) * period;
  return 0.06 * away + 2.0 * smoothstep(0.0, 5.0, away);
}
float facets(vec2 p) {
  float nearest = 8.0;
  for (float y = -1.0; y < 1.5; y += 1.0) {
    for (float x = -1.0; x < 1.5; x += 1.0) {
      vec2 cell = floor(p) + vec2(x, y);
      vec2 away = abs(turned(cell + vec2(random(cell), random(cell + 37.0)) - p, 6.0 * random(cell + 11.0)));
      nearest = min(nearest, max(away.x, away.y));
    }
  }
  return nearest;
}
float heightAt(vec2 place) {
  vec2 p = place + vec2(random(vec2(u_seed, 3.0)), random(vec2(7.0, u_seed))) * 2000.0;
  float grit = 1.0 + 5.0 * u_roughnessSize;
  float height = u_roughness * 0.5 * grit * cloud(p / grit / vec2(1.0 + 12.0 * u_roughnessRows, 1.0));
  vec2 strand = p / (8.0 + 40.0 * u_fiberSize);
  height += u_fiber * 0.7 * (1.0 - smoothstep(0.0, 0.06, abs(cloud(strand + 2.0 * cloud(strand.yx)) - 0.5))) * cloud(strand + 9.0);
  vec2 period = uFrame * (0.1 + 0.4 * vec2(u_foldSizeX, u_foldSizeY));
  vec2 folded = place - period * vec2(u_foldOffsetX, u_foldOffsetY);
  height += u_folds * 1.5 * (crease(folded.x, period.x) + crease(folded.y, period.y));
  float span = 30.0 + 220.0 * u_wrinkleSize;
  height += u_wrinkles * 0.06 * span * (abs(cloud(turned(p, 0.6) / span) - 0.5) + 0.4 * abs(cloud(turned(p, 2.0) * 2.3 / span) - 0.5));
  float piece = max(uFrame.x, uFrame.y) / u_crumpleCount;
  if (u_crumples > 0.0) { height += u_crumples * 0.2 * piece * facets(p / piece); }
  return height;
}
float dropAt(vec2 place) {
  vec2 cell = floor(place / 70.0) + u_seed;
  vec2 middle = 0.2 + 0.6 * vec2(random(cell + 5.0), random(cell + 91.0));
  float radius = 0.02 + 0.07 * random(cell + 43.0);
  return step(random(cell), 0.5 * u_drops) * (1.0 - smoothstep(0.4 * radius, radius, distance(fract(place / 70.0), middle)));
}
vec4 shade(vec2 uv) {
  vec2 place = placeOf(uv);
  float height = heightAt(place);
  vec2 slope = vec2(heightAt(place + vec2(1.0, 0.0)), heightAt(place + vec2(0.0, 1.0))) - height;
  float lit = dot(slope, vec2(sin(u_angle), -cos(u_angle)));
  vec4 base = tap(uv);
  vec4 seen = over(tap(uvOf(place + 6.0 * u_distortion * slope)), base);
  vec4 sheet = mix(u_colorPaper, u_colorShadow, saturate(0.3 + 2.5 * lit + dropAt(place)));
  vec3 printed = straight(seen) * mix(vec3(1.0), sheet.rgb, sheet.a) + 0.25 * saturate(-lit);
  return covered(mix(straight(seen), printed, u_blending), base.a);
}`
