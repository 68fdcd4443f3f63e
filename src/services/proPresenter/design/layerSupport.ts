import type { Layer } from '../../../layers/layer.ts'

/** Whether another program takes a kind of layer as it is, and why not. */
export const layerSupport =
  (supportedTypes: readonly string[], reasons: Readonly<Record<string, string>>) =>
  ({ type }: Pick<Layer, 'type'>): { supported: boolean; reason?: string } => {
    if (supportedTypes.includes(type)) return { supported: true }
    return { supported: false, reason: reasons[type] ?? `Unknown layer type: ${type}` }
  }
