import type { Layer } from '../../../layers/layer.ts'

const flattenedTypes: Record<string, string> = {
  vector: 'Vector',
  drawing: 'Drawing',
  adjustment: 'Adjustment',
  group: 'Group',
}

/** Whether another program takes a kind of layer as it is, and why not. */
export const layerSupport =
  (program: string, supportedTypes: readonly string[]) =>
  ({ type }: Pick<Layer, 'type'>): { supported: boolean; reason?: string } => {
    if (supportedTypes.includes(type)) return { supported: true }
    const kind = flattenedTypes[type]
    const reason = kind ? `${kind} layers must be flattened before export to ${program}` : `Unknown layer type: ${type}`
    return { supported: false, reason }
  }
