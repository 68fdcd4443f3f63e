import { Graphics } from 'pixi.js'
import type { LayerRenderer } from '../engine/types.ts'

export default {
  type: 'shape',
  build(_ctx, { shape, width, height }) {
    const node = new Graphics()
    for (const fill of shape?.fills ?? []) {
      if (!fill.visible || fill.type !== 'color') continue
      const radius = shape?.cornerRadius ?? 0
      if (shape?.type === 'circle') node.ellipse(width / 2, height / 2, width / 2, height / 2)
      else node.roundRect(0, 0, width, height, radius)
      node.fill({ color: fill.color ?? '#ffffff', alpha: fill.opacity })
    }
    return { node, contentElement: node }
  },
} satisfies LayerRenderer
