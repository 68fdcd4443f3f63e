import { createFill } from '../../fills/createFill.ts'
import type { Fill } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer, LayerType } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import type { DataBinding } from '../pour/pourItem.ts'

export interface LayerSpec extends Rect {
  name: string
  zIndex: number
}
export interface DefaultTextSpec extends LayerSpec {
  roleId: string
  content: string
  fontSize: number
  fontWeight?: number
  color?: string
  align?: string
  dataBinding?: DataBinding
}

/** On whole pixels. */
export const baseLayer = (type: LayerType, { name, x, y, width, height, zIndex }: LayerSpec): Layer => ({
  id: generateUuid(),
  type,
  name,
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
  rotation: 0,
  visible: true,
  opacity: 1,
  locked: false,
  zIndex,
})
export const rectLayer = (spec: LayerSpec, role: string | undefined, fills: Fill[], radius = 0): Layer => ({
  ...baseLayer('shape', spec),
  ...(role && { role }),
  shape: { type: 'rect', fills, ...(radius > 0 && { cornerRadius: Math.round(radius) }) },
})

export function createDefaultTextLayer(spec: DefaultTextSpec): Layer {
  const { roleId, content, fontSize, fontWeight = 400, color = '#ffffff', align = 'center', dataBinding } = spec
  return {
    ...baseLayer('text', spec),
    ...(roleId && { role: roleId }),
    text: {
      content,
      fontFamily: 'Inter',
      fontSize: Math.round(fontSize),
      fontWeight,
      fontStyle: 'normal',
      fills: [createFill('color', { color, scope: 'glyph' })],
      align,
      lineHeight: 1.2,
      letterSpacing: 0,
      verticalAlign: 'middle',
      autoHeight: false,
      ...(dataBinding && { dataBinding: { ...dataBinding } }),
    },
  }
}

/** A faint box that waits for a picture. */
export const createMediaPlaceholderLayer = (spec: LayerSpec, { color = '#ffffff', fit = 'contain' } = {}): Layer =>
  rectLayer(spec, 'media', [
    createFill('color', { color, opacity: 0.12 }),
    createFill('image', { image: { src: '', fit } }),
  ])
