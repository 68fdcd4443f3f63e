import { afterEach, expect, test, vi } from 'vitest'
import { createPicturedSlide } from '../../src/previews/previewFixture.ts'
import { ensureSlidePreviews } from '../../src/previews/ensureSlidePreviews.ts'
import { stillPath } from '../../src/previews/stillFiles.ts'
import { previewPorts } from '../../src/previews/previewPorts.ts'
import { destroySharedEngine } from '../../src/renderer/engine/registry.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture } from './picture.ts'

afterEach(async () => {
  await destroySharedEngine()
  vi.unstubAllGlobals()
})

test('a slide is drawn large and small, in its own proportions', async () => {
  const files = new Map<string, Uint8Array>()
  vi.stubGlobal('desktopAPI', {
    fs: { exists: async () => true },
    preview: {
      read: async (_root: string, name: string) => files.get(name) ?? null,
      write: async (_root: string, name: string, bytes: Uint8Array) => void files.set(name, bytes),
    },
  })
  const slide = createPicturedSlide('s')
  const variant = slide.variants['en.hd.main']!
  Object.assign(variant, { canvasSize: { width: 1280, height: 720 }, backgroundColor: '#0000ff' })
  Object.assign(variant.layers[0]!, { x: 0, y: 0, width: 640, height: 720 })
  const { thumbnails } = await ensureSlidePreviews({
    projectPath: '/p',
    presentation: { slides: [slide] },
    fileId: 'f',
  })
  const address = { fileId: 'f', slideId: 's', formatId: 'hd' }
  const pictures = (['display', 'tile'] as const).map((kind) => files.get(stillPath(address, kind))!)
  const [large, small] = await Promise.all(pictures.map((bytes) => readPicture(new Blob([new Uint8Array(bytes)]))))
  expect([large!.width, large!.height, small!.width, small!.height]).toEqual([1280, 720, 320, 180])
  for (const picture of [large!, small!]) {
    expect(near(picture.at(picture.width * 0.25, picture.height / 2), [204, 204, 204, 255], 6)).toBe(true)
    expect(near(picture.at(picture.width * 0.75, picture.height / 2), [0, 0, 255, 255], 6)).toBe(true)
  }
  expect(thumbnails.get('s')).toMatch(/^blob:/)
})

test('a slide that shows nothing has its background for a picture', async () => {
  const { layers } = createPicturedSlide('s').variants['en.hd.main']!
  const size = { width: 320, height: 180 }
  const hidden = layers.map((layer) => ({ ...layer, visible: false }))
  const image = await previewPorts.render({
    layers: hidden,
    canvasSize: size,
    targetSize: size,
    backgroundColor: '#0000ff',
  })
  expect((await readPicture(image)).at(160, 90)).toEqual([0, 0, 255, 255])
})

test('a picture is drawn although the canvas ends its engine meanwhile', async () => {
  vi.spyOn(rendererPorts.liveOutput, 'whenIdle').mockImplementationOnce(async () => {
    await destroySharedEngine()
    return { waitedMs: 0, gaveUp: false }
  })
  const { layers } = createPicturedSlide('s').variants['en.hd.main']!
  const size = { width: 320, height: 180 }
  const image = await previewPorts.render({ layers, canvasSize: size, targetSize: size, backgroundColor: '#0000ff' })
  expect(near((await readPicture(image)).at(310, 170), [0, 0, 255, 255], 6)).toBe(true)
})
