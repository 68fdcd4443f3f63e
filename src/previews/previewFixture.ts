import { createShapeLayer } from '../layers/factories.ts'
import type { HeskSlide } from '../model/records.ts'

/** For tests: a slide whose one layer has this name. */
export function createPicturedSlide(id: string, layerName = id): HeskSlide {
  const canvasSize = { width: 320, height: 180 }
  const layer = { ...createShapeLayer(0, 0, 'rect'), id: `layer of ${id}`, name: layerName }
  const variants = { 'en.hd.main': { canvasSize, layers: [layer] } }
  return { id, name: id, order: 0, primaryLanguage: 'en', primaryFormatId: 'hd', variants }
}
