import type { Fill } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'
import { createLayerTree } from '../layers/layerTree.ts'
import { nextZIndex } from '../layers/factories.ts'
import type { Size } from '../layers/mask.ts'

const copyFills = <T extends { fills?: Fill[] }>(record: T): T => ({
  ...record,
  ...(Array.isArray(record.fills) && { fills: record.fills.map((fill) => ({ ...fill })) }),
})

/**
 * A copy to hold beside the working layers, cheap enough for every undo step. Masks, strokes and structured text stay
 * shared: replace them, never write into them.
 */
export const cloneLayersShallow = (layers: readonly Layer[]): Layer[] =>
  layers.map((layer) => ({
    ...layer,
    ...(layer.fx && { fx: { ...layer.fx } }),
    ...(layer.text && { text: { ...layer.text } }),
    ...(layer.image && { image: { ...layer.image } }),
    ...(layer.shape && { shape: copyFills(layer.shape) }),
    ...(layer.vector && { vector: copyFills(layer.vector) }),
  }))

const buttonSize = { width: 320, height: 96 }

export const createDefaultButtonLayer = (canvas: Size): Omit<Layer, 'id' | 'zIndex'> & { action: unknown } => ({
  type: 'shape',
  name: 'Button',
  x: Math.round(canvas.width / 2 - buttonSize.width / 2),
  y: Math.round(canvas.height / 2 - buttonSize.height / 2),
  ...buttonSize,
  rotation: 0,
  visible: true,
  opacity: 1,
  locked: false,
  shape: { type: 'rect', cornerRadius: 12, stroke: 'transparent', strokeWidth: 0, fills: [] },
  text: {
    content: 'Button',
    fontFamily: 'Arial',
    fontSize: 36,
    fontWeight: 700,
    fontStyle: 'normal',
    align: 'center',
    lineHeight: 1,
    letterSpacing: 0,
  },
  action: { providerId: 'orvane', actionId: 'openUrl', options: {} },
})

/** "#rrggbb" in lower case, for comparing colours; nothing for a text that is no opaque colour. */
export function normalizeHexColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const text = value.trim().toLowerCase()
  const channels = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)(?![\d.%])/.exec(text)?.slice(1).map(Number)
  if (channels) {
    const digits = channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')
    return channels.some((channel) => channel > 255) ? undefined : `#${digits}`
  }
  const [, digits] = /^#?([\da-f]{3}|[\da-f]{6})$/.exec(text) ?? []
  if (!digits) return undefined
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`
}

/** Every parent before its children, siblings from bottom to top, each id once. */
export const sortLayersParentFirst = (layers: readonly Layer[]): Layer[] => [...createLayerTree(layers).parentsFirst]

/** The layers' `parentId` is left to the caller. */
export function createGroupAroundLayers(name: string, layers: readonly Layer[], id: string, canvas: Size): Layer {
  const left = layers.length ? Math.min(...layers.map((layer) => layer.x)) : 0
  const top = layers.length ? Math.min(...layers.map((layer) => layer.y)) : 0
  const right = layers.length ? Math.max(...layers.map((layer) => layer.x + layer.width)) : canvas.width
  const bottom = layers.length ? Math.max(...layers.map((layer) => layer.y + layer.height)) : canvas.height
  return {
    id,
    name,
    type: 'group',
    x: left,
    y: top,
    width: right - left,
    height: bottom - top,
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    collapsed: false,
    zIndex: nextZIndex(layers),
  }
}
