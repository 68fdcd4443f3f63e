import { loadProjectSlides } from '../projectFolder/project/folderReaders.ts'
import { createFrameLayer } from '../../layers/factories.ts'
import { coversCanvas } from '../../layers/fitLayers.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { nearestTemplateVariant, type TemplateSlide } from '../../layers/templates/lendTemplate.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import type { Theme } from './themeRecords.ts'

export interface SlideMask {
  /** In the format's coordinates. */
  layer: Layer
  rung: 'exact' | 'scaled' | 'shape' | 'full-canvas'
}
export interface BroadcastMaskEntry {
  key: string
  maskId: string
  slideId: string
  name: string
  themeName: string
  kind: (typeof maskKinds)[number]['kind']
  mask: SlideMask
}
export const maskKinds = [
  { kind: 'band', label: 'Bands' },
  { kind: 'side', label: 'Sides' },
  { kind: 'window', label: 'Windows' },
  { kind: 'full', label: 'Whole frame' },
] as const
export const broadcastMaskRole = 'broadcast-mask'

export function scaleMaskLayer(layer: Layer, across: number, down: number): Layer {
  if (across === 1 && down === 1) return layer
  const rounded = <Held extends Record<string, unknown>>(held: Held): Held => {
    const lengths = ['cornerRadius', 'clipFeather'].filter((name) => typeof held[name] === 'number')
    return {
      ...held,
      ...Object.fromEntries(lengths.map((name) => [name, (held[name] as number) * Math.min(across, down)])),
    }
  }
  const { x, y, width, height, frame, shape } = layer
  return {
    ...layer,
    x: x * across,
    y: y * down,
    width: width * across,
    height: height * down,
    ...(frame && { frame: rounded(frame) }),
    ...(shape && { shape: rounded(shape) }),
  }
}

export function deriveSlideMask(slide: TemplateSlide, formatId: string, size: Size, languageCode = 'en'): SlideMask {
  const wanted = getVariantKey(languageCode, formatId, 'main')
  const key = nearestTemplateVariant(slide, wanted, size)
  const { layers = [], canvasSize = size } = slide.variants[key ?? ''] ?? {}
  const scaled = (layer: Layer) =>
    scaleMaskLayer(layer, size.width / canvasSize.width || 1, size.height / canvasSize.height || 1)
  const [frame, shape] = [
    layers.find(({ type }) => type === 'frame'),
    layers.find((layer) => layer.type === 'shape' && !coversCanvas(layer, canvasSize)),
  ]
  if (frame) return { layer: scaled(frame), rung: key === wanted ? 'exact' : 'scaled' }
  if (shape) return { layer: scaled(shape), rung: 'shape' }
  const whole = createFrameLayer({
    name: slide.name || 'Full',
    x: 0,
    y: 0,
    width: size.width,
    height: size.height,
    existingLayers: [],
  })
  return {
    layer: {
      ...whole,
      id: `mask-full-${slide.id}`,
      zIndex: 0,
      frame: { ...whole.frame!, clipContent: true, clipChildren: true, cornerRadius: 0 },
    },
    rung: 'full-canvas',
  }
}

function kindOf({ width, height }: Layer, size: Size): BroadcastMaskEntry['kind'] {
  const [isWide, isTall] = [width >= size.width * 0.85, height >= size.height * 0.85]
  return isWide ? (isTall ? 'full' : 'band') : isTall ? 'side' : 'window'
}

/** The masks of the themes; the program's own when they have none. */
export async function loadBroadcastMaskEntries(
  themes: readonly Theme[],
  formatId: string,
  size: Size,
  languageCode = 'en',
): Promise<BroadcastMaskEntry[]> {
  const entriesOf = (theme: Pick<Theme, 'id' | 'name'>, slides: readonly TemplateSlide[]) =>
    slides
      .filter(({ designRole }) => designRole === broadcastMaskRole)
      .map((slide) => {
        const mask = deriveSlideMask(slide, formatId, size, languageCode)
        return {
          key: `${theme.id} ${slide.id}`,
          maskId: mask.layer.id,
          slideId: slide.id,
          name: slide.name,
          themeName: theme.name,
          kind: kindOf(mask.layer, size),
          mask,
        }
      })
  const found = await Promise.all(
    themes
      .filter(({ projectPath }) => projectPath)
      .map(async (theme) => entriesOf(theme, await loadProjectSlides(theme.projectPath).catch(() => []))),
  )
  if (found.flat().length) return found.flat()
  const { buildMasksTheme } = await import('../../layers/templates/builtInThemes.ts')
  return entriesOf({ id: 'builtin-masks', name: 'Masks' }, buildMasksTheme().slides)
}
