#include common
uniform float uAspect;
uniform vec2 uSeed;
uniform vec4 uC0;
uniform vec4 uC1;
uniform vec4 uC2;
uniform vec4 uC3;

vec2 plane() { return vec2(vUV.x * uAspect, vUV.y); }

vec3 ground() { return mix(uC0.rgb, uC1.rgb, vUV.y); }
