import { defaultThemeMode, type SwatchMap } from '../../fills/swatches.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { createLiteralSwatchRewriter } from '../../layers/swatches/consolidateLiterals.ts'
import { literalOfSwatch } from '../../layers/swatches/literalValues.ts'
import { followSwatches } from '../../layers/swatches/propagateSwatch.ts'
import { slidesInScope, type SwatchScope } from '../../layers/swatches/swatchPanelLists.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { mapSlideLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { refitText } from '../../renderer/text/fitText.ts'
import { mapRecords } from '../../services/themes/themeSwatches.ts'
import { writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet } from './state.ts'
import { writeSlidesOfFiles } from './swatchFills.ts'
import { withFileMutation } from './withFileMutation.ts'

export interface SwatchEdits {
  /** Each is one step for undo, in which every slide of the editor follows. In another theme mode it sets that mode's value. */
  editColorSwatch(swatchId: string, hex: string, source?: { label: string }): void
  editFontSwatch(swatchId: string, family: string, source?: { label: string }): void
  editGradientSwatch(swatchId: string, value: unknown): void
  /** Stores a swatch that was made for a value in use, and links every use of the value to it. Answers its id. */
  lockLiteralSwatch(swatch: Swatch): string
  /** For a colour, font or gradient: also in strokes, shadows and backgrounds. Answers how many slides changed. */
  replaceSwatchEverywhere(scope: SwatchScope, swatchId: string, replacement: Swatch): number
  /** For swatches that were edited where they come from. */
  takeSwatchValues(swatches: readonly Swatch[]): void
}

function writeChanged(set: EditorSet, get: EditorGet, next: readonly StoreSlide[]): void {
  const before = new Set(get().slides)
  const changed = next
    .filter((slide) => !before.has(slide))
    .map((slide) => ({
      ...slide,
      layers: slide.variants[getPrimaryKey(slide)]?.layers ?? slide.layers,
      updatedAt: Date.now(),
    }))
  if (changed.length) writeSlides(set, get, changed)
  if (changed.some(({ id }) => id === get().activeSlideId)) get().reloadWorkingCopy()
  get().triggerAutoSave?.()
}

/** Words in another font take another size in their boxes. */
function refitChangedTexts(before: StoreSlide, slide: StoreSlide): StoreSlide {
  if (slide === before) return slide
  return Object.entries(slide.variants).reduce((next, [key, { layers, languageCode: activeLanguage }]) => {
    const known = new Set(before.variants[key]?.layers)
    const languages = { activeLanguage, primaryLanguage: slide.primaryLanguage }
    const fitted = layers.map((layer) => (known.has(layer) ? layer : refitText(layer, languages)))
    return fitted.some((layer, at) => layer !== layers[at]) ? withVariantLayers(next, key, fitted) : next
  }, slide)
}

/** Brings the values beside the links in step with the swatches as they are now. */
export function spreadSwatches(
  set: EditorSet,
  get: EditorGet,
  ids: readonly string[],
  { exceptFileId }: { exceptFileId?: string } = {},
): void {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const slides = get().slides.filter(({ fileId }) => !exceptFileId || fileId !== exceptFileId)
  const swatches = ids.flatMap((id) => get().swatches[id] ?? [])
  const followed = followSwatches(slides, swatches)
  const hasFont = swatches.some(({ kind }) => kind === 'font')
  writeChanged(set, get, hasFont ? followed.map((slide, at) => refitChangedTexts(slides[at]!, slide)) : followed)
}

/** The former state of the swatches whose value changed, for undo. */
export const swatchesChangedSince = (before: SwatchMap, now: SwatchMap): Swatch[] =>
  before === now
    ? []
    : Object.values(before).filter(
        ({ id, value, modes }) => now[id] && (now[id].value !== value || now[id].modes !== modes),
      )

/** For undo and redo in one file: the other files have no step of their own for it, and follow. */
export function restoreSwatches(set: EditorSet, get: EditorGet, fileId: string, swatches: readonly Swatch[]): void {
  for (const { id, value, modes } of swatches) get().updateSwatch(id, { value, modes: modes! })
  spreadSwatches(
    set,
    get,
    swatches.map(({ id }) => id),
    { exceptFileId: fileId },
  )
}

function edit(
  set: EditorSet,
  get: EditorGet,
  id: string,
  change: { value: unknown; modeValue?: unknown; label?: string | undefined },
): void {
  const { activeThemeMode, activeFileId, swatches } = get()
  if (!swatches[id]) return
  withFileMutation(get, activeFileId, `Edit swatch “${swatches[id].name}”`, () => {
    if (activeThemeMode !== defaultThemeMode && change.modeValue !== undefined) {
      get().setSwatchModeValue(id, activeThemeMode, change.modeValue)
      return set((state) => ({ renderVersion: state.renderVersion + 1 }))
    }
    get().updateSwatch(id, { value: change.value })
    spreadSwatches(set, get, [id])
    if (change.label) console.debug('[swatch edit]', change.label, { swatchId: id, value: change.value })
  })
}

function lockLiteral(set: EditorSet, get: EditorGet, swatch: Swatch): string {
  const only = literalOfSwatch(swatch)
  if (!only) return swatch.id
  const { ephemeral: _ephemeral, ...stored } = swatch
  if (!get().swatches[swatch.id])
    get().addSwatch({ ...stored, pinned: true, createdAt: Date.now(), lastModified: Date.now() })
  withFileMutation(get, get().activeFileId, `Make swatch “${swatch.name}”`, () => {
    if (get().activeSlideId) get().saveCurrentLayersToVariant()
    const { rewriteLayer } = createLiteralSwatchRewriter({ [swatch.id]: stored }, { only })
    writeChanged(
      set,
      get,
      get().slides.map((slide) => mapSlideLayers(slide, rewriteLayer)),
    )
  })
  return swatch.id
}

function replaceEverywhere(
  set: EditorSet,
  get: EditorGet,
  scope: SwatchScope,
  swatchId: string,
  replacement: Swatch,
): number {
  get().saveCurrentLayersToVariant()
  const before = slidesInScope(get(), scope)
  const relink = (record: Record<string, unknown>) =>
    record.swatchId === swatchId && record.source !== 'brand' ? { swatchId: replacement.id, source: 'project' } : record
  const relinked = before.flatMap((slide) => {
    const variants = mapRecords(slide.variants, relink) as StoreSlide['variants']
    return variants === slide.variants ? [] : { ...slide, variants }
  })
  const changed = followSwatches(relinked, [replacement], { gradientStops: true }).map((slide) => ({
    ...slide,
    layers: slide.variants[getPrimaryKey(slide)]?.layers ?? slide.layers,
  }))
  if (changed.length) writeSlidesOfFiles(set, get, 'Replace swatch', changed)
  return changed.length
}

export const createSwatchEdits = (set: EditorSet, get: EditorGet): SwatchEdits => ({
  editColorSwatch: (id, hex, source) => edit(set, get, id, { value: hex, modeValue: hex, label: source?.label }),
  editFontSwatch: (id, family, source) =>
    edit(set, get, id, {
      value: { ...(get().swatches[id]?.value as object), family },
      modeValue: { family },
      label: source?.label,
    }),
  editGradientSwatch: (id, value) => edit(set, get, id, { value }),
  replaceSwatchEverywhere: (...given) => replaceEverywhere(set, get, ...given),
  takeSwatchValues(swatches) {
    if (!swatches.length) return
    withFileMutation(get, get().activeFileId, 'Update swatches', () => {
      for (const swatch of swatches) get().addSwatch(swatch)
      spreadSwatches(
        set,
        get,
        swatches.map(({ id }) => id),
      )
    })
  },
  lockLiteralSwatch: (swatch) => lockLiteral(set, get, swatch),
})
