import { resolveColorRef, type ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { shadowOffset } from '../../model/layerShadows.ts'
import { storedShadows } from '../../renderer/styles/storedShadows.ts'
import { shownTextLayer } from '../../renderer/text/shownText.ts'
import { baseTextColor } from '../../renderer/text/textColors.ts'
import { getTextLayerFontStack } from '../../renderer/text/textCss.ts'
import { getTextStrokes } from '../../renderer/text/textStrokes.ts'
import { ensureGoogleFontTags, getTaggedFamilies } from '../../services/fonts/fontClassifier.ts'
import { assessLayerFidelity } from '../../services/orvane/snapshot/fidelity.ts'
import type { TileText } from '../../services/site/tileBundle.ts'

export type FontServable = (family: string) => boolean
export interface LiveTextCheck {
  live: boolean
  reasons: string[]
}

export async function loadGoogleFontServableCheck(): Promise<FontServable> {
  await ensureGoogleFontTags()
  const families = new Set(getTaggedFamilies().map((family) => family.toLowerCase()))
  return (family) => families.has(family.trim().toLowerCase())
}

/** Why a page's own text would not look like the layer. */
export function checkLiveTextEligibility(
  layer: Layer,
  { fontServable }: { fontServable: FontServable },
): LiveTextCheck {
  const { text } = layer
  if (layer.type !== 'text' || !text) return { live: false, reasons: ['not-a-text-layer'] }
  const reasons = new Set(assessLayerFidelity(layer, 'phone').reasons.map(({ code }) => code))
  if (getTextStrokes(layer).length > 1 || text.strokeStacking === 'outward') reasons.add('stroke-stack')
  const isFittedApart = text.textFit && text.textFit !== 'fit-box' && text.letterSpacing
  const isTrimmed = (text.trim ?? 'none') !== 'none'
  if ((text.wrap as string) === 'char' || text['hyphenate'] || isTrimmed || isFittedApart)
    reasons.add('measurement-drift')
  // A page's text has one look and stands upright.
  if (
    layer.rotation ||
    text.structuredText?.lines.some(
      (line) => line.style || line.words.some((word) => word.style || word.characters?.length),
    )
  )
    reasons.add('styled-text')
  const family = text.fontFamily?.trim()
  if (!family || !fontServable(family)) reasons.add('font-not-servable')
  return { live: !reasons.size, reasons: [...reasons] }
}

const pageCases: Record<string, string> = {
  upper: 'uppercase',
  lower: 'lowercase',
  capitalize: 'capitalize',
  title: 'capitalize',
}

const pageShadow = (layer: Layer, values: ResolverContext): string =>
  storedShadows(layer, { inner: false, scope: 'glyph' })
    .map((shadow) => {
      const { color = '#000000', colorRef, blur = 5, opacity = 0.5 } = shadow
      const { x, y } = shadowOffset(shadow)
      const paint = `color-mix(in srgb, ${resolveColorRef(colorRef, color, values)} ${Math.round(opacity * 100)}%, transparent)`
      return `${Math.round(x)}px ${Math.round(y)}px ${blur}px ${paint}`
    })
    .join(', ')

export function buildTileTextInfo(
  layer: Layer,
  liveText: boolean,
  fontServable: FontServable,
  values: ResolverContext = {},
): TileText {
  const text = shownTextLayer(layer, values).text!
  const colorOf = (reference: unknown, literal: string) => resolveColorRef(reference, literal, values)
  const [stroke, ...more] = getTextStrokes(layer)
  const hasStroke = stroke && stroke.enabled !== false && !more.length
  const [shadow, textTransform] = [pageShadow(layer, values), pageCases[String(text['textCase'])]]
  return {
    content: typeof text.content === 'string' ? text.content : '',
    ...(textTransform && { textTransform }),
    fontFamily: text.fontFamily ?? '',
    fontStack: getTextLayerFontStack(text),
    fontWeight: text.fontWeight === 'bold' ? 700 : Number(text.fontWeight) || 400,
    fontStyle: text.fontStyle ?? 'normal',
    lineHeight: text.lineHeight ?? 1.2,
    letterSpacing: text.letterSpacing ?? 0,
    align: text.align ?? 'left',
    verticalAlign: text.verticalAlign ?? 'top',
    color: baseTextColor(text.fills, colorOf),
    ...(shadow && { shadow }),
    stroke: hasStroke ? `${stroke.width}px` : null,
    ...(hasStroke && { strokeColor: colorOf(stroke.paint?.colorRef, stroke.paint?.color ?? '#000000') }),
    domFaithful: liveText && checkLiveTextEligibility(layer, { fontServable }).live,
  }
}
