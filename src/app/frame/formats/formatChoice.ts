import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorGet, EditorState } from '../../../hooks/editorStore/state.ts'
import { formatChangeOf, type ReflowOptions } from '../../../layers/reflow/reflowChoices.ts'
import {
  CANVAS_FORMAT_PRESETS,
  sameFormat,
  type CanvasFormat,
} from '../../../services/projectFolder/model/canvasFormats.ts'
import { findVariantKey, placeKey } from '../../../services/projectFolder/model/variantPlaces.ts'

/** The slides of a presentation are shown on many screens. A design has one size, unless it came with more. */
export function hasFormatMenu({ editorMode, files, activeFileId, slides, activeSlideId }: EditorState): boolean {
  if (editorMode !== 'design') return false
  if (files.some(({ id, fileType }) => id === activeFileId && fileType === 'presentation')) return true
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

function isOnEverySlide({ slides, activeFileId, activeLanguageCode }: EditorState, { id }: CanvasFormat): boolean {
  const own = slides.filter(({ fileId }) => !activeFileId || !fileId || fileId === activeFileId)
  const key = placeKey({ languageCode: activeLanguageCode, formatId: id, snapshotId: 'main' })
  return own.length > 0 && own.every((slide) => findVariantKey(slide, key) !== null)
}

/** Goes on in that format, which the slides may not have yet. "ask": its shape is so different that the user decides. */
export function pickFormat(get: EditorGet, format: CanvasFormat): 'shown' | 'ask' {
  const change = formatChangeOf(getActiveCanvasSize(get()), format)
  const isReady = format.intent === 'broadcast' || isOnEverySlide(get(), format)
  // Only slides that were made since lack a format of the presentation: no reason to ask again.
  const isListed = get().availableFormats.some(({ id }) => sameFormat(id, format.id))
  if (change === 'ask' && !isReady && !isListed && get().slides.length) return 'ask'
  const reflow: ReflowOptions = { type: 'reflow', reflowOptions: { role: null } }
  addAndShow(get, format, change !== 'same-shape' && !isReady ? reflow : undefined)
  return 'shown'
}

/** Why a format can't have this name; null when it can. */
export function formatNameProblem(formats: readonly CanvasFormat[], formatId: string, name: string): string | null {
  if (!name.trim()) return 'Give the format a name.'
  const isTaken = formats.some(({ id, label }) => id !== formatId && label.toLowerCase() === name.trim().toLowerCase())
  return isTaken ? 'Another format has this name.' : null
}
