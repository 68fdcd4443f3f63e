import type { Layer } from '../layers/layer.ts'
import type { RenderOptions } from './engine/types.ts'

const plain = (_key: string, value: unknown) => (value instanceof Set ? [...value] : value)

/** The text itself, not a short hash of it: two lyrics must never count as the same picture. */
export const renderRequestKey = (layers: readonly Layer[], options: RenderOptions): string =>
  JSON.stringify([layers, options], plain)
