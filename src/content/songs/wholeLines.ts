import type { Layer } from '../../layers/layer.ts'
import type { HeskSlide, StoreSlide } from '../../services/projectFolder/model/records.ts'
import { getPrimaryKey } from '../../services/projectFolder/model/variantKeys.ts'
import { describeTextSlot, usableBox, type Measurer } from '../pour/textSlots.ts'
import { songLayerOf, songLinesOfLayer } from './songSlides.ts'

/** A line that needs smaller letters than this share of the template's wraps instead. */
const smallestShare = 0.78
const endless = { w: 1e6, h: 1e6 }

const linesOf = (layer: Layer | undefined) => (layer ? songLinesOfLayer(layer).map(({ lyrics }) => lyrics) : [])

function shareFor(layer: Layer, lines: readonly string[], measure: Measurer): number {
  const slot = describeTextSlot(layer, 'body')
  const shares = [...new Set(lines)].map((line) => (0.99 * usableBox(slot).w) / measure(line, slot, endless).inkWidth)
  return Math.min(1, ...shares.filter((share) => share >= smallestShare))
}

function withLyricsAt(layers: Layer[], share: number): Layer[] {
  const lyric = songLayerOf(layers)
  if (!lyric || share >= 1) return layers
  const { fittedFontSize = Infinity, ...rest } = lyric.text!
  const fontSize = Math.floor(rest.fontSize * share)
  const text = { ...rest, fontSize, ...(fittedFontSize < fontSize && { fittedFontSize }) } as Layer['text']
  return layers.map((layer) => (layer === lyric ? { ...layer, text } : layer))
}

/**
 * A line's last word alone on the next row reads like a line of its own, and people sing it so. The whole song takes the one
 * size at which its lines stay whole.
 */
export function keepLinesWhole(slides: readonly StoreSlide[], measure: Measurer): StoreSlide[] {
  const shares = new Map<string, number>()
  for (const [key, { layers }] of slides.flatMap((slide) => Object.entries(slide.variants))) {
    const layer = songLayerOf(layers)
    if (layer) shares.set(key, Math.min(shares.get(key) ?? 1, shareFor(layer, linesOf(layer), measure)))
  }
  return slides.map((slide) => {
    if (!Object.values(slide.variants).some(({ layers }) => songLayerOf(layers))) return slide
    const entries = Object.entries(slide.variants).map(([key, variant]) => {
      const layers = withLyricsAt(variant.layers, shares.get(key) ?? 1)
      return [key, { ...variant, layers }] as const
    })
    const variants = Object.fromEntries(entries)
    return { ...slide, variants, layers: variants[getPrimaryKey(slide)]?.layers ?? slide.layers }
  })
}

/** The same for one slide that is laid out by itself, as for a screen: every slide of the song comes to the same size. */
export function keepSongLinesWhole(layers: Layer[], song: readonly HeskSlide[], measure: Measurer): Layer[] {
  const lyric = songLayerOf(layers)
  if (!lyric) return layers
  const others = song.flatMap((slide) => linesOf(songLayerOf(slide.variants[getPrimaryKey(slide)]?.layers ?? [])))
  return withLyricsAt(layers, shareFor(lyric, [...linesOf(lyric), ...others], measure))
}
