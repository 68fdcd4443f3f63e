import { createFill } from '../../fills/createFill.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'

interface Place {
  x: number
  y: number
  width: number
  height?: number
  zIndex?: number
}
type TextSpec = Place & { content: string; fontSize: number; fill?: string } & Partial<
    Pick<TextRecord, 'fontFamily' | 'fontWeight' | 'align' | 'verticalAlign' | 'lineHeight'>
  >

const base = (id: string, name: string, role: string, place: Place) => ({
  id,
  name,
  role,
  x: place.x,
  y: place.y,
  width: place.width,
  height: place.height ?? 100,
  rotation: 0,
  visible: true,
  locked: false,
  opacity: 1,
  zIndex: place.zIndex ?? 0,
})

export function createTemplateTextLayer(id: string, name: string, role: string, spec: TextSpec): Layer {
  const { content, fontSize, fill = '#FFFFFF', fontFamily = 'Inter', fontWeight = 400, align = 'left' } = spec
  return {
    ...base(id, name, role, spec),
    type: 'text',
    text: {
      content,
      fontSize,
      fontFamily,
      fontWeight,
      fontStyle: 'normal',
      fills: [createFill('color', { color: fill, scope: 'glyph' })],
      align,
      verticalAlign: spec.verticalAlign ?? 'top',
      lineHeight: spec.lineHeight ?? 1.4,
      letterSpacing: 0,
    },
  }
}

export function createTemplateRectLayer(
  id: string,
  name: string,
  role: string,
  spec: Place & { fill: string; opacity?: number; cornerRadius?: number },
): Layer {
  const { fill, opacity = 1, cornerRadius = 0 } = spec
  const fills = [createFill('color', { color: fill })]
  // Stored templates name kind and colour in their own way; what draws shapes reads the other two.
  const shape = { shapeType: 'rect', type: 'rect', fill, fills, fillOpacity: 1, cornerRadius }
  return { ...base(id, name, role, spec), opacity, type: 'shape', shape }
}
