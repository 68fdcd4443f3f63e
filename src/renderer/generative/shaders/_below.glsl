// What a warp reads: the rows below it, premultiplied, over the whole layer box.
uniform sampler2D uImage;
uniform float uAspect;
uniform float uClip;

vec4 below(vec2 uv) { return textureLod(uImage, clamp(uv, 0.0, 1.0), 0.0); }

vec4 straightBelow(vec2 uv) {
  vec4 color = below(uv);
  return vec4(color.rgb / max(color.a, 0.001), color.a);
}

float belowAlpha(vec2 uv) { return below(uv).a; }

vec4 clipped(vec4 color) { return color * mix(1.0, belowAlpha(vUV), uClip); }
