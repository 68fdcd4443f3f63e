import type { Layer, TextRecord } from '../../layers/layer.ts'
import { getEffectiveFontSize, layoutFields } from './textLayout.ts'

/** Of texts that name no font, and last in every font list. */
export const DEFAULT_TEXT_FAMILY = 'sans-serif'

export function getTextLayerFontStack(text: TextRecord): string {
  const listed = (layoutFields(text).fontFallback ?? []).flatMap((entry) => entry.family ?? [])
  const families = listed.length ? listed : text.fontFamily ? [text.fontFamily] : []
  const names = families.map((family) => `"${family}"`)
  if (families.at(-1) !== DEFAULT_TEXT_FAMILY) names.push(DEFAULT_TEXT_FAMILY)
  return names.join(', ')
}

/** How a page element must look in which the layer's text is edited. */
export function getTextLayerCssStyle({ text }: Layer & { text: TextRecord }) {
  const inset = layoutFields(text).inset ?? {}
  const { top = 0, right = 0, bottom = 0, left = 0 } = inset
  return {
    fontFamily: getTextLayerFontStack(text),
    fontSize: `${getEffectiveFontSize(text)}px`,
    fontWeight: text.fontWeight ?? 400,
    color: (text['fill'] as string | undefined) ?? text.fills?.[0]?.color ?? '#fff',
    textAlign: text.align ?? 'left',
    verticalAlign: text.verticalAlign ?? 'top',
    lineHeight: String(text.lineHeight ?? 1.2),
    letterSpacing: text.letterSpacing ? `${text.letterSpacing}px` : 'normal',
    padding: `${top}px ${right}px ${bottom}px ${left}px`,
  }
}
