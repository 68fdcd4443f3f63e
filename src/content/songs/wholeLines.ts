import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { getPrimaryKey } from '../../services/projectFolder/model/variantKeys.ts'
import { describeTextSlot, usableBox, type Measurer } from '../pour/textSlots.ts'
import { songLayerOf, songLinesOfLayer } from './songSlides.ts'

/** A line that needs smaller letters than this share of the template's wraps instead. */
const smallestShare = 0.78
const endless = { w: 1e6, h: 1e6 }

function shareFor(layer: Layer, measure: Measurer): number {
  const slot = describeTextSlot(layer, 'body')
  const shares = songLinesOfLayer(layer).map(
    ({ lyrics }) => (0.99 * usableBox(slot).w) / measure(lyrics, slot, endless).inkWidth,
  )
  return Math.min(1, ...shares.filter((share) => share >= smallestShare))
}

/**
 * A line's last word alone on the next row reads like a line of its own, and people sing it so. The whole song takes the one
 * size at which its lines stay whole.
 */
export function keepLinesWhole(slides: readonly StoreSlide[], measure: Measurer): StoreSlide[] {
  const shares = new Map<string, number>()
  for (const [key, { layers }] of slides.flatMap((slide) => Object.entries(slide.variants))) {
    const layer = songLayerOf(layers)
    if (layer) shares.set(key, Math.min(shares.get(key) ?? 1, shareFor(layer, measure)))
  }
  const resize = (layer: Layer, share: number): Layer => {
    const { fittedFontSize = Infinity, ...text } = layer.text!
    const fontSize = Math.floor(text.fontSize * share)
    return {
      ...layer,
      text: { ...text, fontSize, ...(fittedFontSize < fontSize && { fittedFontSize }) } as Layer['text'],
    }
  }
  return slides.map((slide) => {
    const entries = Object.entries(slide.variants).map(([key, variant]) => {
      const [lyric, share = 1] = [songLayerOf(variant.layers), shares.get(key)]
      const layers = variant.layers.map((layer) => (layer === lyric && share < 1 ? resize(layer, share) : layer))
      return [key, { ...variant, layers }] as const
    })
    const variants = Object.fromEntries(entries)
    return { ...slide, variants, layers: variants[getPrimaryKey(slide)]?.layers ?? slide.layers }
  })
}
