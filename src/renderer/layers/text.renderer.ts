import type { LayerRenderer } from '../engine/types.ts'
import { renderTextLayer } from '../text/textNode.ts'

export default { type: 'text', build: renderTextLayer } satisfies LayerRenderer
