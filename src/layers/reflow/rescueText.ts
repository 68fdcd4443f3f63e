import { scaleLayers } from '../components.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { roleCategoryOf, roleOfLayer } from '../../content/pour/roles.ts'
import { resolveTextReflowOptions } from '../../content/pour/textFit.ts'

const safeShare = 0.9

function intoSafeArea(start: number, length: number, whole: number): number {
  const margin = (whole * (1 - safeShare)) / 2
  if (length > whole * safeShare) return Math.round((whole - length) / 2)
  return Math.round(Math.min(Math.max(start, margin), whole - margin - length))
}

/** A text that a smaller canvas made too small to read grows again, as far as the safe area has room. */
export function rescueTextForFormat(layer: Layer, canvas: Size, pinnedFontSize?: number): Layer {
  if (layer.type !== 'text' || !layer.text) return layer
  const kind = roleCategoryOf(roleOfLayer(layer))
  const { autofitMin } = resolveTextReflowOptions(layer, kind, canvas.height, pinnedFontSize)
  const size = layer.text.fittedFontSize ?? layer.text.fontSize
  const room = safeShare * Math.min(canvas.width / (layer.width || 1), canvas.height / (layer.height || 1))
  const growth = size > 0 ? Math.min(autofitMin / size, room) : 1
  if (growth <= 1) return layer
  const grown = scaleLayers([layer], { scaleX: growth, scaleY: growth })[0]!
  const [width, height] = [Math.round(grown.width), Math.round(grown.height)]
  const x = intoSafeArea(layer.x - (width - layer.width) / 2, width, canvas.width)
  return { ...grown, width, height, x, y: intoSafeArea(layer.y - (height - layer.height) / 2, height, canvas.height) }
}
