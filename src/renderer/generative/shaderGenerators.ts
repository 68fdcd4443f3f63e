import type { GeneratorManifest } from '../../fills/generators/manifest.ts'
import { splitPaletteColors } from '../../fills/paletteColors.ts'
import type { GeneratorFactory, Look } from './generator.ts'
import { loadShader } from './loadShader.ts'
import { colorUniforms, createParamReader, paramUniforms, type ParamReader } from './paramReader.ts'
import { ShaderPicture, type UniformValues } from './ShaderPicture.ts'

/** How a look reaches a program, beyond each parameter under its own name. */
interface ShaderGeneratorDef {
  /** The uniforms of the palette's fixed colours. */
  colors?: string[]
  firstOption?: number
  apply?: (read: ParamReader, look: Look, seconds: number, manifest: GeneratorManifest) => UniformValues
}

/** Our own fields are laid out for this shape and stretched to any other. */
const DESIGN_ASPECT = 1920 / 1080
const fourColors = ['uC0', 'uC1', 'uC2', 'uC3']
const twoColors = ['uColorBack', 'uColorFront']

const seedOffset = (seed: number) => [(seed * 17.31) % 97, (seed * 5.77) % 89] as const

const colorFlow: ShaderGeneratorDef['apply'] = (read, { seed, colors }, seconds, manifest) => {
  const { fixed } = splitPaletteColors(colors, manifest)
  const [seedX, seedY] = seedOffset(seed)
  const reach = 0.4 * read.num('move')
  const points = fixed.flatMap((_color, point) => {
    const x = 0.2 + 0.6 * (point % 2) + reach * Math.sin(seconds * (0.11 + 0.03 * point) + seedX + 2.1 * point)
    const y = 0.2 + 0.6 * (point >> 1) + reach * Math.cos(seconds * (0.14 - 0.02 * point) + seedY + 1.3 * point)
    const phase = point + (4 * Math.max(0, seconds) * read.num('colorCycle')) / 60
    const [from, to] = [fixed[Math.floor(phase) % 4]!, fixed[(Math.floor(phase) + 1) % 4]!]
    const color = from.map((part, index) => part + (to[index]! - part) * (phase % 1))
    return [
      [`uP${point}`, [x * DESIGN_ASPECT, y]],
      [`uC${point}`, color],
    ]
  })
  return Object.fromEntries(points)
}

const definitions: Record<string, ShaderGeneratorDef> = {
  aurora: { colors: fourColors },
  glow: { colors: fourColors },
  noise: { colors: fourColors },
  caustics: { colors: ['uC2', 'uC1', 'uC3'] },
  mesh: { apply: colorFlow },
  'paper.color-panels': { apply: (read) => ({ uEdgesFlag: read.index('edges') }) },
  'paper.dithering': { colors: twoColors, firstOption: 1 },
  'paper.dot-grid': {
    colors: ['uColorBack', 'uColorFill', 'uColorStroke'],
    apply: (read) => ({ uDotSize: read.num('size') }),
  },
  'paper.god-rays': { colors: ['uColorBack', 'uColorBloom'] },
  'paper.grain-gradient': { firstOption: 1 },
  'paper.neuro-noise': { colors: ['uColorBack', 'uColorMid', 'uColorFront'] },
  'paper.perlin-noise': { colors: twoColors },
  'paper.spiral': { colors: twoColors },
  'paper.voronoi': { colors: ['uColorGap', 'uColorGlow'] },
  'paper.waves': { colors: twoColors },
}

function lookUniforms(manifest: GeneratorManifest, look: Look, seconds: number): UniformValues {
  const { colors = ['uColorBack'], firstOption, apply } = definitions[manifest.id] ?? {}
  const read = createParamReader(manifest.params, look.params)
  // The library's programs have no seed: another one begins their motion elsewhere.
  const start = manifest.family === 'paper' ? ((look.seed - 1) * 7.31) % 251 : 0
  return {
    ...paramUniforms(manifest.params, read, firstOption),
    ...colorUniforms(manifest, look.colors, colors),
    uTime: start + seconds,
    uSeed: seedOffset(look.seed),
    uAspect: DESIGN_ASPECT,
    uFit: ['', 'contain', 'cover'].indexOf(read.choice('fit')),
    uOriginX: 0.5,
    uOriginY: 0.5,
    ...apply?.(read, look, seconds, manifest),
  }
}

export async function createShaderGenerator(manifest: GeneratorManifest): Promise<GeneratorFactory> {
  const shader = await loadShader(manifest.id.replace('paper.', ''))
  return {
    moves: shader.module.uniforms.some(({ name }) => name === 'uTime'),
    create({ renderer, target, size }) {
      const picture = new ShaderPicture(shader)
      const frame = {
        uTargetSize: [target.width, target.height],
        uPixelRatio: target.width / size.width,
        // Without these a pattern's offsets would count in heights, and "Cover" would enlarge it.
        uWorldWidth: size.width,
        uWorldHeight: size.height,
      }
      return {
        draw: (look, seconds) => picture.draw(renderer, target, { ...lookUniforms(manifest, look, seconds), ...frame }),
        destroy: () => picture.destroy(),
      }
    },
  }
}
