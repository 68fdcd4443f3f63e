import { Container } from 'pixi.js'
import type { LayerRenderer } from '../engine/types.ts'

/** The children of a group are put into its node once they are built. */
export default {
  type: 'group',
  build(_ctx, { id }) {
    const node = new Container({ label: `group-${id}` })
    return { node, contentElement: node }
  },
} satisfies LayerRenderer
