import { afterEach, beforeEach, expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import { toastService } from '../../services/app/toastService.ts'
import { box, openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { addMediaToOpenSlide } from './placeOnOpenSlide.ts'

const { getState, setState } = useEditorStore
const item = { kind: 'image' as const, src: 'https://stock.example/new.png', name: 'New' }
const showing = () =>
  getState().layers.flatMap((layer) =>
    getLayerFills(layer).some(({ image }) => image?.src === item.src) ? layer.name : [],
  )
let said: string[]
let stop: () => void
beforeEach(() => {
  const fills = [createFill('image', { image: { src: 'https://stock.example/old.png' } })]
  const layers = [box('photo', { shape: { type: 'rect', fills } }), box('plain'), box('locked', { locked: true })]
  openSlides([slideOf('s', { 'en.hd.main': layers.map((layer) => ({ ...layer, name: layer.id })) })])
  said = []
  stop = toastService.subscribe(({ message }) => said.push(message))
})
afterEach(() => stop())

it.each([
  ['auto', ['photo'], ['photo'], 'Replaced the selected layer with "New"'],
  ['auto', ['plain'], ['New'], 'Added "New" to the slide'],
  ['layer', ['photo'], ['New'], 'Added "New" to the slide'],
  ['replace', ['photo', 'plain', 'locked'], ['photo', 'plain'], 'Replaced the selected layer with "New"'],
  ['background', [], ['Background Image'], '"New" is now the slide background'],
] as const)('places as %s with %j selected, in one step', async (mode, selected, names, note) => {
  setState({ selectedLayerIds: [...selected] })
  await addMediaToOpenSlide(item, mode, null)
  expect([showing(), said]).toEqual([names, [note]])
  getState().undo()
  expect(showing()).toEqual([])
})

it('says why nothing was placed', async () => {
  expect(await addMediaToOpenSlide({ ...item, src: '' }, 'auto', null)).toBe('none')
  setState({ activeSlideId: null })
  expect(await addMediaToOpenSlide(item, 'auto', null)).toBe('none')
  expect(said).toEqual([`Couldn't load "New".`, 'Open a slide to add this media to.'])
})
