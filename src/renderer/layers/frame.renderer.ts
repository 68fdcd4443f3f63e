import { Container } from 'pixi.js'
import { applyFrameLayoutPositions, computeFrameLayout } from '../../layers/frameLayout.ts'
import type { LayerRenderer } from '../engine/types.ts'

export default {
  type: 'frame',
  async build(ctx, frame) {
    const visible = ctx.tree.childrenOf(frame.id).filter((child) => child.visible && !ctx.editingLayerIds.has(child.id))
    const children = applyFrameLayoutPositions(visible, computeFrameLayout(frame, visible, ctx.effectiveSizes))
    const node = new Container({ label: `frame-${frame.id}` })
    const nodes = await Promise.all(children.map((child) => ctx.buildLayer(child)))
    node.addChild(...nodes.filter((one) => one !== null))
    return { node, contentElement: node }
  },
} satisfies LayerRenderer
