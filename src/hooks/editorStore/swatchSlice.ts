import type { Fill } from '../../fills/fill.ts'
import { detachFillValue, replaceFillValue, type FillValue } from '../../fills/fillLinks.ts'
import { resolveValueRef } from '../../fills/resolveValue.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import {
  assignSlot,
  copySwatch,
  createSwatch,
  defaultThemeMode,
  holdsLiteral,
  literalAsValue,
  themeModesOf,
  toggleSlot,
  withModeValue,
  type SwatchMap,
} from '../../fills/swatches.ts'
import { slidesInScope } from '../../layers/swatches/swatchPanelLists.ts'
import { buildResolverContext } from './resolverContext.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { createSwatchEdits, type SwatchEdits } from './swatchEdits.ts'
import { changeFills } from './swatchFills.ts'
import { markSwatchThumbnailsDirty } from './swatchThumbnails.ts'

type FillKind = 'color' | 'media'

export interface SwatchSlice extends SwatchEdits {
  /** The open project's, by id. */
  swatches: SwatchMap
  activeThemeMode: string
  themeModes: string[]
  isThemeProject: boolean
  addSwatch(swatch: Swatch): void
  updateSwatch(id: string, patch: Partial<Swatch>): void
  deleteSwatch(id: string): void
  /** Answers the copy's id; nothing when there is no such swatch. */
  duplicateSwatch(id: string): string | undefined
  setActiveThemeMode(mode: string): void
  addThemeMode(name: string): void
  setIsThemeProject(isThemeProject: boolean): void
  setSwatchModeValue(id: string, mode: string, value: unknown): void
  assignRoleSlot(id: string, slot?: string | null): void
  toggleRoleSlot(id: string, slot: string): void
  toggleSwatchUnlock(id: string): void
  /** Takes the project's swatches in. Those that were made here and never came from a file stay. */
  hydrateFromFile(file: { swatches?: SwatchMap }): void
  resetSwatches(): void
  serializeForFile(): { swatches: SwatchMap }
  replaceRef(options: { scope: string; match: FillValue; replacement: FillValue }): { changed: number }
  /** Makes the layer's fills of this value follow a swatch, which is made when there is none. */
  promoteLayerFill(options: { layerId: string; fillKind: FillKind; literalValue: string; name: string }): {
    swatchId: string
  }
  detachLayerFill(options: { layerId: string; fillKind: FillKind }): void
}

/** What was drawn with the former values is old now. */
function writeSwatches(set: EditorSet, get: EditorGet, change: Partial<SwatchSlice>): void {
  const before = buildResolverContext(get())
  set(change)
  const old = markSwatchThumbnailsDirty(get(), before)
  if (old) set(old)
}
function changeSwatch(set: EditorSet, get: EditorGet, id: string, change: (swatch: Swatch) => Swatch): void {
  const { swatches } = get()
  const swatch = Object.hasOwn(swatches, id) ? swatches[id] : undefined
  if (!swatch) return
  const changed = { ...change(swatch), id, lastModified: Date.now() }
  writeSwatches(set, get, { swatches: { ...swatches, [id]: changed } })
}

function addThemeMode(set: EditorSet, get: EditorGet, given: string): void {
  const name = given.trim()
  const { themeModes } = get()
  if (!name || name === defaultThemeMode || themeModes.includes(name)) return
  set({ themeModes: [...themeModes, name] })
  get().setActiveThemeMode(name)
}

const replaceRef =
  (set: EditorSet, get: EditorGet): SwatchSlice['replaceRef'] =>
  ({ scope, match, replacement }) => ({
    changed: changeFills(set, get, {
      label: 'Replace swatch',
      slides: (state) => slidesInScope(state, scope),
      change: (fill) => replaceFillValue(fill, match, replacement),
    }),
  })

const promote =
  (set: EditorSet, get: EditorGet): SwatchSlice['promoteLayerFill'] =>
  ({ layerId, fillKind, literalValue, name }) => {
    const { swatches } = get()
    let swatch = Object.values(swatches).find((one) => holdsLiteral(one, fillKind, literalValue))
    if (!swatch) {
      const value = literalAsValue(fillKind, literalValue)
      swatch = createSwatch({ kind: fillKind, name, value }, { editable: false, replaceable: true }, swatches)
      get().addSwatch(swatch)
    }
    const { id: swatchId } = swatch
    const match = fillKind === 'media' ? { assetHash: literalValue } : { literal: literalValue }
    changeFills(set, get, {
      label: 'Make swatch',
      slides: (state) => state.slides,
      layerId,
      change: (fill) => replaceFillValue(fill, match, { swatchId, source: 'project' }),
    })
    return { swatchId }
  }

function detach(set: EditorSet, get: EditorGet, layerId: string, fillKind: FillKind): void {
  const context = buildResolverContext(get())
  const change = (fill: Fill) => {
    try {
      return detachFillValue(fill, fillKind, (reference) => resolveValueRef(reference, context))
    } catch {
      return fill
    }
  }
  changeFills(set, get, { label: 'Detach swatch', slides: (state) => state.slides, layerId, change })
}

const noSwatches = () => ({ swatches: {}, activeThemeMode: defaultThemeMode, themeModes: [defaultThemeMode] })

function projectActions(set: EditorSet, get: EditorGet) {
  /** What left the project's file elsewhere must not come back from here. */
  let idsFromFile: ReadonlySet<string> = new Set()
  return {
    hydrateFromFile({ swatches: stored = {} }) {
      const made = Object.entries(get().swatches).filter(([id]) => !Object.hasOwn(stored, id) && !idsFromFile.has(id))
      const swatches = { ...Object.fromEntries(made), ...stored }
      idsFromFile = new Set(Object.keys(stored))
      set({ swatches, themeModes: themeModesOf(swatches), activeThemeMode: defaultThemeMode })
    },
    resetSwatches() {
      idsFromFile = new Set()
      set(noSwatches())
    },
    serializeForFile: () => ({
      swatches: Object.fromEntries(Object.entries(get().swatches).filter(([, swatch]) => !swatch.ephemeral)),
    }),
  } satisfies Partial<SwatchSlice>
}

export const createSwatchSlice: SliceCreator<SwatchSlice> = (set, get) => ({
  ...noSwatches(),
  isThemeProject: false,
  addSwatch: (swatch) => writeSwatches(set, get, { swatches: { ...get().swatches, [swatch.id]: swatch } }),
  updateSwatch: (id, patch) => changeSwatch(set, get, id, (swatch) => ({ ...swatch, ...patch })),
  deleteSwatch(id) {
    const { [id]: gone, ...swatches } = get().swatches
    if (gone) writeSwatches(set, get, { swatches })
  },
  duplicateSwatch(id) {
    const { swatches } = get()
    if (!Object.hasOwn(swatches, id)) return undefined
    const copy = copySwatch(swatches[id]!, swatches)
    get().addSwatch(copy)
    return copy.id
  },
  setActiveThemeMode: (mode) => writeSwatches(set, get, { activeThemeMode: mode || defaultThemeMode }),
  addThemeMode: (name) => addThemeMode(set, get, name),
  setIsThemeProject: (isThemeProject) => set({ isThemeProject }),
  setSwatchModeValue: (id, mode, value) => changeSwatch(set, get, id, (swatch) => withModeValue(swatch, mode, value)),
  assignRoleSlot: (id, slot) => changeSwatch(set, get, id, (swatch) => assignSlot(swatch, slot)),
  toggleRoleSlot: (id, slot) => changeSwatch(set, get, id, (swatch) => toggleSlot(swatch, slot)),
  toggleSwatchUnlock: (id) => changeSwatch(set, get, id, (swatch) => ({ ...swatch, unlocked: !swatch.unlocked })),
  ...projectActions(set, get),
  ...createSwatchEdits(set, get),
  replaceRef: replaceRef(set, get),
  promoteLayerFill: promote(set, get),
  detachLayerFill: ({ layerId, fillKind }) => detach(set, get, layerId, fillKind),
})
