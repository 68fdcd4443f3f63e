import type { FocusEvent } from 'react'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { TextLayer } from '../../../renderer/text/textLayout.ts'
import { typedPatch, type Languages } from './writeText.ts'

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

/** Tells toolbars which letters they act on. */
export function noteSelection({ id, text }: TextLayer, startIndex: number, endIndex: number): void {
  const { fontFamily, fontSize, fontWeight, fontStyle } = text
  useEditorStore.getState().setTextSelection({
    layerId: id,
    startIndex,
    endIndex,
    granularity: 'character',
    formatting: {
      fontFamily: fontFamily || '',
      ...(typeof fontSize === 'number' && { fontSize }),
      fontWeight: Number(fontWeight) || 400,
      fontStyle: fontStyle === 'italic' ? 'italic' : 'normal',
    },
  })
}
