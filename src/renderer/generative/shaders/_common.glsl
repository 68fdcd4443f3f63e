uniform float uTime;

const float TWO_PI = 6.28318530718;

vec2 mirrored(vec2 x) { return 1.0 - abs(1.0 - 2.0 * fract(x / 2.0)); }

vec2 turned(vec2 p, float a) { return vec2(p.x * cos(a) + p.y * sin(a), -p.x * sin(a) + p.y * cos(a)); }

float hash(vec2 cell) {
  // After hours of show time the cells' numbers would have no digits left to make chance of.
  vec2 q = fract((mod(cell + 256.0, 512.0) - 256.0) * vec2(123.34, 456.21));
  q += dot(q, q + 45.32);
  return fract(q.x * q.y);
}

float valueNoise(vec2 p) {
  vec2 i = floor(p);
  vec2 f = fract(p);
  vec2 u = f * f * (3.0 - 2.0 * f);
  float upper = mix(hash(i), hash(i + vec2(1.0, 0.0)), u.x);
  return mix(upper, mix(hash(i + vec2(0.0, 1.0)), hash(i + 1.0), u.x), u.y);
}

float fbm(vec2 start) {
  vec2 p = start;
  float sum = 0.0;
  float amplitude = 0.5;
  for (int octave = 0; octave < 5; octave++) {
    sum += amplitude * valueNoise(p);
    p = vec2(1.6 * p.x - 1.2 * p.y, 1.2 * p.x + 1.6 * p.y);
    amplitude *= 0.5;
  }
  return sum;
}

vec4 premultiplied(vec4 color) { return vec4(color.rgb * color.a, color.a); }

vec4 over(vec4 front, vec4 back) { return front + back * (1.0 - front.a); }
