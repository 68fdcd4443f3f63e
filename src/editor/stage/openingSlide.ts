import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'

const panel = { ...createShapeLayer(160, 400, 'rect', [], '#4a9eff'), width: 24, height: 280 }
const words = createTextLayer(240, 440, 'Hesk Editor', [panel])
const title: Layer = { ...words, width: 1500, height: 200, text: { ...words.text!, fontSize: 160, fontWeight: 700 } }

/** Stands on the stage until a slide is open. */
export const openingSlide = { width: 1920, height: 1080, backgroundColor: '#101820', layers: [panel, title] }
