import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { layoutTextLayer } from './layoutTextLayer.ts'
import { isTextLayer, type TextLayout } from './textLayout.ts'

/** A part of the layer's box, in units of its width and height. */
export interface FractionBox {
  s0: number
  t0: number
  s1: number
  t1: number
}
const wholeBox: FractionBox = Object.freeze({ s0: 0, t0: 0, s1: 1, t1: 1 })

function tryLayout(layer: Layer): TextLayout | null {
  try {
    return layoutTextLayer(layer)
  } catch {
    return null
  }
}

/** The box around a text's letters, counted from its layer's corner; null where that can't be told. */
export function measureInkBounds(layer: Layer): Rect | null {
  const box = isTextLayer(layer) ? tryLayout(layer)?.snugBox : undefined
  return box ? { ...box, x: box.x - layer.x, y: box.y - layer.y } : null
}

/** What the text's ink fills of its layer's box; the whole box where that can't be told. */
export function measureSnugBoxFraction(layer: Layer): FractionBox {
  const { x, y, width, height } = layer
  const box = isTextLayer(layer) && width > 0 && height > 0 ? tryLayout(layer)?.snugBox : undefined
  if (!box) return wholeBox
  const [s, t] = [(box.x - x) / width, (box.y - y) / height]
  const fractions = { s0: s, t0: t, s1: s + box.width / width, t1: t + box.height / height }
  const isUsable = Object.values(fractions).every(Number.isFinite) && fractions.s1 > s && fractions.t1 > t
  return isUsable ? fractions : wholeBox
}
