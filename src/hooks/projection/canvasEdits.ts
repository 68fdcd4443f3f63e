import { roleSchemaFor } from '../../content/pour/roleSchemas.ts'
import { roleOfLayer } from '../../content/pour/roles.ts'
import { classifyProjectedEdit } from '../../content/projection/classifyEdit.ts'
import { isProjectedLayer } from '../../content/projection/streams.ts'
import type { Layer } from '../../layers/layer.ts'
import { styleSlotOf } from '../../model/contentRules.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import type { StoreSlide } from '../../model/records.ts'
import { setStyleOverride, styleOverridesFor } from '../../model/styleOverrides.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { writeLayers } from '../editorStore/write.ts'
import { findPlace } from './projectedSlides.ts'
import { routeEdits, type ContentEdit } from './sourceEdits.ts'

/** False when the words of the slide on the canvas are about to change and can't be laid out anew; the user is asked. */
export function mayEditLayers(get: EditorGet, edits: readonly { layerId: string; changes: Partial<Layer> }[]): boolean {
  const isRetyping = edits.some(({ layerId, changes: { text } }) => {
    const layer = text && get().layers.find(({ id }) => id === layerId)
    return layer && isProjectedLayer(layer) && text.content !== layer.text?.content
  })
  const place = isRetyping ? findPlace(get(), get().activeSlideId) : null
  return place?.origin !== 'projected' || get().canEditContentSource(place.slide.id, place.key)
}

type StyleChange = { slot: string; set: Record<string, unknown> }
function recordStyles(
  get: EditorGet,
  slide: StoreSlide,
  variantKey: VariantKey,
  changes: readonly StyleChange[],
): void {
  const { files, activeThemeId } = get()
  const themeId =
    slide.variants[variantKey]!.projection?.themeId ??
    files.find(({ id }) => id === slide.fileId)?.themeId ??
    activeThemeId
  if (!changes.some(({ set }) => Object.keys(set).length)) return
  if (!themeId) return console.warn('[styleOverrides] no theme to key this nudge under; it stays on the bake only')
  const add = (known: StoreSlide['styleOverrides'], change: StyleChange) =>
    setStyleOverride(known, { ...change, themeId, variantKey, now: Date.now() })
  const styleOverrides = changes.reduce(add, slide.styleOverrides)
  const [known, now] = [slide.styleOverrides, styleOverrides].map((one) => styleOverridesFor(one, themeId, variantKey))
  if (!jsonValuesEqual(known, now)) get().updateSlide(slide.id, { styleOverrides })
}

function classifyStep(before: readonly Layer[], after: readonly Layer[], slide: StoreSlide, variantKey: VariantKey) {
  const styles: StyleChange[] = []
  const words: ContentEdit[] = []
  for (const layer of before.filter(isProjectedLayer)) {
    const now = after.find(({ id }) => id === layer.id)
    const edit = now === layer ? null : classifyProjectedEdit(layer, now)
    if (edit?.kind === 'detach') return { styles, words, reason: edit.reason }
    if (!edit) continue
    styles.push({ slot: styleSlotOf(layer, before), set: edit.set })
    const slot = layer.spineOrigin
      ? (roleSchemaFor(slide.contentSource!.role)?.primarySlot ?? 'body')
      : roleOfLayer(layer)
    if (edit.text !== undefined) words.push({ slideId: slide.id, variantKey, slot, text: edit.text })
  }
  return { styles, words, reason: null }
}

/**
 * At the end of a step on a projected slide: words go back into its source, changes of style are kept for the next layout,
 * and anything else makes the slide a design. Not with every key: the slides would re-flow under the typist's hands.
 */
export function recordProjectedStyleEdits(set: EditorSet, get: EditorGet): void {
  const { layers: after, historyStack, historyIndex, activeSlideId } = get()
  const before = historyStack[historyIndex]
  const place = before && before !== after ? findPlace(get(), activeSlideId) : null
  if (!before || place?.origin !== 'projected') return
  const { slide, key } = place
  const { styles, words, reason } = classifyStep(before, after, slide, key)
  if (!reason && !words.length) return recordStyles(get, slide, key, styles)
  const isRoutable = words.every((edit) => routeEdits(get, [edit]))
  // The step of whole slides must begin before the edit, or undoing it would leave the edit without its consequences.
  if (!get().openFileMutation) writeLayers(set, get, { kind: 'list', layers: before })
  const isDetaching = reason !== null || !isRoutable
  withFileMutation(get, slide.fileId, isDetaching ? 'Edit slide as a design' : 'Edit the words on this slide', () => {
    writeLayers(set, get, { kind: 'list', layers: after })
    get().amendHistory()
    get().saveCurrentLayersToVariant()
    const told = `This slide is now a design — it won't follow theme changes (${reason ?? 'the words on this slide were retyped on the bake'}).`
    if (isDetaching)
      return get().detachVariantForEditing(
        slide.id,
        key,
        reason ? `${told} Undo, or edit the words in the source instead.` : told,
      )
    recordStyles(get, slide, key, styles)
    get().commitContentSourceEdits(words)
  })
}
