/*
 * Checks that a layer's name and picture type give a usable file name, and that a layer's
 * in-memory pictures are imported and registered one by one, with stubs in place of the project's
 * resolver and import.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { AssetResolver } from '../../services/projectFolder/assets/assetResolver.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { persistLayerImageSources, pictureFileName } from './layerImages.ts'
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
  // The failing source comes first, so the import of the good one proves that the loop went on.
  // The good one stands in two fills but may be registered once, and the known one is left out
  // because the resolver already maps it.
  const fills = [bad, good, good, known].map((src) => createFill('image', { image: { src, fit: 'cover' } }))
  openSlides([slideOf('1', { 'en.hd': [box('a', { shape: { type: 'rect', fills } })] })])
  const register = vi.fn()
  const resolver = { hasReverseMapping: (source: string) => source === known, registerMapping: register }
  const service = getProjectFileService()
  vi.spyOn(service, 'assetResolver', 'get').mockReturnValue(resolver as unknown as AssetResolver)
  vi.spyOn(service, 'importAssetBuffer').mockImplementation(async (name) => `assets/${name}`)
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  await persistLayerImageSources('a', useEditorStore.getState)
  expect(register.mock.calls).toEqual([['assets/a.png', good]])
  expect(report).toHaveBeenCalledOnce()
})
