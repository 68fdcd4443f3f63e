import { describeShapeApproximation } from '../../../geometry/shapeKinds.ts'
import type { Layer } from '../../../layers/layer.ts'
import { VIDEO_WARNING_TAG } from '../../transcode/videoWarnings.ts'
import { assessLayerFidelity, groupDecorationOf, shadowsOf, shadowStyleOf } from './fidelity.ts'

export const BLEND_WARNING_TAG = 'blend-not-rendered'

const findings: Record<string, [tag: string, tail: (count: number | undefined, layer: Layer) => string]> = {
  'multi-fill': [
    'multi-fill-flattened',
    (count) => `only the first of ${count} fills renders on Orvane; the stacked look flattens to one paint`,
  ],
  'effect-fill': [
    'effect-not-rendered',
    (count) => `${count} effect fill(s) (glow/blur/adjustment/pattern…) aren't rendered by Orvane yet`,
  ],
  'blend-mode': [
    BLEND_WARNING_TAG,
    (count) => `${count} fill(s) use a blend mode; Orvane composites everything as normal`,
  ],
  'layer-blend': [
    BLEND_WARNING_TAG,
    () => 'the layer blends with what is beneath it; phones get it baked with its backdrop, never drawn as normal',
  ],
  adjustment: [
    'effect-not-rendered',
    () => 'an adjustment layer filters what is beneath it; phones get it baked with its backdrop',
  ],
  video: [
    VIDEO_WARNING_TAG,
    () =>
      'phones play this video directly when it can be delivered as video, otherwise show its poster frame once the delivery pass runs',
  ],
  'text-geometry': [
    'text-geometry-not-rendered',
    () => 'warped/path/area text renders as plain straight text on Orvane',
  ],
  'poly-stroke': [
    'poly-stroke-not-rendered',
    () => "polygon/star strokes aren't rendered by Orvane; the shape draws without its outline",
  ],
  'shape-vanishes': ['shape-vanishes', () => "a shape with no visible fill or stroke isn't rendered by Orvane at all"],
  'shape-approximated': [
    'shape-approximated',
    (_count, { shape = {} }) => describeShapeApproximation(shape) ?? 'shape geometry is approximated on Orvane',
  ],
  'unrendered-fills': [
    'fill-not-rendered',
    (count) =>
      `${count} fill(s) sit where Orvane never paints (text box fills, image-layer fills, repeat fills, or a non-color glyph fill as the text color source)`,
  ],
}

/** What phones will not draw of a layer as it was designed, a sentence each. */
export function validateSnapshotLayer(layer: Layer, slideId: string, variantKey: string): string[] {
  const say = (tag: string, tail: string) =>
    `${tag}: slide ${slideId} variant ${variantKey} layer ${layer.id} — ${tail}`
  const { content, box } = shadowsOf(layer)
  const extras = box.length + Math.max(0, content.length - 1)
  const style = content[0] ? shadowStyleOf(content[0]) : 'classic'
  const { fills, strokes, shadows } = groupDecorationOf(layer)
  const decoration = `group union decoration (${fills} fill/${strokes} stroke/${shadows} shadow) isn't rendered by Orvane yet; children render individually`
  return [
    extras > 0 && say('shadow-degraded', `${extras} extra shadow(s) beyond the primary aren't rendered by Orvane yet`),
    style !== 'classic' &&
      say('shadow-degraded', `primary shadow style "${style}" degrades to a classic shadow on Orvane`),
    ...assessLayerFidelity(layer, 'phone').reasons.map(({ code, count }) => {
      const finding = findings[code]
      return finding && say(finding[0], finding[1](count, layer))
    }),
    layer.type === 'group' && fills + strokes + shadows > 0 && say('group-decoration', decoration),
  ].filter((warning) => typeof warning === 'string')
}
