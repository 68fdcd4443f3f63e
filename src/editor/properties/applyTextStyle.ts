import type { EditorFormatCommand, TextFormatting } from '../../hooks/editorStore/textEditSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Fill } from '../../fills/fill.ts'
import type { TextRecord } from '../../layers/layer.ts'
import { stripStructuredTextStyle } from '../../text/structuredText.ts'
import { readLanguages } from '../canvas/typing/textBox.ts'
import { shownWords } from '../canvas/typing/writeText.ts'
import { isBehindLetters } from './layerPaint.ts'

const styleKeys = ['fontFamily', 'fontSize', 'fontWeight', 'fontStyle', 'fills', 'textDecoration'] as const
const colorOf = (fills: Fill[] | undefined) =>
  fills?.findLast((fill) => fill.type === 'color' && fill.color && !isBehindLetters(fill))?.color

/** What letters can take on their own, of a change of the whole text. */
function requestOf(patch: Partial<TextRecord>): EditorFormatCommand {
  const { fontFamily, fontSize, fontWeight, fontStyle, fills, textDecoration } = patch
  const color = colorOf(fills)
  const underline = typeof textDecoration === 'object' ? textDecoration['underline'] : undefined
  return {
    ...(fontFamily !== undefined && { fontFamily }),
    ...(fontSize !== undefined && { fontSize }),
    ...(fontWeight !== undefined && { fontWeight: Number(fontWeight) }),
    ...(fontStyle !== undefined && { fontStyle }),
    ...(color && { color }),
    ...(underline !== undefined && { underline: Boolean(underline) }),
  }
}

/** So that the fields show the new look before the letters have been read again. */
function noteFormatting({ color, ...format }: EditorFormatCommand): void {
  const state = useEditorStore.getState()
  const { textSelection } = state
  if (!textSelection) return
  const formatting: TextFormatting = {
    ...textSelection.formatting,
    ...format,
    ...(color && { fill: color }),
    ...(format.fontWeight !== undefined && { isBold: Number(format.fontWeight) >= 700 }),
    ...(format.fontStyle !== undefined && { isItalic: format.fontStyle === 'italic' }),
  }
  state.setTextSelection({ ...textSelection, formatting })
}

/** The letters that are selected right now, if any. */
function selectedRange(layerId: string) {
  const { isTextEditing, textSelection } = useEditorStore.getState()
  const isRange = isTextEditing && textSelection && textSelection.startIndex !== textSelection.endIndex
  return isRange && textSelection.layerId === layerId ? textSelection : null
}

/** Gives a look to the selected letters, or to the whole text when none or all of them are. Records no step. */
export function applyTextStyle(layerId: string, patch: Partial<TextRecord>): void {
  const state = useEditorStore.getState()
  const text = state.layers.find(({ id }) => id === layerId)?.text
  if (!text) return
  const changed = styleKeys.filter((key) => key in patch)
  const range = changed.length ? selectedRange(layerId) : null
  const isWhole = range?.startIndex === 0 && range.endIndex === shownWords(text, readLanguages(state)).length
  const request = requestOf(patch)
  if (range && !isWhole && Object.keys(request).length) {
    state.setEditorFormatCommand(request)
    return noteFormatting(request)
  }
  const next = { ...text, ...patch }
  if (isWhole && text.structuredText) {
    // The letters keep a text's colour as `fill`.
    const keys = changed.flatMap((key) => (key === 'fills' ? ['fills', 'fill'] : [key]))
    next.structuredText = stripStructuredTextStyle(text.structuredText, keys)
  }
  state.updateLayer(layerId, { text: next })
  if (isWhole) noteFormatting(request)
}
