import { normalizeHexColor } from '../../model/layerLists.ts'

/** What a colour field can show of any colour text: black where there is no colour in it. */
export function toHexColor(color: string): string {
  const text = color.trim()
  if (/^#[\da-f]{6}$/i.test(text)) return text
  if (/^#[\da-f]{8}$/i.test(text)) return text.slice(0, 7)
  if (/^#[\da-f]{3}$/i.test(text)) return text.replace(/[\da-f]/gi, '$&$&')
  return (/^rgba?\(/i.test(text) && normalizeHexColor(text)) || '#000000'
}
