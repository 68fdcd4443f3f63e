import { afterEach, beforeEach, expect, it } from 'vitest'
import { openSlides, slideOf } from '../../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import { beginNewText, watchTextEdits } from './textSession.ts'
import { typedPatch } from './writeText.ts'

const { getState } = useEditorStore
const type = (words: string) => {
  const [layer] = getState().layers
  getState().updateLayer(layer!.id, typedPatch(layer!, words, { active: 'en', primary: 'en' })!)
}
const newText = () => beginNewText(createTextLayer(0, 0, { literal: { en: '' } }))
const names = () => getState().layers.map(({ name }) => name)

let stop = () => {}
beforeEach(() => {
  openSlides([slideOf('s', { 'en.hd': [] })])
  stop = watchTextEdits()
})
afterEach(() => stop())

it.each([
  ['Escape', () => getState().endTextEdit()],
  ['a press elsewhere', () => getState().deselectAll()],
])('box and words are one step, and each later edit is one, ended by %s', (_name, end) => {
  newText()
  for (const words of ['H', 'He', 'Hello']) type(words)
  end()
  getState().beginTextEdit(getState().layers[0]!.id)
  type('Bye')
  end()
  expect([names(), getState().editingLayerIds.size]).toEqual([['Bye'], 0])
  getState().undo()
  expect(names()).toEqual(['Hello'])
  getState().undo()
  expect(names()).toEqual([])
  getState().redo()
  expect(names()).toEqual(['Hello'])
})

it('a box in which nobody typed leaves neither a layer nor a step', () => {
  newText()
  getState().endTextEdit()
  expect([getState().layers.length, getState().historyIndex]).toEqual([0, 0])
})
