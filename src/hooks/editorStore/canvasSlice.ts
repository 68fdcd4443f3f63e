import { canCommitPenDraft, penDraftToVectorLayer, penDraftOverlay } from '../../geometry/penDraft.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { getActiveCanvasSize } from './canvasSize.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'

interface Point {
  x: number
  y: number
}
export interface DrawingSettings {
  stroke: string
  strokeWidth: number
  smoothing: number
}
/** A layer as it looks in one of its states, such as "selected". */
export interface LayerPreview {
  layerId: string
  state: string
}
/** Letters as a choice would make them, while the pointer rests on it. */
export interface TextStylePreview {
  layerId: string
  style: Partial<TextRecord>
}

export const initialDrawingSettings: DrawingSettings = { stroke: '#333333', strokeWidth: 3, smoothing: 0.5 }

const initialFields = {
  cameraPosition: { x: 0, y: 0 },
  cameraZoom: 1,
  /** Screen pixels. */
  viewportDimensions: { width: 800, height: 600 },
  activeTool: 'select',
  activeShapeType: 'rect',
  lastShapeParamsByType: {} as Record<string, unknown>,
  snapEnabled: true,
  isDragging: false,
  transformMode: 'normal',
  transformingLayerId: null as string | null,
  transformInProgress: null as unknown,
  /** Edited in place: the renderer leaves parts of them to the editor. */
  editingLayerIds: new Set<string>() as ReadonlySet<string>,
  /** A change that is only shown, until it is applied. */
  previewLayerState: null as LayerPreview | null,
  previewLayerStates: null as LayerPreview[] | null,
  previewTextStyle: null as TextStylePreview | null,
  previewBuildStep: null as number | null,
  buildPanelExpanded: false,
  interactionMode: 'select' as 'select' | 'interact',
  activeMode: { kind: null, layerId: null } as { kind: string | null; layerId: string | null },
  marquee: null as unknown,
  snapLines: [] as unknown[],
  drawingSettings: initialDrawingSettings,
  defaultForegroundColor: '#333333',
  defaultForegroundColorUserSet: false,
  defaultStrokeColor: '#000000',
  defaultStrokeWidth: 2,
  defaultStrokeEnabled: false,
  canvasReinitNonce: 0,
}
type Fields = typeof initialFields

/** One action for each field that is simply set. */
const setters = {
  setCameraPosition: 'cameraPosition',
  setViewportDimensions: 'viewportDimensions',
  setActiveShapeType: 'activeShapeType',
  setTransformMode: 'transformMode',
  setTransformingLayer: 'transformingLayerId',
  setInteractionMode: 'interactionMode',
  setPreviewLayerState: 'previewLayerState',
  setPreviewTextStyle: 'previewTextStyle',
  setPreviewBuildStep: 'previewBuildStep',
  setBuildPanelExpanded: 'buildPanelExpanded',
  setMarquee: 'marquee',
  setSnapLines: 'snapLines',
  setTransformInProgress: 'transformInProgress',
  setSnapEnabled: 'snapEnabled',
  setIsDragging: 'isDragging',
  setDefaultStrokeColor: 'defaultStrokeColor',
  setDefaultStrokeWidth: 'defaultStrokeWidth',
  setDefaultStrokeEnabled: 'defaultStrokeEnabled',
} as const satisfies Record<string, keyof Fields>
type Setters = { [Name in keyof typeof setters]: (value: Fields[(typeof setters)[Name]]) => void }

export interface CanvasSlice extends Fields, Setters {
  setCameraZoom(zoom: number): void
  panBy(dx: number, dy: number): void
  bumpCanvasReinit(): void
  recordLastShapeParams(shapeType: string, params: unknown): void
  beginEditingLayer(layerId: string): void
  endEditingLayer(layerId: string): void
  setPreviewLayerStates(states?: LayerPreview[] | null): void
  enterActiveMode(kind: string, layerId: string): void
  exitActiveMode(): void
  setDrawingSettings(patch: Partial<DrawingSettings>): void
  setDefaultForegroundColor(color: string): void
  setActiveTool(tool: string, shapeType?: string): void
  fitToScreen(animates?: boolean): void
}

const brushModes: Record<string, 'reveal' | 'hide'> = { 'mask-brush': 'reveal', 'mask-eraser': 'hide' }

function toolPatch(get: EditorGet, tool: string, shapeType?: string): Partial<EditorState> {
  const state = get()
  const { maskEditingStateV2, maskBrushSettings } = state
  const masked = state.layers.find((layer: Layer) => layer.id === maskEditingStateV2.layerId)
  const selectsMasked = tool.startsWith('mask-') && masked && state.selectedLayerIds.length === 0
  const mode = brushModes[tool]
  return {
    activeTool: tool,
    ...(selectsMasked && { selectedLayerIds: [masked.id] }),
    ...(mode && { maskBrushSettings: { ...maskBrushSettings, mode } }),
    ...(shapeType && { activeShapeType: shapeType }),
  }
}

function setActiveTool(set: EditorSet, get: EditorGet, tool: string, shapeType?: string): void {
  if (get().activeTool === 'pen' && tool !== 'pen') {
    const drawn = penDraftOverlay.get()
    penDraftOverlay.clear()
    if (drawn && canCommitPenDraft(drawn.draft))
      get().addLayer(penDraftToVectorLayer(drawn.draft, false, drawn.color, drawn.width))
  }
  set(toolPatch(get, tool, shapeType))
  if (tool === 'pan') get().deselectAll()
}

const toolRailPx = 96
/** Beside the panel on both of its sides. */
const panelGuttersPx = 32

type Panels = Partial<Pick<EditorState, 'leftPanelWidth' | 'rightPanelOpen' | 'rightPanelWidth'>>

/** What lies over the sides of the canvas, in pixels. */
export const coveredByPanels = ({ leftPanelWidth = 0, rightPanelOpen, rightPanelWidth = 300 }: Panels) => ({
  left: toolRailPx + leftPanelWidth,
  right: rightPanelOpen ? rightPanelWidth + panelGuttersPx : 0,
})

const fit = {
  marginPx: 80,
  narrowPx: 480,
  narrowMarginPx: 16,
  smallestZoom: 0.05,
  animationMs: 300,
}

function fittingZoom(get: EditorGet): number | null {
  const state = get()
  const isSlideMissing = state.activeSlideId !== null && !state.slides.some(({ id }) => id === state.activeSlideId)
  if (state.slidesEnabled && state.slides.length > 0 && isSlideMissing) return null
  const canvas =
    state.activeSlideId === null && state.baseCanvasSize ? state.baseCanvasSize : getActiveCanvasSize(state)
  const { width, height } = state.viewportDimensions
  const { left, right } = coveredByPanels(state)
  const freeWidth = Math.max(1, width - left - right)
  // Between both panels of a small window every pixel counts.
  const sideMarginPx = freeWidth < fit.narrowPx ? fit.narrowMarginPx : fit.marginPx
  const zoom = Math.min((freeWidth - sideMarginPx) / canvas.width, (height - fit.marginPx) / canvas.height, 1)
  return Math.max(fit.smallestZoom, zoom)
}

let animation = 0
function moveCamera(set: EditorSet, get: EditorGet, cameraZoom: number): void {
  const { cameraZoom: fromZoom, cameraPosition: from } = get()
  const start = performance.now()
  const own = ++animation
  let shown: Point = from
  const step = () => {
    // A later fit took over, or the person moved the canvas meanwhile.
    if (own !== animation || get().cameraPosition !== shown) return
    const t = Math.min(1, (performance.now() - start) / fit.animationMs)
    const rest = (1 - t) ** 3
    shown = { x: from.x * rest, y: from.y * rest }
    set({ cameraZoom: cameraZoom + (fromZoom - cameraZoom) * rest, cameraPosition: shown })
    if (t < 1) requestAnimationFrame(step)
  }
  requestAnimationFrame(step)
}

function fitToScreen(set: EditorSet, get: EditorGet, animates: boolean): void {
  const cameraZoom = fittingZoom(get)
  if (cameraZoom === null) return
  if (animates && 'requestAnimationFrame' in globalThis) return moveCamera(set, get, cameraZoom)
  animation++
  set({ cameraZoom, cameraPosition: { x: 0, y: 0 } })
}

export const createCanvasSlice: SliceCreator<CanvasSlice> = (set, get) => ({
  ...initialFields,
  ...(Object.fromEntries(
    Object.entries(setters).map(([name, field]) => [name, (value: unknown) => set({ [field]: value })]),
  ) as unknown as Setters),
  setCameraZoom: (zoom) => set({ cameraZoom: Math.min(10, Math.max(0.1, zoom)) }),
  panBy: (dx, dy) =>
    set(({ cameraPosition }) => ({ cameraPosition: { x: cameraPosition.x + dx, y: cameraPosition.y + dy } })),
  bumpCanvasReinit: () => set((state) => ({ canvasReinitNonce: state.canvasReinitNonce + 1 })),
  recordLastShapeParams: (shapeType, params) =>
    set((state) => ({ lastShapeParamsByType: { ...state.lastShapeParamsByType, [shapeType]: params } })),
  beginEditingLayer: (layerId) => set((state) => ({ editingLayerIds: new Set([...state.editingLayerIds, layerId]) })),
  endEditingLayer: (layerId) => {
    const { editingLayerIds } = get()
    if (editingLayerIds.has(layerId))
      set({ editingLayerIds: new Set([...editingLayerIds].filter((id) => id !== layerId)) })
  },
  setPreviewLayerStates: (states) => set({ previewLayerStates: states?.length ? states : null }),
  enterActiveMode: (kind, layerId) => set({ activeMode: { kind, layerId } }),
  exitActiveMode: () => set({ activeMode: { kind: null, layerId: null } }),
  setDrawingSettings: (patch) => set((state) => ({ drawingSettings: { ...state.drawingSettings, ...patch } })),
  setDefaultForegroundColor: (defaultForegroundColor) =>
    set({ defaultForegroundColor, defaultForegroundColorUserSet: true }),
  setActiveTool: (tool, shapeType) => setActiveTool(set, get, tool, shapeType),
  fitToScreen: (animates = false) => fitToScreen(set, get, animates),
})
