import type { Point } from '../../fills/fill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { hitTestLayers, type HitOptions } from './hitTest.ts'
import { toDesign } from './stage.ts'

/** What the tools know of the canvas. */
export interface CanvasInput {
  stage: HTMLElement
  design: Size
  engine: () => RenderEngine | null
  /** Opens the menu of what is chosen, at a point of the window. */
  onContextMenu?: (place: Point & { lockedLayerId?: string }) => void
}
/** What a press has begun. The last move comes before the release. */
export interface Drag {
  move(event: PointerEvent): void
  release(event: PointerEvent): void
  /** The press was taken back, or the pointer was lost. */
  cancel(): void
}
export type Press = (input: CanvasInput, event: PointerEvent) => Drag | null
type At = Pick<MouseEvent, 'clientX' | 'clientY'>

export const dragThresholdPx = 4
export const hasMoved = (from: At, to: At): boolean =>
  Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) >= dragThresholdPx

export const slidePoint = ({ stage }: CanvasInput, { clientX, clientY }: At): Point =>
  toDesign(clientX, clientY, stage.getBoundingClientRect(), useEditorStore.getState().cameraZoom)

export function layerUnder(input: CanvasInput, event: At, options: HitOptions = {}): Layer | null {
  const { x, y } = slidePoint(input, event)
  return hitTestLayers(useEditorStore.getState().layers, x, y, input.engine(), { skipGroups: true, ...options })
}
