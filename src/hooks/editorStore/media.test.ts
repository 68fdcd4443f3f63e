import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const { getState } = useEditorStore
const photo: PlaceableMedia = { kind: 'image', src: 'new.jpg' }
const clip: PlaceableMedia = { kind: 'video', src: 'new.mp4' }
const slide = (id: string) => getState().slides.find((one) => one.id === id)!
const picture = (id: string, src: string, fields: Partial<Layer> = {}) =>
  box(id, { shape: { type: 'rect', fills: [createFill('image', { image: { src } })] }, ...fields })
const sources = (layers: readonly Layer[]) =>
  layers.flatMap((layer) => layer.shape?.fills?.map((fill) => fill.image?.src ?? fill.video?.src) ?? [])

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const layers = (id: string) => [picture(`${id}a`, 'a.jpg', { zIndex: 4 }), box(`${id}b`, { zIndex: 2 })]
  openSlides(['1', '2'].map((id) => slideOf(id, { 'en.hd': layers(id), 'de.hd': layers(id) })))
})
afterEach(() => {
  forgetAllCollabDocuments()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('puts one background below everything, and each change of it is a step', () => {
  getState().setSlideBackground('1', photo)
  const first = getState().layers.find((layer) => layer.tier === 'background')!
  expect(first.zIndex).toBe(-1000)
  getState().setSlideBackground('1', clip)
  const second = getState().layers.filter((layer) => layer.tier === 'background')
  expect(second).toMatchObject([{ id: first.id, zIndex: -1000 }])
  expect([sources(second), second[0]!.image]).toEqual([['new.mp4'], undefined])
  getState().undo()
  expect(sources(getState().layers)).toContain('new.jpg')
  getState().undo()
  expect(getState().layers).toHaveLength(2)
})

it.each(['1', '2'])('adds media on top of slide %s, swaps its picture, and undo takes both back', (id) => {
  const layers = () => (getState().activeSlideId === id ? getState().layers : slide(id).variants['en.hd.main']!.layers)
  getState().addForegroundMediaLayer(id, clip)
  expect(layers().at(-1)!.zIndex).toBe(5)
  vi.advanceTimersByTime(1000)
  getState().swapSlidePicture(id, photo)
  expect(sources(layers())).toEqual(['new.jpg', undefined, 'new.mp4'])
  getState().undo()
  getState().undo()
  expect(sources(layers())).toEqual(['a.jpg', undefined])
})

for (const isLive of [false, true])
  it(`replaces sources everywhere and keeps the newest edits, live collaboration ${isLive}`, () => {
    const document = openDocument({ isLive })
    getState().updateLayer('1b', { name: 'newest' })
    getState().pushHistory(true)
    getState().applyMediaSrcUpgrades([
      { fromSrc: 'a.jpg', toSrc: 'b.jpg' },
      { fromSrc: 'b.jpg', toSrc: 'c.jpg' },
    ])
    expect(getState().layers).toMatchObject([{ id: '1a' }, { name: 'newest' }])
    getState().saveCurrentLayersToVariant()
    const stored = document.serialize().slides.flatMap((one) => Object.values(one.variants))
    expect(stored.map((variant) => sources(variant.layers)[0])).toEqual(['c.jpg', 'c.jpg', 'c.jpg', 'c.jpg'])
    getState().undo()
    expect(getState().layers[1]!.name).toBe('1b')
  })

it.each(['1', '2'])('shows a medium that has come in every language of slide %s, and in no other slide', (id) => {
  getState().upgradeSlideMediaSrc(id, 'a.jpg', 'come.jpg')
  getState().saveCurrentLayersToVariant()
  const shown = (one: string) => Object.values(slide(one).variants).map(({ layers }) => sources(layers)[0])
  expect([shown(id), shown(id === '1' ? '2' : '1')]).toEqual([
    ['come.jpg', 'come.jpg'],
    ['a.jpg', 'a.jpg'],
  ])
})

it('makes a slide for each medium', () => {
  const ids = getState().insertSlidesWithMedia(null, [{ ...photo, name: 'Beach.jpg' }, clip])
  expect(getState().slides.map((one) => one.id)).toEqual(['1', '2', ...ids])
  expect([slide(ids[0]!).name, getState().activeSlideId]).toEqual(['Beach', ids[0]])
  getState().undo()
  expect(getState().slides).toHaveLength(2)
})

function useClipboard(text = ''): { text: string } {
  const held = { text }
  const clipboard = { writeText: async (next: string) => void (held.text = next), readText: async () => held.text }
  vi.stubGlobal('navigator', { clipboard })
  return held
}
it('copies a slide with its newest edits and pictures, and pastes it as new layers that keep their group', async () => {
  const pixel = 'data:image/png;base64,iVBORw0KGgo='
  const group = [box('g', { type: 'group' }), picture('p', 'blob:x', { parentId: 'g' })]
  group[1]!.shape!.fills![0]!.image!.assetHash = 'h'
  const slideToCopy = slideOf('1', { 'en.hd': group, 'de.hd': group }, { notes: 'Slowly', groupId: 'verse' })
  const motion = { transition: { type: 'dissolve', durationMs: 900 }, autoAdvance: { enabled: true, afterMs: 5000 } }
  Object.assign(slideToCopy.variants['de.hd.main']!, motion)
  openSlides([slideToCopy])
  const fetched = vi.fn((address: string) => fetchData(address === 'blob:x' ? pixel : address))
  const fetchData = globalThis.fetch
  vi.stubGlobal('fetch', fetched)
  const clipboard = useClipboard()
  getState().updateLayer('g', { name: 'newest' })
  await getState().copySlideToClipboard()
  await getState().pasteSlideFromClipboard()
  await getState().pasteSlideFromClipboard()
  const [, first, second] = getState().slides
  const [newGroup, child] = first!.variants['en.hd.main']!.layers
  expect([first!.name, newGroup!.name, child!.parentId]).toEqual(['1 (Pasted)', 'newest', newGroup!.id])
  expect(first!.variants['de.hd.main']!.layers[1]!.id).toBe(child!.id)
  expect(first).toMatchObject({ notes: 'Slowly', groupId: 'verse', variants: { 'de.hd.main': motion } })
  expect(second!.layers[0]!.id).not.toBe(newGroup!.id)
  expect(sources([child!])[0]).toMatch(/^blob:/)

  // What another page may have put there.
  fetched.mockClear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  clipboard.text = clipboard.text.replace(pixel, 'http://127.0.0.1/private')
  await getState().pasteSlideFromClipboard()
  expect(fetched).not.toHaveBeenCalled()
})

it.each(['Amazing grace', '{"type":"other"}', '{"type":"hesk-slide","slide":{"variants":{"en":{"layers":[4]}}}}'])(
  'pastes no slide from %s',
  async (text) => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    useClipboard(text)
    const { slides } = getState()
    await getState().pasteSlideFromClipboard()
    expect(getState().slides).toBe(slides)
  },
)
