import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { command, isOnCanvas } from '../../../ui/commands/command.ts'

import { readLanguages } from '../typing/textBox.ts'
import { shownWords } from '../typing/writeText.ts'

const chosenTexts = (state: EditorState) =>
  isOnCanvas(state) ? state.layers.filter(({ id, type }) => type === 'text' && state.selectedLayerIds.includes(id)) : []

/** The selected letters, else all of the chosen text. */
function chosenWords(state: EditorState): string {
  const [layer, other] = chosenTexts(state)
  const words = layer?.text && !other ? shownWords(layer.text, readLanguages(state)) : ''
  const { startIndex = 0, endIndex = 0 } = state.textSelection ?? {}
  return (words.slice(startIndex, endIndex) || words).trim()
}

export default [
  command({
    id: 'wrap-in-frame',
    title: 'Wrap in Frame',
    menuAfter: 'edit:arrange',
    keys: 'Mod+Alt+G',
    when: (state) => isOnCanvas(state) && state.selectedLayerIds.length > 0,
    run: ({ getState }) => getState().wrapLayersInFrame(),
  }),
  command({
    id: 'copy-text-style',
    title: 'Copy Text Style',
    menuAfter: 'edit:style',
    keys: 'Mod+Alt+C',
    when: (state) => chosenTexts(state).length === 1,
    run: ({ getState }) => getState().copyTextStyle(chosenTexts(getState())[0]!.id),
  }),
  command({
    id: 'paste-text-style',
    title: 'Paste Text Style',
    menuAfter: 'edit:style',
    keys: 'Mod+Alt+V',
    when: (state) => state.textStyleClipboard !== null && chosenTexts(state).length > 0,
    run: ({ getState }) => getState().pasteTextStyle(),
  }),
  command({
    id: 'slide-from-words',
    title: 'New Slide from These Words',
    menuAfter: 'edit:convert',
    when: (state) => chosenWords(state) !== '',
    run: ({ getState }) =>
      getState().setActiveSlide(getState().createSlideFromSelection(chosenWords(getState()), 'text')),
  }),
]
