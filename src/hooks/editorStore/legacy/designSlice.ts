import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../model/canvasFormats.ts'
import { generateUuid } from '../../../model/ids.ts'
import { remapLayerIds } from '../../../model/layerIds.ts'
import type { LegacyDesignManifest, LegacyManifestDesign } from '../../saving/legacyAutoSave.ts'
import { initialHistoryFields } from '../historyPlaces.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from '../state.ts'
import { adaptManifestLayers } from './manifestAdapter.ts'

/**
 * Projects of single designs. Once a project has slides, only names and sizes reach them from here: a design on the
 * canvas would be saved into the slide that is open.
 */
export interface DesignActions {
  switchDesign(designId: string): void
  addDesign(name: string, width: number, height: number): void
  duplicateDesign(designId: string): void
  /** Never the last one. */
  deleteDesign(designId: string): void
  /** Renames the open slide. */
  updateDesignName(name: string): void
  updateDesignSlideType(slideType: string): void
  updateDesignDimensions(width: number, height: number): void
  /** With what is on the canvas; null without an open design. */
  getModifiedManifest(): LegacyDesignManifest | null
}

const hasSlide = (state: EditorState) => state.slidesEnabled && state.activeSlideId !== null

function withCanvas({ manifest, activeDesignId, layers }: EditorState): LegacyDesignManifest | null {
  if (!manifest || !activeDesignId) return manifest
  const designs = manifest.designs.map((design) => (design.id === activeDesignId ? { ...design, layers } : design))
  return { ...manifest, designs }
}
/** The canvas belongs to the open slide, where there is one. */
const currentManifest = (state: EditorState) => (hasSlide(state) ? state.manifest : withCanvas(state))

/** Puts a design on the canvas, with an undo history of its own. */
function showDesign(
  set: EditorSet,
  manifest: LegacyDesignManifest,
  design: LegacyManifestDesign,
  more: Partial<EditorState> = {},
): void {
  const layers = adaptManifestLayers(design)
  // Packages of older versions hold designs without one.
  const { color, enabled = false } = (design.background ?? {}) as Partial<LegacyManifestDesign['background']>
  set((state) => ({
    manifest,
    activeDesignId: design.id,
    layers,
    selectedLayerIds: [],
    isTextEditing: false,
    textEditTargetId: null,
    backgroundUrl: null,
    backgroundEnabled: enabled,
    ...(color && { backgroundColor: color }),
    ...initialHistoryFields(),
    historyStack: [layers],
    renderVersion: state.renderVersion + 1,
    ...more,
  }))
}

const newDesign = (name: string, dimensions: Size, layers: Layer[]): LegacyManifestDesign => ({
  id: `design_${Date.now()}_${generateUuid().slice(0, 8)}`,
  name,
  dimensions,
  layers,
  background: { has_flattened_background: false, color: '', enabled: false },
})

function addDesign(set: EditorSet, get: EditorGet, name: string, size: Size): void {
  const manifest = currentManifest(get())
  if (!manifest) return
  const design = newDesign(name, size, [])
  const next = { ...manifest, designs: [...manifest.designs, design] }
  if (hasSlide(get())) {
    set({ manifest: next })
    const key = `${get().activeLanguageCode}.${get().activeFormatId}.main`
    get().createSlide({ name, variants: { [key]: { canvasSize: size } } })
    return
  }
  showDesign(set, next, design, { isDirty: true })
  get().triggerAutoSave()
}

function duplicateDesign(set: EditorSet, get: EditorGet, designId: string): void {
  const manifest = currentManifest(get())
  const at = manifest?.designs.findIndex((design) => design.id === designId) ?? -1
  if (!manifest || at < 0 || hasSlide(get())) return
  const original = manifest.designs[at]!
  const ids = new Map(original.layers.map((layer) => [layer.id, generateUuid()]))
  const layers = remapLayerIds(structuredClone(original.layers) as Layer[], ids)
  const made = newDesign(`${original.name} copy`, original.dimensions ?? { ...DEFAULT_CANVAS_SIZE }, layers)
  const copy = { ...made, background: { ...original.background } }
  showDesign(set, { ...manifest, designs: manifest.designs.toSpliced(at + 1, 0, copy) }, copy, { isDirty: true })
  get().triggerAutoSave()
}

function deleteDesign(set: EditorSet, get: EditorGet, designId: string): void {
  const manifest = currentManifest(get())
  const at = manifest?.designs.findIndex((design) => design.id === designId) ?? -1
  if (!manifest || at < 0 || manifest.designs.length < 2) return
  const next = { ...manifest, designs: manifest.designs.toSpliced(at, 1) }
  const neighbour = next.designs[Math.max(0, at - 1)]!
  if (get().activeDesignId !== designId) set({ manifest: next, isDirty: true })
  else if (hasSlide(get())) set({ manifest: next, activeDesignId: neighbour.id, isDirty: true })
  else showDesign(set, next, neighbour, { isDirty: true })
  get().triggerAutoSave()
}

function resize(set: EditorSet, get: EditorGet, size: Size): void {
  const { manifest, activeDesignId } = get()
  const designs = manifest?.designs.map((design) =>
    design.id === activeDesignId ? { ...design, dimensions: size } : design,
  )
  const key = get().getCurrentVariantKey()
  if (!key && !(designs && activeDesignId)) return
  set({ isDirty: true, ...(designs && { manifest: { ...manifest!, designs } }), ...(key && { baseCanvasSize: size }) })
  if (key) get().updateVariant(get().activeSlideId!, key, { canvasSize: size })
  get().markCurrentThumbnailDirty()
  get().triggerAutoSave()
}

export const createDesignSlice: SliceCreator<DesignActions> = (set, get) => ({
  switchDesign: (designId) => {
    const manifest = currentManifest(get())
    const design = manifest?.designs.find((one) => one.id === designId)
    if (manifest && design && designId !== get().activeDesignId && !hasSlide(get())) showDesign(set, manifest, design)
  },
  addDesign: (name, width, height) => addDesign(set, get, name, { width, height }),
  duplicateDesign: (designId) => duplicateDesign(set, get, designId),
  deleteDesign: (designId) => deleteDesign(set, get, designId),
  updateDesignName: (name) => {
    const { activeSlideId } = get()
    if (activeSlideId) get().updateSlide(activeSlideId, { name })
  },
  updateDesignSlideType: (slideType) => {
    const { activeSlideId } = get()
    if (activeSlideId) get().updateSlide(activeSlideId, { slideType })
  },
  updateDesignDimensions: (width, height) => resize(set, get, { width, height }),
  getModifiedManifest: () => (get().activeDesignId ? withCanvas(get()) : null),
})
