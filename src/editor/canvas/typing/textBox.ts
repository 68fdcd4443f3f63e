import type { FocusEvent } from 'react'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import type { EditorFormatCommand } from '../../../hooks/editorStore/textEditSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { TextLayer } from '../../../renderer/text/textLayout.ts'
import { buildStructuredText, structuredTextToRuns } from '../../../text/structuredText.ts'
import type { TextStyle } from '../../../text/textValue.ts'
import { takesCaret } from './caretModel.ts'
import { isEditable, shownWords, typedPatch, type Languages } from './writeText.ts'

/** Going there doesn't end the typing: what is pressed there is meant for the text. */
const keepsEditing = [
  '.top-properties-bar',
  '.MuiPopover-root',
  '.MuiModal-root',
  '.MuiMenu-root',
  '[data-toolbar="floating"]',
  '[data-text-edit-overlay]',
  '[data-text-edit-richtext]',
].join()
const isKeepEditing = (element: EventTarget | null) => Boolean((element as Element | null)?.closest?.(keepsEditing))

export const endEdit = () => useEditorStore.getState().endTextEdit()

export function endUnlessKept(event: FocusEvent<HTMLTextAreaElement>): void {
  const field = event.currentTarget
  if (isKeepEditing(event.relatedTarget)) return
  // The element that takes the focus has it only then.
  requestAnimationFrame(() => {
    const { activeElement } = document
    if (field.isConnected && activeElement !== field && !isKeepEditing(activeElement)) endEdit()
  })
}

export function readLanguages(state: EditorState): Languages {
  const active = state.activeLanguageCode || 'en'
  const slide = state.slides.find(({ id }) => id === state.activeSlideId)
  return { active, primary: slide?.primaryLanguage || active }
}

export function writeWords(layerId: string, words: string): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  const patch = layer && typedPatch(layer, words, readLanguages(state))
  if (!patch) return
  state.updateLayer(layerId, patch)
  // No step ends while somebody types, and a crash must not take the words.
  state.triggerAutoSave()
}

/** The layer with the words of the language that is being edited as its whole content. */
export function asTyped(layer: TextLayer): TextLayer {
  const { text } = layer
  if (typeof text.content !== 'object' || !isEditable(text.content)) return layer
  return { ...layer, text: { ...text, content: shownWords(text, readLanguages(useEditorStore.getState())) } }
}

/** A field of the page has one look for all its letters: once some have their own, the slide itself shows them. */
export function isTypedOnSlide(layer: TextLayer): boolean {
  const typed = asTyped(layer)
  return takesCaret(typed) && (typed === layer || layer.text.structuredText?.content === typed.text.content)
}

export const asStyle = ({ color, underline, ...font }: EditorFormatCommand): TextStyle => ({
  ...font,
  ...(color && { fill: color }),
  ...(underline !== undefined && { textDecoration: { underline } }),
})

/** Gives the selected letters a look. Looks that were kept for other words, as of another language, give way. */
export function formatSelection(layerId: string, wanted: EditorFormatCommand): void {
  const state = useEditorStore.getState()
  const text = state.layers.find(({ id }) => id === layerId)?.text
  if (!text || !isEditable(text.content)) return
  const words = shownWords(text, readLanguages(state))
  if (text.structuredText?.content !== words)
    state.updateLayer(layerId, { text: { ...text, structuredText: buildStructuredText(words) } })
  state.applyTextFormat(asStyle(wanted))
}

function styleAt(layer: TextLayer, index: number): TextStyle {
  const { structuredText, content } = asTyped(layer).text
  if (!structuredText || structuredText.content !== content) return {}
  const runs = structuredTextToRuns(structuredText)
  return runs.find(({ text, endIndex }) => endIndex > index && text.trim())?.style ?? {}
}

/** Tells toolbars which letters they act on, and how the first of them looks. */
export function noteSelection(layer: TextLayer, startIndex: number, endIndex: number): void {
  const own = styleAt(layer, startIndex)
  const { fontFamily, fontSize, fontWeight, fontStyle } = { ...layer.text, ...own }
  const underline = own.textDecoration?.['underline']
  useEditorStore.getState().setTextSelection({
    layerId: layer.id,
    startIndex,
    endIndex,
    granularity: 'character',
    formatting: {
      fontFamily: fontFamily || '',
      ...(typeof fontSize === 'number' && { fontSize }),
      fontWeight: Number(fontWeight) || 400,
      fontStyle: fontStyle === 'italic' ? 'italic' : 'normal',
      ...(typeof own.fill === 'string' && { fill: own.fill }),
      ...(typeof underline === 'boolean' && { underline }),
    },
  })
}
