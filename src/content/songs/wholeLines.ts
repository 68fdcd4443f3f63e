import type { Layer } from '../../layers/layer.ts'
import type { HeskSlide, StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import { describeTextSlot, usableBox, type Measurer } from '../pour/textSlots.ts'
import { songLayerOf, songLinesOfLayer } from './songSlides.ts'

/** A line that needs smaller letters than this share of the template's wraps instead. */
const smallestShare = 0.62
const endless = { w: 1e6, h: 1e6 }

const linesOf = (layer: Layer | undefined) => (layer ? songLinesOfLayer(layer).map(({ lyrics }) => lyrics) : [])
/** The size that the box was designed with. One that the user chose since takes its place. */
function designedSize({ text }: Layer): number {
  const shrunk = text!['wholeLines'] as { from: number; to: number } | undefined
  return shrunk?.to === text!.fontSize ? shrunk.from : text!.fontSize
}

function shareFor(layer: Layer, lines: readonly string[], measure: Measurer): number {
  const slot = { ...describeTextSlot(layer, 'body'), fontSize: designedSize(layer) }
  const shares = [...new Set(lines)]
    .filter(Boolean)
    .map((line) => (0.99 * usableBox(slot).w) / measure(line, slot, endless).inkWidth)
  const reachable = shares.filter((share) => share >= smallestShare)
  // In a narrow box most lines wrap whatever is done, and small letters would buy nothing.
  return reachable.length * 2 < shares.length ? 1 : Math.min(1, ...reachable)
}
/** The one size at which a song's lines stay whole in this box. */
export const wholeLinesSize = (box: Layer, lines: readonly string[], measure: Measurer): number => {
  const share = shareFor(box, lines, measure)
  return share < 1 ? Math.floor(designedSize(box) * share) : designedSize(box)
}

function withLyricsAt(layers: Layer[], share: number): Layer[] {
  const lyric = songLayerOf(layers)
  if (!lyric) return layers
  const from = designedSize(lyric)
  const fontSize = share < 1 ? Math.floor(from * share) : from
  if (fontSize === lyric.text!.fontSize) return layers
  const { fittedFontSize = Infinity, ...rest } = lyric.text!
  const text = {
    ...rest,
    fontSize,
    wholeLines: { from, to: fontSize },
    ...(fittedFontSize < fontSize && { fittedFontSize }),
  }
  return layers.map((layer) => (layer === lyric ? { ...layer, text } : layer))
}

/**
 * A line's last word alone on the next row reads like a line of its own, and people sing it so. The whole song takes the one
 * size at which its lines stay whole.
 */
export function keepLinesWhole(slides: readonly StoreSlide[], measure: Measurer): StoreSlide[] {
  // The projector sizes its own.
  const ownVariants = (slide: StoreSlide) =>
    Object.entries(slide.variants).filter(([, { projection }]) => projection?.origin !== 'projected')
  const all = slides.flatMap(ownVariants)
  const shares = new Map<string, number>()
  for (const [key, { layers }] of all) {
    const layer = songLayerOf(layers)
    if (!layer || shares.has(boxKey(key, layer))) continue
    const lines = all.flatMap(([other, variant]) => (other === key ? linesOf(songLayerOf(variant.layers)) : []))
    shares.set(boxKey(key, layer), shareFor(layer, lines, measure))
  }
  return slides.map((slide) =>
    ownVariants(slide).reduce((next, [key, variant]) => {
      const layer = songLayerOf(variant.layers)
      const layers = withLyricsAt(variant.layers, (layer && shares.get(boxKey(key, layer))) ?? 1)
      return layers === variant.layers ? next : withVariantLayers(next, key, layers)
    }, slide),
  )
}
const boxKey = (variantKey: string, layer: Layer) =>
  [variantKey, layer.width, layer.text!.fontFamily, designedSize(layer)].join()

/** The same for one slide that is laid out by itself, as for a screen: every slide of the song comes to the same size. */
export function keepSongLinesWhole(layers: Layer[], song: readonly HeskSlide[], measure: Measurer): Layer[] {
  const lyric = songLayerOf(layers)
  if (!lyric) return layers
  const others = song.flatMap((slide) => linesOf(songLayerOf(slide.variants[getPrimaryKey(slide)]?.layers ?? [])))
  return withLyricsAt(layers, shareFor(lyric, [...linesOf(lyric), ...others], measure))
}
