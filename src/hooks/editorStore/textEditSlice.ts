import type { Layer } from '../../layers/layer.ts'
import { refitText } from '../../renderer/text/fitText.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import type { StructuredText, TextStyle, TextValue } from '../../text/textValue.ts'
import { buildResolverContext } from './resolverContext.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { diffLayerPatch, writeLayers } from './write.ts'

export interface TextFormatting {
  fontFamily?: string
  fontSize?: number
  fontWeight?: number | string
  fontStyle?: string
  fill?: string
  underline?: boolean
  isBold?: boolean
  isItalic?: boolean
}
export interface TextSelection {
  layerId: string
  startIndex: number
  /** Exclusive. */
  endIndex: number
  granularity?: 'character'
  formatting: TextFormatting
}
export interface EditorFormatCommand {
  fontFamily?: string
  fontSize?: number
  fontWeight?: number | string
  fontStyle?: string
  color?: string
  underline?: boolean
}

/** Text that is edited in place, on the canvas. */
export interface TextEditSlice {
  isTextEditing: boolean
  textEditTargetId: string | null
  textSelection: TextSelection | null
  /** The latest wish of a panel for the selected letters. */
  editorFormatCommand: EditorFormatCommand | null
  startTextEdit(layerId: string): void
  /** As `startTextEdit`; the canvas then leaves words of several languages to the field that shows them. */
  beginTextEdit(layerId: string): void
  endTextEdit(content?: TextValue, structuredText?: StructuredText): void
  setTextSelection(selection: TextSelection | null): void
  clearTextSelection(): void
  /** To the selected range. */
  applyTextFormat(style: TextStyle): void
  setEditorFormatCommand(command: EditorFormatCommand | null): void
}

const textLayer = (get: EditorGet, layerId: string | undefined): Layer | undefined =>
  get().layers.find((layer) => layer.id === layerId && layer.type === 'text')

function startTextEdit(set: EditorSet, get: EditorGet, layerId: string): boolean {
  if (!textLayer(get, layerId)) return false
  // The text before would stay left out of the picture.
  if (get().textEditTargetId !== layerId) get().endTextEdit()
  set({ isTextEditing: true, textEditTargetId: layerId, selectedLayerIds: [layerId] })
  return true
}

function endTextEdit(set: EditorSet, get: EditorGet, content?: TextValue, structuredText?: StructuredText): void {
  const { textEditTargetId: target } = get()
  if (target && content !== undefined) {
    get().updateLayerText(target, content, structuredText)
    get().pushHistory()
  }
  if (target) get().endEditingLayer(target)
  // A wish that nobody took must not reach the next text.
  set({ isTextEditing: false, textEditTargetId: null, textSelection: null, editorFormatCommand: null })
}

function applyTextFormat(set: EditorSet, get: EditorGet, style: TextStyle): void {
  const { textSelection: selection } = get()
  const layer = textLayer(get, selection?.layerId)
  const text = layer?.text
  if (!selection || !text) return
  const styled = text.structuredText ?? buildStructuredText(resolveTextContent(text.content))
  const range = { start: selection.startIndex, end: selection.endIndex }
  // Larger letters need a larger box, or a smaller size to fit into it.
  const restyled = { ...layer, text: { ...text, structuredText: applyStyleToRange(styled, range, style) } }
  const after = refitText(restyled, buildResolverContext(get()))
  writeLayers(set, get, { kind: 'patch', id: layer.id, patch: diffLayerPatch(layer, after) })
  get().pushHistory()
}

export const createTextEditSlice: SliceCreator<TextEditSlice> = (set, get) => ({
  isTextEditing: false,
  textEditTargetId: null,
  textSelection: null,
  editorFormatCommand: null,
  startTextEdit: (layerId) => void startTextEdit(set, get, layerId),
  beginTextEdit: (layerId) => {
    if (!startTextEdit(set, get, layerId)) return
    const content = textLayer(get, layerId)!.text?.content
    if (typeof content === 'object' && content !== null && 'literal' in content) get().beginEditingLayer(layerId)
  },
  endTextEdit: (content, structuredText) => endTextEdit(set, get, content, structuredText),
  setTextSelection: (textSelection) => set({ textSelection }),
  clearTextSelection: () => set({ textSelection: null }),
  applyTextFormat: (style) => applyTextFormat(set, get, style),
  setEditorFormatCommand: (editorFormatCommand) => set({ editorFormatCommand }),
})
