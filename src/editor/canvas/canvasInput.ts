import type { Point } from '../../fills/fill.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { hitTestLayers, type HitOptions } from './hitTest.ts'
import { clientToDesign } from './stage.ts'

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

const dragThresholdPx = 4
export const hasMoved = (from: At, to: At): boolean =>
  Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) >= dragThresholdPx

/** Finer than any hand; without the traces of binary fractions, which would show in fields and files. */
const tidy = (value: number) => Math.round(value * 100) / 100

export function slidePoint({ stage }: CanvasInput, { clientX, clientY }: At): Point {
  const { x, y } = clientToDesign(clientX, clientY, stage.getBoundingClientRect(), useEditorStore.getState().cameraZoom)
  return { x: tidy(x), y: tidy(y) }
}

/** Screen pixels beside a thin line that still mean it. */
const lineReachPx = 5

export function layerUnder(input: CanvasInput, event: At, options: HitOptions = {}): Layer | null {
  const { x, y } = slidePoint(input, event)
  const state = useEditorStore.getState()
  const lineReach = lineReachPx / (state.cameraZoom || 1)
  const usual = { skipGroups: true, skipBackground: true, lineReach, languages: buildResolverContext(state) }
  return hitTestLayers(state.layers, x, y, input.engine(), { ...usual, ...options })
}
