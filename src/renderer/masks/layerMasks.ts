import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { MaskStroke, Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { BuildContext } from '../engine/types.ts'

/** Masks a built node. A node in the answer replaces the content element. */
export async function applyMasks(
  _ctx: BuildContext,
  _node: Container,
  _layer: Layer,
  _preComposited: boolean,
): Promise<Container | null> {
  return null
}
export async function applyParentMasks(_ctx: BuildContext, _node: Container, _layer: Layer): Promise<void> {}

/** Shows a stroke in progress without a render; false when only a render can show it. */
export const previewMaskStroke = (
  _engine: RenderEngine,
  _layerId: string,
  _stroke: MaskStroke,
  _bounds: Size,
): boolean => false

/** Forgets the live canvases of painted masks, but for those of the layers given. */
export function keepMaskSurfaces(_engine: RenderEngine, _layerIds: ReadonlySet<string>): void {}
