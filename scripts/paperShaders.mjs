const generators = `mesh-gradient grain-gradient static-mesh-gradient static-radial-gradient swirl god-rays warp neuro-noise
  perlin-noise simplex-noise voronoi dot-orbit dot-grid dithering waves metaballs pulsing-border smoke-ring spiral color-panels`

/** The translator takes no texture as a function's argument; each of these programs has only one to pass. */
const withoutTextureArguments = (text, functions) =>
  text.replaceAll('sampler2D tex, ', '').replaceAll(new RegExp(`\\b(${functions})\\((tex|uImage), `, 'g'), '$1(')

const warps = {
  // Where the glass bends past the picture's edge, its last pixels go on: a photo would get a dark frame.
  'fluted-glass': (text) =>
    withoutTextureArguments(text, 'samplePremultiplied|getBlur')
      .replaceAll('texture(tex, ', 'straightBelow(')
      .replace('float frame = getUvFrame(uv, edgeDistortion);', 'float frame = 1.;'),
  // The shape map is small: the letters' own edge comes from the picture.
  'liquid-metal': (text) =>
    withoutTextureArguments(text, 'blurEdge3x3')
      .replaceAll(/\b(tex|uImage)\b/g, 'uMap')
      .replace('opacity = img.g;', 'opacity = belowAlpha(vUV);'),
}

export const paperShaderNames = [...generators.split(/\s+/), ...Object.keys(warps)]

const upper = (_all, letter) => letter.toUpperCase()

/** A program of the Paper Shaders library, fitted to the inputs and names that our own programs have. */
export async function paperSource(name) {
  const library = await import('@paper-design/shaders')
  const text = library[`${name.replaceAll(/-(\w)/g, upper)}FragmentShader`]
    .replaceAll(/^\s*(#version|precision|in vec2|out vec4) .*$/gm, '')
    .replaceAll(/\b(lowp|mediump|highp) /g, '')
    .replaceAll(/(?<=\bu)_(\w)/g, upper)
    // On WebGL the renderer writes its own value into a uniform of that name.
    .replaceAll('uResolution', 'uTargetSize')
    // A block of uniforms can hold no truth values.
    .replaceAll(/uniform bool (\w+);/g, 'uniform float $1Flag;\n#define $1 ($1Flag > 0.5)')
    .replaceAll(/\bfragColor\b/g, 'finalColor')
    // Noise takes the swirl's bands below 0, where a power has no value on some graphics cards.
    .replace('pow(shape, exponent)', 'pow(max(shape, 0.), exponent)')
    // With its edges in the wrong order, a clamp has no value either: no blob was seen.
    .replaceAll(/clamp\(0\., 1\., (length\(.*?\))\)/g, 'clamp($1, 0., 1.)')
    // Exactly a pixel's middle: else the quad's two halves round a dither's cells apart.
    .replace('= gl_FragCoord.xy - .5', '= floor(gl_FragCoord.xy) + .5 - .5')
    // Cells smaller than a pixel would skip most of the dither's steps.
    .replace('uPxSize * uPixelRatio', 'max(uPxSize * uPixelRatio, 1.)')
    // Its origin differs between the back ends.
    .replaceAll('gl_FragCoord', 'pixelPlace')
    .replace(/void main\(\)/, 'void paint()')
  const isWarp = name in warps
  return `// Paper Shaders, "${name}". Apache-2.0: see licenses/paper-shaders.
#include paperFrame
${isWarp ? `#include below\n${warps[name](text)}` : text}
void main() {
  placeFrame();
  paint();
  ${isWarp ? 'finalColor = clipped(finalColor);' : ''}
}`
}
