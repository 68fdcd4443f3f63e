import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { slidesOfActiveFile } from '../../../hooks/editorStore/slideWrites.ts'
import type { EditorGet, EditorState } from '../../../hooks/editorStore/state.ts'
import { hasBroadcastMask } from '../../../layers/broadcastMask.ts'
import { formatChangeOf, type ReflowOptions } from '../../../layers/reflow/reflowChoices.ts'
import { CANVAS_FORMAT_PRESETS, sameFormat, type CanvasFormat } from '../../../model/canvasFormats.ts'
import { getVariantLayers } from '../../../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../../../model/variantPlaces.ts'

/** The slides of a presentation are shown on many screens. A design has one size, unless it came with more. */
export function hasFormatMenu({ editorMode, files, activeFileId, slides, activeSlideId }: EditorState): boolean {
  const isPresentation = files.some(({ id, fileType }) => id === activeFileId && fileType === 'presentation')
  // Beside a document, its presentation is the active file.
  if (editorMode === 'document') return isPresentation
  if (editorMode !== 'design') return false
  if (isPresentation) return true
  const variants = Object.values(slides.find(({ id }) => id === activeSlideId)?.variants ?? {})
  return variants.some(({ formatId }) => !sameFormat(formatId, variants[0]!.formatId))
}

export const activeFormat = ({ availableFormats, activeFormatId }: EditorState): CanvasFormat | undefined =>
  availableFormats.find(({ id }) => sameFormat(id, activeFormatId))

/** What the presentation could be shown in besides. */
export const formatsToAdd = (listed: readonly CanvasFormat[]): CanvasFormat[] =>
  CANVAS_FORMAT_PRESETS.filter(
    ({ id, intent }) => intent !== 'print' && !listed.some((format) => sameFormat(format.id, id)),
  )

export function addAndShow(get: EditorGet, format: CanvasFormat, reflow?: ReflowOptions): void {
  get().addFormat(format, false, reflow)
  void get().setActiveFormatId(format.id)
}

/** Of each slide its layers in that format; null where it has none yet. */
function layersIn({ slides, activeFileId, activeLanguageCode }: EditorState, { id }: CanvasFormat) {
  const own = slides.filter(({ fileId }) => !activeFileId || !fileId || fileId === activeFileId)
  const place = placeKey({ languageCode: activeLanguageCode, formatId: id, snapshotId: 'main' })
  return own.map((slide) => {
    const key = findVariantKey(slide, place)
    return key && getVariantLayers(slide, key)
  })
}

/** A slide that has a mask keeps it. */
export const canTakeMask = (state: EditorState, format: CanvasFormat): boolean =>
  format.intent === 'broadcast' && layersIn(state, format).some((layers) => !layers || !hasBroadcastMask(layers))

/**
 * Goes on in that format, which the slides may not have yet. "ask": they are pictures alone, and its shape is so different
 * that the user decides. "mask": it is a new broadcast, which may show its slides in a window.
 */
export function pickFormat(get: EditorGet, format: CanvasFormat): 'shown' | 'ask' | 'mask' {
  const change = formatChangeOf(getActiveCanvasSize(get()), format)
  const made = layersIn(get(), format)
  const isReady = made.length > 0 && made.every(Boolean)
  // Only slides that were made since lack a format of the presentation: no reason to ask again.
  const isListed = get().availableFormats.some(({ id }) => sameFormat(id, format.id))
  const layers = [get().layers, ...slidesOfActiveFile(get()).map((slide) => slide.layers)].flat()
  const isBroadcast = format.intent === 'broadcast'
  if (
    change === 'ask' &&
    !isReady &&
    !isListed &&
    !isBroadcast &&
    get().slides.length &&
    !layers.some(({ text }) => text)
  )
    return 'ask'
  addAndShow(get, format, isReady ? undefined : { type: 'reflow', reflowOptions: { role: null } })
  return isBroadcast && !isListed ? 'mask' : 'shown'
}

/** Why a format can't have this name; null when it can. */
export function formatNameProblem(formats: readonly CanvasFormat[], formatId: string, name: string): string | null {
  if (!name.trim()) return 'Give the format a name.'
  const isTaken = formats.some(({ id, label }) => id !== formatId && label.toLowerCase() === name.trim().toLowerCase())
  return isTaken ? 'Another format has this name.' : null
}
