import { createFill } from '../../fills/createFill.ts'
import type { Fill } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { baseLayer, createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import { bindTo } from '../pour/pourItem.ts'

/** With a role it follows the theme, where the theme has a colour for that role. */
export interface Paint {
  color: string
  themeRole?: string | undefined
}
export const componentPaints = {
  heading: { color: '#ffffff', themeRole: 'heading' },
  body: { color: '#cbd5e1', themeRole: 'body' },
  button: { color: '#3b5bdb', themeRole: 'accent-1' },
  tally: { color: '#63e6be', themeRole: 'accent-2' },
  urgent: { color: '#ffa94d', themeRole: 'accent-3' },
} satisfies Record<string, Paint>

export const paintFill = ({ color, themeRole }: Paint, more: Partial<Fill> = {}): Fill =>
  createFill('color', { color, ...(themeRole && { colorRef: { themeRole } }), ...more })

export interface PartSpec extends Rect {
  name: string
}
export interface WordsSpec extends PartSpec {
  content?: string
  fontSize: number
  fontWeight: number
  align: string
  paint: Paint
  lineHeight?: number
  /** Live values; `content` is shown while they are missing. */
  template?: string
}

export function wordsPart({ content = '', paint, lineHeight = 1.1, template, ...spec }: WordsSpec): Layer {
  const dataBinding = template ? { dataBinding: bindTo(template, { fallback: content }) } : {}
  const layer = createDefaultTextLayer({ ...spec, roleId: '', zIndex: 0, content, ...dataBinding })
  return { ...layer, text: { ...layer.text!, lineHeight, fills: [paintFill(paint, { scope: 'glyph' })] } }
}

export function platePart(spec: PartSpec, fills: Fill[], cornerRadius: number, label?: TextRecord): Layer {
  const shape = { type: 'rect', cornerRadius: Math.round(cornerRadius), fills }
  return { ...baseLayer('shape', { ...spec, zIndex: 0 }), shape, ...(label && { text: label }) }
}
