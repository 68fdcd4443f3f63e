import type { Point } from '../../../fills/fill.ts'
import type { Coverage, AreaMode, AreaShape } from './shapes.ts'

/** An area of the slide that somebody marked, for a layer. Never saved, and no part of the steps to undo. */
export interface PixelSelection {
  layerId: string
  ops: readonly { mode: AreaMode; shape: AreaShape }[]
  /** In pixels of the layer's picture; the shapes come on top. */
  raster?: Coverage
}
export interface AreaDraft {
  kind: 'rect' | 'ellipse' | 'lasso' | 'polygon'
  layerId: string
  mode: AreaMode
  shape: AreaShape
}
interface Areas {
  selection: PixelSelection | null
  /** What the hand is drawing. A polygon grows from press to press. */
  draft: AreaDraft | null
}

let areas: Areas = { selection: null, draft: null }
const listeners = new Set<() => void>()
function change(next: Partial<Areas>): void {
  areas = { ...areas, ...next }
  for (const listener of Array.from(listeners)) listener()
}

const isTooSmall = (shape: AreaShape): boolean =>
  shape.kind === 'polygon' ? shape.points.length < 3 : shape.width < 1 || shape.height < 1

function joined({ selection }: Areas, { layerId, mode, shape }: AreaDraft): PixelSelection {
  if (!selection || mode === 'replace' || selection.layerId !== layerId)
    return { layerId, ops: [{ mode: 'replace', shape }] }
  return { ...selection, ops: [...selection.ops, { mode, shape }] }
}

export const pixelSelectionStore = {
  get: (): Areas => areas,
  getSelection: (): PixelSelection | null => areas.selection,
  setSelection: (selection: PixelSelection | null): void => change({ selection }),
  getDraft: (): AreaDraft | null => areas.draft,
  setDraft: (draft: AreaDraft): void => change({ draft }),
  /** One that encloses nothing changes nothing. */
  finishDraft: (): void => {
    const { draft } = areas
    if (draft) change({ draft: null, ...(!isTooSmall(draft.shape) && { selection: joined(areas, draft) }) })
  },
  cancelDraft: (): void => {
    if (areas.draft) change({ draft: null })
  },
  deselectAll: (): void => {
    if (areas.selection || areas.draft) change({ selection: null, draft: null })
  },
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}

export const polygonOf = (points: readonly Point[]): AreaShape => ({ kind: 'polygon', points })

const pixelSelectionTools = ['select-rect', 'select-ellipse', 'select-lasso', 'select-polygon', 'select-smart']
export const isPixelSelectionTool = (tool: string): boolean => pixelSelectionTools.includes(tool)
