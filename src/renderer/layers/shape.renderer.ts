import { Container, Graphics } from 'pixi.js'
import type { LayerRenderer } from '../engine/types.ts'

export default {
  type: 'shape',
  build(_ctx, { shape, width, height }) {
    const paint = new Graphics()
    for (const fill of shape?.fills ?? []) {
      if (!fill.visible || fill.type !== 'color') continue
      const radius = shape?.cornerRadius ?? 0
      if (shape?.type === 'circle') paint.ellipse(width / 2, height / 2, width / 2, height / 2)
      else paint.roundRect(0, 0, width, height, radius)
      paint.fill({ color: fill.color ?? '#ffffff', alpha: fill.opacity })
    }
    return { node: new Container({ children: [paint] }), contentElement: paint }
  },
} satisfies LayerRenderer
