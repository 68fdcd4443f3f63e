import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createFill } from '../../../fills/createFill.ts'
import type { Swatch } from '../../../fills/swatchRef.ts'
import { saveState } from '../../../hooks/saving/saveState.ts'
import { savingPorts } from '../../../hooks/saving/savingPorts.ts'
import { screenStore, useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { OutputSlidePayload } from '../../../layers/renderState.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'
import { ovcActivateSlide } from './activation.ts'
import { ovcNextSlide, ovcPrevSlide } from './stepping.ts'
import { ovcRerenderLiveSlide } from './repost.ts'
import { ovcClearAll, ovcClearBackground, ovcClearSlide } from './clears.ts'
import { deckOf, layerOf, prepared, startConsole } from '../consoleFixture.ts'
import {
  ovcApplyItemKey,
  ovcLoadActivePresentation,
  ovcRefreshFromSavedFile,
  ovcSetActiveFormatId,
} from '../deck/deck.ts'
import { ovcSetSlideDisplayDuration } from '../deck/deckEdits.ts'
import { awaitDeck } from '../deck/incomingDeck.ts'
import { consolePorts } from '../ports.ts'
import { presentOpenFile } from '../deck/presentOpenFile.ts'

const { getState } = useEditorStore
let sent: OutputSlidePayload[]
beforeEach(() => (sent = startConsole()))
afterEach(() => vi.unstubAllGlobals())

/** What the room sees, by the ids of the layers. */
const shown = () => sent.at(-1)?.renderState?.layers.map(({ id }) => id)
const steps = { next: ovcNextSlide, previous: ovcPrevSlide, clear: ovcClearSlide, clearAll: ovcClearAll }
const overlay = { tier: 'overlay' }

it.each([
  ['the first slide that is no overlay', { o: overlay, a: {}, b: {} }, false, ['next'], 'a'],
  ['past overlays', { a: {}, o: overlay, b: {} }, false, ['next', 'next'], 'b'],
  ['no further than the last', { a: {}, b: {} }, false, ['next', 'next', 'next'], 'b'],
  ['around the end of a loop', { a: {}, b: {}, o: overlay }, true, ['next', 'next', 'next'], 'a'],
  ['back around its start', { o: overlay, a: {}, b: {}, c: {} }, true, ['next', 'previous'], 'c'],
  ['on from a cleared slide', { a: {}, b: {}, c: {} }, false, ['next', 'clear', 'next'], 'b'],
  ['on from where all was cleared', { a: {}, b: {}, c: {} }, false, ['next', 'next', 'clearAll', 'next'], 'c'],
] as const)('steps %s', async (_case, slides, loopAtEnd, presses, expected) => {
  await ovcLoadActivePresentation({ ...deckOf(slides), presentationSettings: { loopAtEnd } })
  for (const press of presses) await steps[press]()
  expect(getState().ovcLiveSlide?.slideId).toBe(expected)
  expect(shown()).toEqual([`${expected}-words`])
})

it('sends the room its picture before the console draws itself anew', async () => {
  await ovcLoadActivePresentation(deckOf({ a: {} }))
  const seen: unknown[] = []
  onTestFinished(screenStore.subscribe(() => seen.push(shown())))
  await ovcNextSlide()
  await vi.waitFor(() => expect(seen).not.toEqual([]))
  expect(seen[0]).toEqual(['a-words'])
})

it('keeps a background under the slides that have none, also when the words are cleared', async () => {
  const background = layerOf('sea', { tier: 'background', zIndex: 7 })
  await ovcLoadActivePresentation(deckOf({ a: { layers: [layerOf('a-words'), background] }, b: {} }))
  await ovcNextSlide()
  await ovcNextSlide()
  expect(shown()).toEqual(['sea', 'b-words'])
  const [below, above] = sent.at(-1)!.renderState!.layers
  expect(below!.zIndex).toBeLessThan(above!.zIndex)
  await ovcClearBackground()
  expect(shown()).toEqual(['b-words'])
  await ovcPrevSlide()
  await ovcClearSlide()
  expect(shown()).toEqual(['sea'])
  await ovcClearAll()
  expect(shown()).toEqual([])
})

it('sends colours and words as they are now, and anew when a swatch was saved', async () => {
  const fills = [createFill('color', { color: '#777777', colorRef: { swatchId: 'ink' } })]
  const text = { content: { literal: { de: 'Hallo', en: 'Hello' } }, fills } as unknown as Layer['text']
  const ink = { id: 'ink', kind: 'color', name: 'Ink', value: '#111111' } as Swatch
  const sentText = () => sent.at(-1)!.renderState!.layers[0]!.text!
  getState().addSwatch(ink)
  await ovcLoadActivePresentation(deckOf({ a: { layers: [layerOf('a-words', { type: 'text', text })] } }))
  await ovcNextSlide()
  expect(sentText()).toMatchObject({
    content: 'Hello',
    fills: [{ color: '#777777', colorRef: { literal: '#111111' } }],
  })
  getState().updateSwatch('ink', { value: '#222222' })
  savingPorts.presenting.refreshSwatches()
  await vi.waitFor(() => expect(sentText().fills).toMatchObject([{ colorRef: { literal: '#222222' } }]), 10_000)
  getState().resetSwatches()
})

it('keeps the words and colours of a slide on air when another project is opened', async () => {
  const text = { content: { swatchId: 'title' }, fills: [] } as unknown as Layer['text']
  const title = { id: 'title', kind: 'text', name: 'Title', value: { values: { en: 'Welcome' } } }
  getState().addSwatch(title as unknown as Swatch)
  const project = vi.spyOn(getProjectFileService(), 'projectPath', 'get').mockReturnValue('/easter')
  onTestFinished(() => project.mockRestore())
  const deck = deckOf({ a: { layers: [layerOf('a-words', { type: 'text', text })] } })
  await ovcLoadActivePresentation(deck, { projectId: '/easter' }, { isPrepared: true })
  await ovcNextSlide()
  project.mockReturnValue('/christmas')
  getState().resetSwatches()
  await ovcRerenderLiveSlide()
  expect(sent.map(({ renderState }) => renderState!.layers[0]!.text!.content)).toEqual(['Welcome', 'Welcome'])
})

it('presents a draft whose only file is that of another program', async () => {
  const project = vi.spyOn(getProjectFileService(), 'projectPath', 'get').mockReturnValue('/easter')
  onTestFinished(() => project.mockRestore())
  const slide = { name: 'Verse', canvasSize: { width: 1920, height: 1080 }, layers: [layerOf('a-words')] }
  saveState.withoutMarks(() => getState().loadImportedPresentation([slide], 'propresenter', { fileName: 'Grace' }))
  await presentOpenFile()
  expect(getState().ovcCurrentPresentationSlides.map(({ name }) => name)).toEqual(['Verse'])
  await ovcSetSlideDisplayDuration(getState().ovcCurrentPresentationSlides[0]!.id, 3000)
  expect(getState().slides).toMatchObject([{ displayDurationMs: 3000 }])
})

it('has outputs build the slide that comes next, of those that are no overlay', async () => {
  await ovcLoadActivePresentation({
    ...deckOf({ a: {}, o: overlay, b: {} }),
    presentationSettings: { loopAtEnd: true },
  })
  await ovcNextSlide()
  await vi.waitFor(() => expect(prepared).toEqual(['deck:b']), 10_000)
  await ovcNextSlide()
  await new Promise((resolve) => setTimeout(resolve))
  expect([prepared, getState().ctrlActiveRenderState.slideKey]).toEqual([['deck:b'], 'deck:b'])
})

it('has outputs build the first slide of the presentation that was chosen next, when it holds a clip', async () => {
  const clip = layerOf('clip', { fills: [createFill('video', {})] })
  await ovcLoadActivePresentation(deckOf({ a: {} }))
  await ovcNextSlide()
  await ovcLoadActivePresentation(deckOf({ words: {} }, 'plain'))
  await ovcLoadActivePresentation(deckOf({ b: { layers: [clip] } }, 'next'))
  await vi.waitFor(() => expect(prepared).toEqual(['next:b']), 10_000)
  expect(shown()).toEqual(['a-words'])
})

it('goes to the presentation that is still being read when "Next" is pressed', async () => {
  await ovcLoadActivePresentation(deckOf({ a: {}, b: {} }))
  let arrive = () => {}
  const read = new Promise<void>((resolve) => (arrive = resolve))
  void awaitDeck(read.then(() => ovcLoadActivePresentation(deckOf({ c: {} }, 'next'))))
  const pressed = ovcNextSlide()
  await new Promise((resolve) => setTimeout(resolve))
  expect(getState()).toMatchObject({ ovcIsDeckComing: true, ovcLiveSlide: null })
  arrive()
  await pressed
  expect(getState()).toMatchObject({ ovcIsDeckComing: false, ovcLiveSlide: { slideId: 'c' } })
})

it('lets the newest press win, however long an older one had to ask', async () => {
  await ovcLoadActivePresentation(deckOf({ a: {}, b: {} }))
  let answer = (_may: boolean) => {}
  vi.spyOn(consolePorts.gates, 'mayActivate').mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const slow = ovcActivateSlide('a')
  await ovcActivateSlide('b')
  answer(true)
  await slow
  expect(sent.map(({ slideId }) => slideId)).toEqual(['b'])
  expect(getState().ctrlActiveRenderState.slideKey).toBe('deck:b')
})

it('shows the room its slide although the audience service does not answer', async () => {
  await ovcLoadActivePresentation(deckOf({ a: {} }))
  vi.spyOn(consolePorts.audience, 'advance').mockReturnValue(new Promise(() => {}))
  vi.spyOn(consolePorts.audience, 'clear').mockReturnValue(new Promise(() => {}))
  await ovcActivateSlide('a')
  await ovcClearAll()
  expect(sent).toHaveLength(2)
})

it('follows the saved file: new slides come, deleted ones go, the place and the live slide stay', async () => {
  await ovcLoadActivePresentation(deckOf({ a: {}, b: {}, c: {} }))
  await ovcActivateSlide('b')
  const changed = { layers: [layerOf('new words')] }
  await ovcRefreshFromSavedFile('deck', deckOf({ first: {}, a: {}, b: changed, d: {} }))
  expect(getState().ovcCurrentPresentationSlides.map(({ id }) => id)).toEqual(['first', 'a', 'b', 'd'])
  expect(shown()).toEqual(['new words'])
  expect(getState().ovcLiveSlide).toMatchObject({ slideId: 'b', stepIndex: 2 })
  await ovcRefreshFromSavedFile('deck', deckOf({ first: {}, a: {}, d: {} }))
  expect(getState().ovcLiveSlide?.slideId).toBe('b')
  await ovcNextSlide()
  expect(getState().ovcLiveSlide?.slideId).toBe('d')
})

it('leaves on air what another presentation does not hold', async () => {
  await ovcLoadActivePresentation(deckOf({ a: {} }))
  await ovcActivateSlide('a')
  await ovcLoadActivePresentation(deckOf({ x: {}, y: {} }, 'other'))
  expect(getState()).toMatchObject({ ovcActiveSlideId: null, ovcLiveSlide: { slideId: 'a' } })
  expect(sent).toHaveLength(1)
  await ovcNextSlide()
  expect(getState().ovcLiveSlide?.slideId).toBe('x')
})

it('does not bring a cleared slide back with another format', async () => {
  await ovcLoadActivePresentation({ ...deckOf({ a: {} }), formats: ['hd', 'square'] })
  await ovcActivateSlide('a')
  await ovcSetActiveFormatId('square')
  expect(sent.at(-1)).toMatchObject({ slideId: 'a' })
  await ovcClearSlide()
  const before = sent.length
  await ovcSetActiveFormatId('hd')
  expect(sent).toHaveLength(before)
})

it('builds a slide press by press, and comes back to it built to its end', async () => {
  const built = { layers: [1, 2].map((buildStep) => layerOf(`point ${buildStep}`, { buildStep } as Partial<Layer>)) }
  await ovcLoadActivePresentation(deckOf({ a: built, b: {} }))
  for (const press of ['next', 'next', 'next', 'next', 'previous', 'previous'] as const) await steps[press]()
  const seen = sent.map(({ slideId, renderState }) => `${slideId}${renderState!.buildStep ?? ''}`)
  expect(seen).toEqual(['a0', 'a1', 'a2', 'b', 'a2', 'a1'])
  expect(new Set(sent.slice(0, 3).map(({ renderState }) => renderState!.cueAt)).size).toBe(1)
})

it('does what the actions of a slide say, and shows the slide although one fails', async () => {
  const local = (actionId: string, options: object) => ({ providerId: 'local', actionId, options })
  const sea = { layers: [layerOf('sea', { tier: 'background' })] }
  const failing = { providerId: 'lights', actionId: 'scene', options: {} }
  const hidden = { actions: [failing, local('layers', { targets: { all: { showBackgrounds: false } } })] }
  const cleared = { actions: [local('clear', { target: 'all' })] }
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await ovcLoadActivePresentation(deckOf({ sea, cleared, hidden }))
  for (const id of ['sea', 'cleared', 'sea', 'hidden']) await ovcActivateSlide(id)
  await ovcLoadActivePresentation(deckOf({ x: {} }, 'other'))
  await ovcActivateSlide('x')
  const seen = sent.map(({ renderState }) => renderState!.layers.map(({ id }) => id).join())
  expect(seen).toEqual(['sea', 'cleared-words', 'sea', 'hidden-words', 'sea,x-words'])
})

it('plays a song in the arrangement and key of its item, also after it was saved', async () => {
  const songLines = [{ lyrics: 'Holy', chords: [{ chord: 'G', position: 0 }] }]
  const verse = { layers: [layerOf('words', { type: 'text', text: { content: 'Holy', songLines } as never })] }
  const arrangements = [{ id: '1', name: 'Short', slideIds: ['chorus', 'verse', 'chorus'] }]
  const song = { ...deckOf({ verse, chorus: {} }), arrangements, song: { key: 'G' } }
  const chord = () => JSON.stringify(sent.at(-1)).match(/"chord":"(.+?)"/)![1]
  await ovcLoadActivePresentation(song, { fileId: 'deck', arrangement: 'Short', transpose: 2 })
  await ovcActivateSlide('verse')
  expect(chord()).toBe('A')
  await ovcApplyItemKey({ transpose: 3 })
  await ovcRefreshFromSavedFile('deck', song)
  expect([chord(), getState().ovcLiveSlide?.stepIndex]).toEqual(['Bb', 1])
  expect(getState().ovcCurrentPresentationSlides.map(({ id }) => id)).toEqual(['chorus', 'verse', 'chorus'])
})
