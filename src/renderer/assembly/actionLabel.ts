import { Graphics, Text, type Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import type { BuildContext } from '../engine/types.ts'
import { rendererPorts } from '../ports.ts'

const ACCENT = '#2f6fed'
const LABEL = '#ffffff'

/** A button on the slide. */
export const isActionLayer = (layer: Layer): boolean => !!(layer as { action?: unknown }).action

/** The words of a button, and a ground for them when its shape has no colour of its own. */
export function addActionLabel(ctx: BuildContext, node: Container, layer: Layer): void {
  const { id, shape, text, width, height } = layer
  const words = isActionLayer(layer) ? resolveTextContent(text?.content, ctx.resolver) : ''
  if (!text || !words) return
  if (!shape?.fills?.some((fill) => fill.visible && fill.type === 'color'))
    node.addChild(
      new Graphics({ label: `action-accent-${id}` })
        .roundRect(0, 0, width, height, Math.max(0, shape?.cornerRadius ?? 0))
        .fill(ACCENT),
    )
  const fill = text.fills?.find((one) => one.visible && one.type === 'color')
  const reference = text.colorRef ?? fill?.colorRef
  const resolved = reference ? rendererPorts.values.resolve(reference, ctx.resolver, ctx.resolveScope) : null
  node.addChild(
    new Text({
      label: `action-label-${id}`,
      text: words,
      resolution: ctx.scale,
      anchor: 0.5,
      position: { x: width / 2, y: height / 2 },
      style: {
        fontFamily: text.fontFamily || 'Arial',
        fontSize: text.fontSize || 14,
        fontWeight: String(text.fontWeight ?? 600) as '600',
        fontStyle: (text.fontStyle as 'normal' | undefined) ?? 'normal',
        align: 'center',
        fill: typeof resolved === 'string' ? resolved : (fill?.color ?? LABEL),
      },
    }),
  )
}
