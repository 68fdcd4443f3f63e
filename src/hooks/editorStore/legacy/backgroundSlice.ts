import type { Size } from '../../../layers/mask.ts'
import type { StoreVariant } from '../../../model/records.ts'
import type { VariantKey } from '../../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../../model/variantPlaces.ts'
import type { LegacyManifestDesign } from '../../saving/legacyAutoSave.ts'
import { activePlace } from '../canvasSize.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from '../state.ts'

/** The colour behind the open slide; in projects of single designs, behind the open design. */
export interface BackgroundActions {
  getCurrentVariantKey(): VariantKey | null
  getCurrentVariant(): StoreVariant | null
  /** Also takes a picture away that lies behind everything. */
  updateDesignBackground(color: string): void
  toggleDesignBackgroundEnabled(enabled: boolean): void
  setBaseCanvasSize(size: Size): void
}

const activeSlide = (state: EditorState) => state.slides.find((slide) => slide.id === state.activeSlideId)
function currentKey(state: EditorState): VariantKey | null {
  const slide = activeSlide(state)
  return slide ? findVariantKey(slide, placeKey(activePlace(state))) : null
}
const currentVariant = (state: EditorState): StoreVariant | null =>
  activeSlide(state)?.variants[currentKey(state) ?? ''] ?? null

const withDesignBackground = (
  { manifest, activeDesignId }: EditorState,
  change: Partial<LegacyManifestDesign['background']>,
): Partial<EditorState> => {
  if (!manifest || !activeDesignId) return {}
  const designs = manifest.designs.map((design) =>
    design.id === activeDesignId ? { ...design, background: { ...design.background, ...change } } : design,
  )
  return { manifest: { ...manifest, designs } }
}

/** Fields given as undefined are taken away. */
function changeBackground(
  set: EditorSet,
  get: EditorGet,
  variantFields: { [K in keyof StoreVariant]?: StoreVariant[K] | undefined },
  fields: Partial<EditorState>,
): void {
  const state = get()
  const key = currentKey(state)
  set({ ...fields, isDirty: true })
  if (key) get().updateVariant(state.activeSlideId!, key, variantFields as Partial<StoreVariant>)
  else get().triggerAutoSave()
}

function setColor(set: EditorSet, get: EditorGet, color: string): void {
  const state = get()
  // A slide's background is on exactly when it has a colour.
  const backgroundEnabled = currentKey(state) ? true : state.backgroundEnabled
  const design = { has_flattened_background: false, color, enabled: backgroundEnabled }
  changeBackground(
    set,
    get,
    { backgroundColor: color, backgroundColorRef: undefined, backgroundUrl: undefined },
    { backgroundColor: color, backgroundUrl: null, backgroundEnabled, ...withDesignBackground(state, design) },
  )
}

function toggle(set: EditorSet, get: EditorGet, enabled: boolean): void {
  const state = get()
  const design = state.manifest?.designs.find((one) => one.id === state.activeDesignId)
  const held = [currentVariant(state)?.backgroundColor, state.backgroundColor, design?.background?.color]
  const color = held.find((one) => one && one !== 'transparent') ?? '#000000'
  changeBackground(
    set,
    get,
    enabled ? { backgroundColor: color } : { backgroundColor: undefined, backgroundColorRef: undefined },
    // The colour stays in the store: turning the background on again brings it back.
    { backgroundEnabled: enabled, backgroundColor: color, ...withDesignBackground(state, { enabled, color }) },
  )
}

export const createBackgroundSlice: SliceCreator<BackgroundActions> = (set, get) => ({
  getCurrentVariantKey: () => currentKey(get()),
  getCurrentVariant: () => currentVariant(get()),
  updateDesignBackground: (color) => setColor(set, get, color),
  toggleDesignBackgroundEnabled: (enabled) => toggle(set, get, enabled),
  setBaseCanvasSize: (baseCanvasSize) => set({ baseCanvasSize }),
})
