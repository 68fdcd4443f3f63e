import type { Point } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { boundsOfNodes, serializePathData, type PathNode } from './editablePath.ts'

/** The path that the pen is drawing, node by node. */
export interface PenDraft {
  anchors: PathNode[]
}
/** Screen pixels within which a click on the first anchor closes the path. */
export const PEN_CLOSE_PX = 10

export const newPenDraft = (): PenDraft => ({ anchors: [] })
export const addPenAnchor = ({ anchors }: PenDraft, x: number, y: number): PenDraft => ({
  anchors: [...anchors, { x, y }],
})
export const removeLastPenAnchor = (draft: PenDraft): PenDraft =>
  draft.anchors.length ? { anchors: draft.anchors.slice(0, -1) } : draft

export function dragPenHandle(draft: PenDraft, x: number, y: number): PenDraft {
  const last = draft.anchors.at(-1)
  if (!last) return draft
  const handleOut = { x: x - last.x, y: y - last.y }
  const handleIn = { x: -handleOut.x, y: -handleOut.y }
  return { anchors: draft.anchors.with(-1, { x: last.x, y: last.y, handleIn, handleOut }) }
}

export const canCommitPenDraft = ({ anchors }: PenDraft): boolean => anchors.length >= 2
export const isNearPenStart = (draft: PenDraft, x: number, y: number, radius: number): boolean =>
  canCommitPenDraft(draft) && Math.hypot(x - draft.anchors[0]!.x, y - draft.anchors[0]!.y) <= radius

const scaled = (point: Point, scale: number): Point => ({ x: point.x * scale, y: point.y * scale })

/** What is drawn so far, with the stretch to the pointer. */
export function penDraftToPathData({ anchors }: PenDraft, rubberBand: Point | null, scale = 1): string {
  const nodes = [...anchors, ...(rubberBand ? [{ x: rubberBand.x, y: rubberBand.y }] : [])].map(
    ({ handleIn, handleOut, ...node }: PathNode): PathNode => ({
      ...scaled(node, scale),
      ...(handleIn && { handleIn: scaled(handleIn, scale) }),
      ...(handleOut && { handleOut: scaled(handleOut, scale) }),
    }),
  )
  return serializePathData({ subpaths: [{ nodes, closed: false }] })
}

export const penDraftBounds = ({ anchors }: PenDraft): Point & Size =>
  boundsOfNodes(anchors) ?? { x: 0, y: 0, width: 1, height: 1 }

export function penDraftToPath(draft: PenDraft, closed: boolean): { pathData: string; bounds: Point & Size } {
  const bounds = penDraftBounds(draft)
  const nodes = draft.anchors.map((anchor) => ({ ...anchor, x: anchor.x - bounds.x, y: anchor.y - bounds.y }))
  return { pathData: serializePathData({ subpaths: [{ nodes, closed }] }), bounds }
}

export function penDraftToVectorLayer(
  draft: PenDraft,
  closed: boolean,
  color: string,
  strokeWidth: number,
): Omit<Layer, 'id' | 'zIndex'> {
  const { pathData, bounds } = penDraftToPath(draft, closed)
  const { width, height } = bounds
  const stroke = { strokeEnabled: true, stroke: color, strokeWidth, lineCap: 'round', lineJoin: 'round' }
  return {
    type: 'vector',
    name: 'Path',
    ...bounds,
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    vector: { pathData, originalBounds: { width, height }, fillType: 'none', ...stroke },
  }
}

export interface PenOverlay {
  draft: PenDraft
  color: string
  width: number
  cursor?: Point
}
/** Shared by the canvas, which draws it, and the tools, which end it. */
export class PenOverlayStore {
  private state: PenOverlay | null = null
  private readonly listeners = new Set<() => void>()

  get = (): PenOverlay | null => this.state
  set = (state: PenOverlay): void => this.change(state)
  clear = (): void => {
    if (this.state) this.change(null)
  }
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
  private change(state: PenOverlay | null): void {
    this.state = state
    for (const listener of this.listeners)
      try {
        listener()
      } catch (error) {
        console.error('[penDraftOverlay] listener threw:', error)
      }
  }
}
export const penDraftOverlay = new PenOverlayStore()
