import { Container } from 'pixi.js'
import { isPaintFill, type Fill } from '../../fills/fill.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { rendererPorts } from '../ports.ts'
import { resolveColor } from '../resolveColor.ts'

export interface PaintSize {
  width: number
  height: number
}
/**
 * Paints that are more than a colour: pictures, videos, patterns. Set by the owner of fills; until then they leave
 * nothing. The node it answers owns what it is made of.
 */
export const textFillPort: {
  paint(ctx: BuildContext, fill: Fill, size: PaintSize): Promise<Container | null>
} = { paint: async () => null }

export const fillOpacity = (fill: Fill): number => Math.min(1, Math.max(0, fill.opacity ?? 1))

/** One stack of fills: each effect row changes what lies below it in the list. Null when nothing is painted. */
export async function stackFillRows(
  ctx: BuildContext,
  fills: readonly Fill[],
  paint: (fill: Fill) => Promise<Container | null>,
): Promise<Container | null> {
  let stack = new Container({ label: 'fill-stack' })
  for (const fill of fills) {
    if (!fill.visible) continue
    if (isPaintFill(fill)) {
      const node = await paint(fill)
      if (!node) continue
      node.alpha *= fillOpacity(fill)
      node.blendMode = toRendererBlendMode(fill.blendMode)
      stack.addChild(node)
      continue
    }
    const filters = rendererPorts.effects.filters(fill, { resolveColor: (ref, color) => resolveColor(ctx, ref, color) })
    if (!filters.length || !stack.children.length) continue
    stack.filters = filters
    own(stack, ...filters)
    stack = new Container({ label: 'fill-stack', children: [stack] })
  }
  if (stack.children.length) return stack
  stack.destroy()
  return null
}
