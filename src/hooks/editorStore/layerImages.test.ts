import { afterEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { persistLayerImageSources, pictureFileName } from './layerImages.ts'
import { editorPorts } from './ports.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

afterEach(() => vi.restoreAllMocks())

it.each([
  ['a/b:c?', 'image/png', 'abc.png'],
  ['  Sunday\n morning ', 'image/jpeg', 'Sunday morning.jpg'],
  ['', 'image/svg+xml', 'image.svg'],
  ['clip', '', 'clip.png'],
])('names the picture of %j', (name, type, expected) => {
  expect(pictureFileName(name, type)).toBe(expected)
})

it('saves each new picture once and goes on when one fails', async () => {
  const [good, bad, known] = ['data:image/png;base64,AAAA', 'blob:gone', 'data:image/png;base64,BBBB']
  const fills = [bad, good, good, known].map((src) => createFill('image', { image: { src, fit: 'cover' } }))
  openSlides([slideOf('1', { 'en.hd': [box('a', { shape: { type: 'rect', fills } })] })])
  const { media } = editorPorts
  vi.spyOn(media, 'isProjectOpen').mockReturnValue(true)
  vi.spyOn(media, 'isMapped').mockImplementation((source) => source === known)
  vi.spyOn(media, 'importFile').mockImplementation(async (file) => `assets/${file.name}`)
  const register = vi.spyOn(media, 'registerMapping')
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  await persistLayerImageSources('a', useEditorStore.getState)
  expect(register.mock.calls).toEqual([['assets/a.png', good]])
  expect(report).toHaveBeenCalledOnce()
})
