import { grainCode } from './grain.ts'

/** Reads the picture along a short path, each colour of the spectrum at its own place on it. */
export const lensCode = `${grainCode}
vec4 shade(vec2 uv) {
  vec2 place = placeOf(uv);
  float unit = 0.5 * min(uFrame.x, uFrame.y);
  vec2 p = (place - 0.5 * uFrame) / unit;
  float rim = mix(length(uFrame) * 0.5 / unit, 1.0, u_circle);
  float away = length(p) / rim;
  float near = saturate(1.0 - away * away);
  vec2 bent = p * (1.0 - 0.6 * u_bulge * near);
  float strength = mix(1.0, smoothstep(0.0, 0.7, away), u_focusCenter) * mix(1.0, 1.0 - smoothstep(0.7, 1.0, away), u_focusEdges);
  float wander = cloud(p * (1.0 + 24.0 * u_noiseFrequency) + 40.0 + 10.0 * u_noiseOffset) - 0.5;
  vec2 path = turned(mix(vec2(cos(u_angle), sin(u_angle)), p, u_perspective), 3.0 * u_swirl * away + 6.0 * u_noise * wander);
  path *= 0.35 * u_spread * strength * (1.0 + 2.0 * u_grainMixer * grainAt(place));
  float split = u_dispersion * (1.0 - abs(u_dispersionShift) * saturate(0.5 + sign(u_dispersionShift) * (0.5 - away) * 2.0));
  vec4 sum = vec4(0.0);
  vec4 total = vec4(0.0);
  for (float i = 0.0; i < u_count; i += 1.0) {
    float t = (i + 0.5) / u_count;
    vec3 spectrum = 0.501 + 0.5 * cos(6.2831853 * (t + u_hue + vec3(0.0, 0.3333, 0.6667)));
    vec4 weight = vec4(mix(vec3(1.0), spectrum * spectrum, split), 1.0);
    vec2 at = (bent + path * (pow(t, exp2(u_bias)) - 0.5 + 0.17 * u_bias)) * unit + 0.5 * uFrame;
    sum += tap(uvOf(clamp(at, vec2(0.5), uFrame - 0.5))) * weight;
    total += weight;
  }
  vec4 color = sum / total;
  float solid = max(color.a, max(color.r, max(color.g, color.b)));
  vec2 beyond = abs(place - 0.5 * uFrame) - 0.5 * uFrame;
  float inside = step(max(beyond.x, beyond.y), 0.0) * mix(1.0, 1.0 - smoothstep(0.985, 1.0, away), saturate(20.0 * u_circle));
  return grained(vec4(color.rgb, solid), place) * inside;
}`
