import { Container, Graphics, Text } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

/** A field that the audience fills in on its own screen; the slide shows where it is. */
function renderInputFieldLayer(ctx: BuildContext, { id, width, height, input }: Layer): BuildResult {
  const radius = Math.min(8, height / 2)
  const box = new Graphics({ label: `input-box-${id}` })
    .roundRect(0, 0, width, height, radius)
    .fill({ color: '#ffffff', alpha: 0.06 })
    .stroke({ color: '#ffffff', width: 1.5, alpha: 0.4 })
  const placeholder = new Text({
    label: `input-placeholder-${id}`,
    text: input?.placeholder || 'Your email',
    resolution: ctx.scale,
    anchor: { x: 0, y: 0.5 },
    position: { x: radius + 8, y: height / 2 },
    alpha: 0.55,
    style: { fontFamily: 'Arial', fontWeight: '400', fontSize: clamp(height * 0.4, 12, 28), fill: '#ffffff' },
  })
  const node = new Container({ label: `input-${id}`, children: [box, placeholder] })
  return { node, contentElement: box }
}

export default { type: 'input', build: renderInputFieldLayer } satisfies LayerRenderer
