import { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'

/** The children of a group are put into its node once they are built. */
function renderGroupLayer(_ctx: BuildContext, { id }: Layer): BuildResult {
  const node = new Container({ label: `group-${id}` })
  return { node, contentElement: node }
}

export default { type: 'group', build: renderGroupLayer } satisfies LayerRenderer
