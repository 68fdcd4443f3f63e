import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { getProjectedDocument } from '../collabDocument/editorStoreBridge.ts'
import { switchLiveCollab } from '../collabDocument/liveCollabSwitch.ts'
import { clearImageCache } from '../../renderer/canvas2d/pictures.ts'
import { destroySharedEngine } from '../../renderer/engine/registry.ts'
import { saveState } from '../saving/saveState.ts'
import { assetPorts } from '../../services/projectFolder/assets/assetPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

// The real one needs a browser to draw in.
vi.mock('../../renderer/engine/registry.ts', () => ({
  destroyRenderEngine: vi.fn(),
  destroySharedEngine: vi.fn(),
  hasLiveRenderEngines: () => false,
}))
vi.mock('../../renderer/canvas2d/pictures.ts', () => ({ clearImageCache: vi.fn() }))

const { getState, setState } = useEditorStore
const slide = (id: string) => getState().slides.find((one) => one.id === id)!
const xOf = (slideId: string) => slide(slideId).layers[0]?.x
const edit = (x: number) => {
  getState().updateLayer(getState().layers[0]!.id, { x })
  getState().pushHistory(true)
}
const three = () => ['1', '2', '3'].map((id) => slideOf(id, { 'en.hd': [box(`${id}a`)] }))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
})
afterEach(() => {
  forgetAllCollabDocuments()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// Each leaves slide 1 in another way while its newest edit is only in the working copy.
const departures: [string, () => unknown][] = [
  ['another slide is opened', () => getState().setActiveSlide('2')],
  ['another slide is deleted', () => getState().deleteSlide('2')],
  ['several slides are deleted', () => getState().deleteSlides(['2', '3'])],
  ['a slide is added', () => getState().createSlide('new')],
  ['a slide is copied', () => getState().duplicateSlide('2')],
  ['a slide is moved', () => getState().moveSlideBefore('3', '1')],
  ['another format is shown', () => getState().setActiveFormatId('square')],
]
for (const isLive of [false, true])
  it.each(departures)(`keeps the newest edit when %s, live collaboration ${isLive}`, (_name, leave) => {
    openSlides(three())
    const document = openDocument({ isLive })
    getState().updateLayer('1a', { x: 77 })
    leave()
    expect(xOf('1')).toBe(77)
    const saved = document.serialize().slides.find((one) => one.id === '1')!
    expect(saved.variants['en.hd.main']!.layers[0]!.x).toBe(77)
  })

it.each([false, true])('shows and saves the layers of the slide that was opened, live collaboration %s', (isLive) => {
  openSlides(three())
  openDocument({ isLive })
  void getState().setActiveSlide('2')
  expect(getState().layers.map((layer) => layer.id)).toEqual(['2a'])
  getState().saveCurrentLayersToVariant()
  expect(slide('2').layers.map((layer) => layer.id)).toEqual(['2a'])
})

it('lays a slide out anew for a format that it lacks, so that nothing stands outside', () => {
  openSlides([
    slideOf('1', { 'en.hd': [box('back', { width: 1920, height: 1080 }), box('right', { x: 1500, width: 300 })] }),
  ])
  void getState().setActiveFormatId('vertical')
  expect(getState().baseCanvasSize).toEqual({ width: 1080, height: 1920 })
  const [back, right] = getState().layers
  expect(back).toMatchObject({ x: 0, y: 0, width: 1080, height: 1920 })
  expect(right!.x + right!.width).toBeLessThanOrEqual(1080)
})

it('never shows listeners the layers of one slide under the address of another', () => {
  openSlides(three())
  const seen = new Set<string>()
  const stop = useEditorStore.subscribe((state) => seen.add(`${state.activeSlideId} ${state.layers[0]?.id}`))
  void getState().setActiveSlide('2')
  void getState().setActiveSlide('3')
  stop()
  expect([...seen].filter((pair) => pair.split(' ')[1] !== `${pair.split(' ')[0]}a`)).toEqual([])
})

it('stays in its own file when the open slide is deleted, and keeps its last one', () => {
  const [one, two] = three()
  openSlides([{ ...slideOf('other', { 'en.hd': [] }), fileId: 'g' }, one!, two!])
  void getState().setActiveSlide('1')
  getState().deleteSlide('1')
  expect(getState().activeSlideId).toBe('2')
  getState().deleteSlide('2')
  expect(getState().slides.map(({ id, order }) => [id, order])).toEqual([
    ['other', 0],
    ['2', 0],
  ])
})

it('makes a slide with fresh layers whose references follow, and with the timing that it is given', () => {
  openSlides(three())
  const group = box('g', { type: 'group' })
  const timing = {
    transition: { type: 'cut', durationMs: 0 },
    textBuild: { type: 'lines' },
    autoAdvance: { enabled: true, afterMs: 9 },
  }
  const variants = {
    'en.widescreen.main': { canvasSize: { width: 1920, height: 1080 }, layers: [group, box('c', { parentId: 'g' })] },
    'de.hd.main': { canvasSize: { width: 1920, height: 1080 }, layers: [group], ...timing },
  }
  const id = getState().createSlide({ name: 'made', variants, insertBeforeSlideId: '2', setActive: false })
  expect(getState().activeSlideId).toBe('1')
  expect(getState().slides.map((one) => one.order)).toEqual([0, 1, 2, 3])
  const { variants: made } = slide(id)
  expect(Object.keys(made)).toEqual(['en.hd.main', 'de.hd.main'])
  const [newGroup, child] = made['en.hd.main']!.layers
  expect(newGroup!.id).not.toBe('g')
  expect(child!.parentId).toBe(newGroup!.id)
  expect(made['de.hd.main']!.layers[0]!.id).toBe(newGroup!.id)
  expect(made['de.hd.main']).toMatchObject(timing)
})

it('an unchanged save writes nothing, and a changed one drops the stamp of an old layout', () => {
  openSlides(three())
  setState({ isDirty: false })
  const before = getState().slides
  getState().saveCurrentLayersToVariant()
  expect(getState()).toMatchObject({ slides: before, isDirty: false })
  getState().updateVariant('1', 'en.hd.main', { reformatRulesVersion: 3 })
  edit(5)
  getState().saveCurrentLayersToVariant()
  expect(slide('1').variants['en.hd.main']!.reformatRulesVersion).toBeUndefined()
})

it('finds a variant that older files call by another format name, and keeps that name', () => {
  openSlides([slideOf('1', { 'en.widescreen': [box('1a')] })])
  getState().switchToVariant({ formatId: 'hd' })
  expect(getState().activeFormatId).toBe('widescreen')
  edit(9)
  getState().saveCurrentLayersToVariant()
  expect(Object.keys(slide('1').variants)).toEqual(['en.widescreen.main'])
  expect(xOf('1')).toBe(9)
})

it('fills a format that a slide lacks with the same words, and an unknown snapshot with the main one', () => {
  openSlides(three())
  setState({ availableFormats: [{ id: 'square', width: 1080, height: 1080 } as never] })
  getState().updateVariant('1', 'en.hd.main', { backgroundColor: '#ffffff' })
  getState().switchToVariant({ formatId: 'square', snapshotId: 'gone' })
  expect(getState()).toMatchObject({ activeSnapshotId_v2: 'main', baseCanvasSize: { width: 1080, height: 1080 } })
  expect(getState()).toMatchObject({ backgroundEnabled: true, backgroundColor: '#ffffff' })
  expect(getState().layers.map((layer) => layer.id)).toEqual(['1a'])
})

it('ends the typing when another format is shown, but not when the same one is read again', () => {
  const text = { ...createTextLayer(0, 0, 'Amen'), id: 'text' }
  openSlides([slideOf('1', { 'en.hd': [text], 'en.story': [text] })])
  getState().beginTextEdit('text')
  getState().reloadWorkingCopy()
  expect(getState().textEditTargetId).toBe('text')
  getState().switchToVariant({ formatId: 'story' })
  expect(getState()).toMatchObject({ isTextEditing: false, textEditTargetId: null })
})

it('lets the texts of a copy repeat those of the copy', () => {
  const text = (id: string, leader?: { layerId: string; formatId?: string }) => {
    const layer = { ...createTextLayer(0, 0, 'Amen'), id }
    const dataBinding = { enabled: true, source: 'layer', sourceLayer: { slideId: '1', ...leader } }
    return leader ? { ...layer, text: { ...layer.text!, dataBinding } } : layer
  }
  const title = text('title')
  const story = text('title', { layerId: 'title', formatId: 'en.hd.main' })
  openSlides([slideOf('1', { 'en.hd': [title, text('echo', { layerId: 'title' })], 'en.story': [story] })])
  const leaderOf = (layer: Layer | undefined) =>
    (layer!.text!['dataBinding'] as { sourceLayer: { layerId: string } }).sourceLayer
  const id = getState().duplicateSlide('1')
  const [copied, echo] = slide(id).variants['en.hd.main']!.layers
  expect(leaderOf(echo)).toEqual({ slideId: id, layerId: copied!.id })
  const [other] = slide(id).variants['en.story.main']!.layers
  expect(leaderOf(other)).toEqual({ slideId: id, layerId: copied!.id, formatId: 'en.hd.main' })

  getState().duplicateLayers([copied!.id, echo!.id])
  const [first, second] = getState().layers.slice(-2)
  expect(leaderOf(second).layerId).toBe(first!.id)
  getState().switchToVariant({ formatId: 'story' })
  getState().duplicateLayers([other!.id])
  expect(leaderOf(getState().layers.at(-1)).layerId).toBe(copied!.id)
})

it.each([false, true])('takes back one change after the other, whole slides too, live collaboration %s', (isLive) => {
  openSlides(three())
  openDocument({ isLive })
  edit(1)
  getState().beginFileMutation('f', 'Apply theme')
  getState().beginFileMutation('f', 'inner')
  getState().updateVariant('2', 'en.hd.main', { layers: [box('themed')] })
  getState().commitFileMutation()
  getState().commitFileMutation()
  expect(getState().fileMutationIsNext()).toBe(true)
  edit(2)
  expect(getState().fileMutationIsNext()).toBe(false)
  const states = () => [getState().layers[0]!.x, slide('2').layers[0]!.id]
  getState().undo()
  expect(states()).toEqual([1, 'themed'])
  getState().undo()
  expect(states()).toEqual([1, '2a'])
  getState().undo()
  expect(states()).toEqual([0, '2a'])
  for (const _press of [1, 2, 3]) getState().redo()
  expect(states()).toEqual([2, 'themed'])
})

it.each([false, true])("a change of another file's slides leaves this one's undo, live collaboration %s", (isLive) => {
  openSlides(three())
  const other = slideOf('z', { 'en.hd': [box('za')] }, { fileId: 'g' })
  setState((state) => ({ slides: [...state.slides, other] }))
  openDocument({ isLive })
  edit(1)
  getState().beginFileMutation('g', 'Apply theme')
  getState().updateVariant('z', 'en.hd.main', { layers: [box('themed')] })
  getState().commitFileMutation()
  const states = () => [getState().layers[0]!.x, slide('z').layers[0]!.id]
  getState().undo()
  expect(states()).toEqual([0, 'themed'])
  getState().redo()
  expect(states()).toEqual([1, 'themed'])
})

it.each([false, true])('media that undo can bring back count as used, live collaboration %s', async (isLive) => {
  openSlides([slideOf('1', { 'en.hd': [box('a', { assetHash: 'f00dcafe01' } as never)] }), ...three().slice(1)])
  openDocument({ isLive })
  getState().deleteLayer('a')
  getState().pushHistory(true)
  await getState().setActiveSlide('2')
  expect(JSON.stringify(getState().slides)).not.toContain('f00dcafe01')
  expect(assetPorts.mentionedInEditor()).toContain('f00dcafe01')
  getState().undo()
  expect(getState().layers[0]).toMatchObject({ assetHash: 'f00dcafe01' })
})

it.each([false, true])('undo of slides keeps notes and names written since, live collaboration %s', (isLive) => {
  openSlides(three())
  openDocument({ isLive })
  getState().beginFileMutation('f', 'Apply theme')
  getState().updateVariant('2', 'en.hd.main', { layers: [box('themed')], backgroundColor: '#123456' })
  getState().updateSlide('2', { themeRef: 'theme' } as never)
  getState().commitFileMutation()
  getState().updateSlide('2', { notes: 'Pause here' })
  const states = () => {
    const { notes, layers, variants, themeRef } = slide('2') as ReturnType<typeof slide> & { themeRef?: unknown }
    return [notes, layers[0]!.id, variants['en.hd.main']!.backgroundColor, themeRef]
  }
  const themed = ['Pause here', 'themed', '#123456', 'theme']
  expect(states()).toEqual(themed)
  getState().undo()
  expect(states()).toEqual(['Pause here', '2a', undefined, undefined])
  getState().updateSlide('2', { notes: 'Go on' })
  getState().redo()
  expect(states()).toEqual(['Go on', ...themed.slice(1)])
})

it('undo of slides keeps arrangements that the console made since', () => {
  openSlides(three())
  setState({ files: [{ id: 'f', name: 'Song', fileType: 'presentation' }] as never })
  const arrangement = (id: string) => ({ id, name: id }) as never
  const ids = () => (getState().files[0]!.arrangements ?? []).map(({ id }) => id)
  getState().setFileArrangements('f', [arrangement('full')])
  getState().beginFileMutation('f', 'Split')
  getState().deleteSlide('3')
  getState().setFileArrangements('f', [arrangement('full'), arrangement('split')])
  getState().commitFileMutation()
  getState().setFileArrangements('f', [arrangement('full'), arrangement('split'), arrangement('short')])
  getState().undo()
  expect([slide('3')?.id, ids()]).toEqual(['3', ['full', 'short']])
  getState().redo()
  expect([slide('3')?.id, ids()]).toEqual([undefined, ['full', 'split', 'short']])
  getState().undo()
  expect(ids()).toEqual(['full', 'short'])
})

it.each([false, true])('steps that follow each other at once are one, live collaboration %s', (isLive) => {
  openSlides(three())
  openDocument({ isLive })
  const push = (x: number) => {
    getState().updateLayer('1a', { x })
    getState().pushHistory()
  }
  vi.advanceTimersByTime(1000)
  push(1)
  push(2)
  vi.advanceTimersByTime(1000)
  push(3)
  getState().undo()
  expect(getState().layers[0]!.x).toBe(2)
  getState().undo()
  expect(getState().layers[0]!.x).toBe(0)
  getState().redo()
  expect(getState().layers[0]!.x).toBe(2)
})

it.each([false, true])('a gesture is one step, also in its middle, live collaboration %s', (isLive) => {
  openSlides(three())
  const document = openDocument({ isLive })
  edit(1)
  const drag = () => {
    getState().updateLayer('1a', { x: 50 })
    // The pointer rests for longer than the document joins edits.
    getProjectedDocument()?.history?.markBoundary()
    getState().updateLayer('1a', { x: 60 })
  }
  drag()
  getState().undo()
  expect(getState().layers[0]!.x).toBe(1)
  drag()
  getState().pushHistory(true)
  getState().undo()
  expect(getState().layers[0]!.x).toBe(1)
  getState().redo()
  expect(getState().layers[0]!.x).toBe(60)
  getState().saveCurrentLayersToVariant()
  expect(document.serialize().slides[0]!.variants['en.hd.main']!.layers[0]!.x).toBe(60)
})

it('keeps the engines of someone who comes straight back', async () => {
  const release = vi.mocked(destroySharedEngine)
  getState().setEditorMode('canvas')
  expect(getState().editorMode).toBe('design')
  getState().setEditorMode('document')
  getState().setEditorMode('design')
  await vi.advanceTimersByTimeAsync(500)
  expect(release).not.toHaveBeenCalled()
  getState().setEditorMode('control')
  await vi.advanceTimersByTimeAsync(500)
  expect(release).toHaveBeenCalledOnce()
  expect(clearImageCache).toHaveBeenCalledOnce()
})

it('undo stays sound when live collaboration is switched between two steps', () => {
  openSlides(three())
  openDocument({ isLive: true })
  edit(1)
  edit(2)
  switchLiveCollab(false)
  getState().undo()
  // The document kept those steps for itself: they are out of reach, but nothing else may be taken for one.
  expect(getState().layers[0]!.x).toBe(2)
  edit(3)
  switchLiveCollab(true)
  edit(4)
  getState().undo()
  expect(getState().layers[0]!.x).toBe(3)
  getState().undo()
  expect(getState().layers[0]!.x).toBe(3)
})

it('text that grew when its font arrived is neither an edit nor a step', () => {
  const text = { ...createTextLayer(0, 0, 'Amazing grace'), id: 't' }
  openSlides([
    slideOf('1', { 'en.hd': [box('1a'), { ...text, width: 5, text: { ...text.text!, resize: 'auto-width' } }] }),
  ])
  edit(1)
  saveState.reset()
  getState().autoFitTextLayers(new Set(['Arial']))
  expect(getState().layers[1]!.width).toBeGreaterThan(5)
  expect(getState().isDirty).toBe(false)
  getState().undo()
  expect(getState().layers[0]!.x).toBe(0)
})
