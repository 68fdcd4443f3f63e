import type { Point } from '../../../fills/fill.ts'
import type { Size } from '../../../layers/mask.ts'
import { rectFromDrag, type AreaMode, type AreaShape, type BoxOptions, type Coverage } from './shapes.ts'

/** An area of the slide that somebody marked, for a layer. Never saved, and no part of the steps to undo. */
export interface PixelSelection extends SelectionEdge {
  layerId: string
  ops: readonly { mode: AreaMode; shape: AreaShape }[]
  /** In pixels of the layer's picture; the shapes come on top. */
  raster?: Coverage
}

/** In pixels of whatever the selection is drawn into: the picture, or the slide. */
export interface SelectionEdge {
  /** How far the soft edge reaches to each side. */
  feather: number
  /** Outwards; below 0, inwards. */
  expand: number
}

export interface AreaDraft {
  kind: 'rect' | 'ellipse' | 'lasso' | 'polygon' | 'smart'
  layerId: string
  mode: AreaMode
  shape: AreaShape
  /** Where a box was begun. */
  start?: Point
}
type SmartSelectStatus = 'idle' | 'selecting' | 'error'

interface Areas extends SelectionEdge {
  selection: PixelSelection | null
  /** Of the smart brush, in units of the slide; null while it follows the layer's size. */
  brushRadius: number | null
  /** What the hand is drawing. A polygon grows from press to press. */
  draft: AreaDraft | null
  smartStatus: SmartSelectStatus
  /** Of the last stroke that failed. */
  smartError: string | null
}

let areas: Areas = {
  selection: null,
  draft: null,
  brushRadius: null,
  feather: 0,
  expand: 0,
  smartStatus: 'idle',
  smartError: null,
}
let revision = 0
const listeners = new Set<() => void>()

function change(next: Partial<Areas>): void {
  areas = { ...areas, ...next }
  revision++
  for (const listener of Array.from(listeners)) listener()
}

const isTooSmall = (shape: AreaShape): boolean =>
  shape.kind === 'polygon' ? shape.points.length < 3 : shape.width < 1 || shape.height < 1

function joined({ selection, feather, expand }: Areas, { layerId, mode, shape }: AreaDraft): PixelSelection {
  if (!selection || mode === 'replace' || selection.layerId !== layerId)
    return { layerId, ops: [{ mode: 'replace', shape }], feather, expand }
  return { ...selection, ops: [...selection.ops, { mode, shape }] }
}

const changeEdge = (edge: Partial<SelectionEdge>) =>
  change({ ...edge, selection: areas.selection && { ...areas.selection, ...edge } })

const draftOf = (...kinds: AreaDraft['kind'][]) =>
  areas.draft && kinds.includes(areas.draft.kind) ? areas.draft : null
const pointsOf = (draft: AreaDraft | null): readonly Point[] =>
  draft?.shape.kind === 'polygon' ? draft.shape.points : []
const beginPoints = (kind: AreaDraft['kind'], layerId: string, point: Point, mode: AreaMode) =>
  change({ draft: { kind, layerId, mode, shape: polygonOf([point]) } })
const addPoint = (kind: AreaDraft['kind'], point: Point) => {
  const draft = draftOf(kind)
  if (draft) change({ draft: { ...draft, shape: polygonOf([...pointsOf(draft), point]) } })
}
/** One that encloses nothing changes nothing. */
function commit(draft: AreaDraft | null): void {
  if (draft) change({ draft: null, ...(!isTooSmall(draft.shape) && { selection: joined(areas, draft) }) })
}
const discard = (draft: AreaDraft | null) => draft && change({ draft: null })

export const pixelSelectionStore = {
  get: (): Areas => areas,
  getRevision: (): number => revision,
  getSelection: (): PixelSelection | null => areas.selection,
  setSelection: (selection: PixelSelection | null): void => change({ selection }),
  getFeather: (): number => (areas.selection ?? areas).feather,
  setFeather: (feather: number): void => changeEdge({ feather }),
  getExpand: (): number => (areas.selection ?? areas).expand,
  setExpand: (expand: number): void => changeEdge({ expand }),
  getBrushRadius: (layer: Size): number => areas.brushRadius ?? defaultSmartBrushRadius(layer),
  setBrushRadius: (radius: number): void => change({ brushRadius: Math.min(400, Math.max(4, radius)) }),

  getDraft: (): AreaDraft | null => draftOf('rect', 'ellipse', 'lasso'),
  beginShapeDraft: (layerId: string, kind: 'rect' | 'ellipse', start: Point, mode: AreaMode): void =>
    change({ draft: { kind, layerId, mode, start, shape: { kind, ...rectFromDrag(start, start) } } }),
  updateShapeDraft: (current: Point, options: BoxOptions = {}): void => {
    const { draft } = areas
    if (draft?.start && draft.shape.kind !== 'polygon')
      change({ draft: { ...draft, shape: { ...draft.shape, ...rectFromDrag(draft.start, current, options) } } })
  },
  beginLassoDraft: (layerId: string, point: Point, mode: AreaMode): void => beginPoints('lasso', layerId, point, mode),
  addLassoPoint: (point: Point): void => addPoint('lasso', point),
  finishDraft: (): void => commit(draftOf('rect', 'ellipse', 'lasso')),
  cancelDraft: (): void => void discard(draftOf('rect', 'ellipse', 'lasso')),

  /** The corners set so far. */
  getPolygon: (): readonly Point[] => pointsOf(draftOf('polygon')),
  /** A polygon keeps the mode of its first corner; a corner for another layer begins a new one. */
  addPolygonPoint: (layerId: string, point: Point, mode: AreaMode): void => {
    if (draftOf('polygon')?.layerId === layerId) addPoint('polygon', point)
    else beginPoints('polygon', layerId, point, mode)
  },
  removeLastPolygonPoint: (): void => {
    const draft = draftOf('polygon')
    const points = pointsOf(draft)
    if (draft) change({ draft: points.length > 1 ? { ...draft, shape: polygonOf(points.slice(0, -1)) } : null })
  },
  closePolygon: (): void => commit(draftOf('polygon')),
  cancelPolygon: (): void => void discard(draftOf('polygon')),

  getSmartStroke: (): AreaDraft | null => draftOf('smart'),
  beginSmartStroke: (layerId: string, point: Point, mode: AreaMode): void => beginPoints('smart', layerId, point, mode),
  addSmartStrokePoint: (point: Point): void => addPoint('smart', point),
  /** Hands it to whoever works it out. */
  takeSmartStroke: (): { layerId: string; mode: AreaMode; points: readonly Point[] } | null => {
    const stroke = draftOf('smart')
    discard(stroke)
    return stroke && { layerId: stroke.layerId, mode: stroke.mode, points: pointsOf(stroke) }
  },
  cancelSmartStroke: (): void => void discard(draftOf('smart')),
  getSmartSelectStatus: (): SmartSelectStatus => areas.smartStatus,
  getSmartSelectError: (): string | null => areas.smartError,
  setSmartSelectStatus: (smartStatus: SmartSelectStatus, error?: string): void =>
    change({ smartStatus, smartError: smartStatus === 'error' ? (error ?? areas.smartError) : null }),

  deselectAll: (): void => {
    if (areas.selection || areas.draft) change({ selection: null, draft: null })
  },
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}

export const polygonOf = (points: readonly Point[]): AreaShape => ({ kind: 'polygon', points })

/** Such a one is outlined from its pixels; any other by its one shape. */
export const selectionNeedsRaster = ({ ops, raster, feather, expand }: PixelSelection): boolean =>
  ops.length !== 1 || Boolean(raster || feather || expand)

const defaultSmartBrushRadius = ({ width, height }: Size): number => Math.max(12, 0.06 * Math.min(width, height))

const pixelSelectionTools = ['select-rect', 'select-ellipse', 'select-lasso', 'select-polygon', 'select-smart']
export const isPixelSelectionTool = (tool: string): boolean => pixelSelectionTools.includes(tool)
