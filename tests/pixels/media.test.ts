import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill, VideoFill } from '../../src/fills/fill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { ImageRecord, Layer } from '../../src/layers/layer.ts'
import { createBuildContext } from '../../src/renderer/assembly/buildContext.ts'
import { videoFillClock } from '../../src/renderer/clocks.ts'
import type { BuildContext } from '../../src/renderer/engine/types.ts'
import { createFillDisplay } from '../../src/renderer/fills/paintFill.ts'
import { destroyNode } from '../../src/renderer/gpu/ownership.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture, renderPng, testEngine } from './picture.ts'

const box = { width: 100, height: 100 }
const [red, green, blue] = ['#ff0000', '#00ff00', '#0000ff']

async function pictureBlob(width: number, height: number, type = 'image/png', right = blue): Promise<Blob> {
  const pen = new OffscreenCanvas(width, height).getContext('2d')!
  pen.fillStyle = red!
  pen.fillRect(0, 0, width, height)
  pen.fillStyle = right!
  pen.fillRect(width / 2, 0, width / 2, height)
  return pen.canvas.convertToBlob({ type, quality: 1 })
}
const imageLayer = (image: Partial<ImageRecord>, fields: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', []),
  ...box,
  type: 'image',
  shape: undefined,
  image: image as ImageRecord,
  ...fields,
})
const png = async (width: number, height: number) => URL.createObjectURL(await pictureBlob(width, height))

afterEach(() => vi.restoreAllMocks())

test('an image layer is fitted, moved and zoomed in its box', async () => {
  const src = await png(400, 200)
  const size = { width: 200, height: 100 }
  const draw = (image: Partial<ImageRecord>) => renderPng([imageLayer({ src, ...image })], size)
  const alphas = (picture: Awaited<ReturnType<typeof draw>>, places: [number, number][]) =>
    places.map(([x, y]) => picture.at(x, y)[3])
  const cover = await draw({ fit: 'cover' })
  expect([near(cover.at(20, 50), [255, 0, 0]), near(cover.at(80, 50), [0, 0, 255]), cover.at(110, 50)[3]]).toEqual([
    true,
    true,
    0,
  ])
  expect(alphas(await draw({ fit: 'contain' }), [[50, 20], [50, 30], [50, 70], [50, 80]])).toEqual([0, 255, 255, 0]) // prettier-ignore
  expect(alphas(await draw({ panX: 10 }), [[5, 50], [15, 50]])).toEqual([0, 255]) // prettier-ignore
  const zoomed = await draw({ zoom: 2, panX: 20 })
  expect([near(zoomed.at(60, 50), [255, 0, 0]), near(zoomed.at(80, 50), [0, 0, 255])]).toEqual([true, true])
})

test('a blurred picture stays full at its edges', async () => {
  const src = await png(100, 100)
  const picture = await renderPng([imageLayer({ src, filters: { blur: 8 } })], { width: 120, height: 100 })
  const [edge, middle] = [picture.at(1, 1), picture.at(50, 50)]
  expect([near(edge, [255, 0, 0, 255], 3), middle[0] > 90 && middle[2] > 90, picture.at(105, 50)[3]]).toEqual([
    true,
    true,
    0,
  ])
})

test('a photo of a camera on its side keeps its proportions', async () => {
  const bytes = new Uint8Array(await (await pictureBlob(800, 400, 'image/jpeg')).arrayBuffer())
  const tag = [0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0]
  const tiff = [0x49, 0x49, 42, 0, 8, 0, 0, 0, 1, 0, ...tag, 0, 0, 0, 0]
  const exif = [0xff, 0xe1, 0, 8 + tiff.length, 0x45, 0x78, 0x69, 0x66, 0, 0, ...tiff]
  const turned = new Blob([bytes.slice(0, 2), new Uint8Array(exif), bytes.slice(2)], { type: 'image/jpeg' })
  const picture = await renderPng([imageLayer({ src: URL.createObjectURL(turned), fit: 'contain' })], box)
  expect([picture.at(20, 50)[3], picture.at(50, 50)[3], picture.at(80, 50)[3]]).toEqual([0, 255, 0])
  expect([near(picture.at(50, 20), [255, 0, 0], 8), near(picture.at(50, 80), [0, 0, 255], 8)]).toEqual([true, true])
})

test('a picture that comes late does not hold up its slide, and is shown when it is there', async () => {
  const engine = await testEngine()
  const blob = await pictureBlob(100, 100)
  let arrive = () => {}
  vi.spyOn(globalThis, 'fetch').mockReturnValue(
    new Promise((resolve) => {
      arrive = () => resolve(new Response(blob))
    }),
  )
  const at = async () => (await readPicture(await engine.exportToBlob())).at(20, 50)
  await engine.render([imageLayer({ src: 'https://slow.example/late.png' })])
  expect(await at()).toEqual([0, 0, 0, 255])
  arrive()
  await vi.waitFor(async () => expect(await at()).toEqual([255, 0, 0, 255]), 5000)
})

test('a layer whose new picture can not be loaded stops showing the old one', async () => {
  const engine = await testEngine()
  const at = async () => (await readPicture(await engine.exportToBlob())).at(20, 50)
  const layer = imageLayer({ src: await png(100, 100) })
  await engine.render([layer])
  expect(await at()).toEqual([255, 0, 0, 255])
  await engine.render([{ ...layer, image: { src: 'data:image/png;base64,AAAA' } as ImageRecord }])
  expect(await at()).toEqual([0, 0, 0, 255])
})

/** A picture as people place them: a box whose paint it is. */
const placedPicture = (src: string): Layer => ({
  ...createShapeLayer(0, 0, 'rect', []),
  ...box,
  id: 'photo',
  shape: { type: 'rect', fills: [{ ...createFill('image'), id: 'paint', image: { src } }] },
})
const importedPicture = (src: string): Layer => imageLayer({ src }, { id: 'photo' })

test.each([
  ['an imported picture', 'comes late', importedPicture, true, [255, 0, 0, 255]],
  ['an imported picture', 'fails late', importedPicture, false, [0, 255, 0, 255]],
  ['a placed picture', 'comes late', placedPicture, true, [255, 0, 0, 255]],
  ['a placed picture', 'fails late', placedPicture, false, [0, 255, 0, 255]],
])('%s stays while the new one loads, until that %s', async (kind, _, layerOf, comes, after) => {
  const engine = await testEngine()
  const at = async () => (await readPicture(await engine.exportToBlob())).at(80, 50)
  await engine.render([layerOf(await png(100, 100))])
  expect(await at()).toEqual([0, 0, 255, 255])
  const blob = await pictureBlob(100, 100, 'image/png', red)
  let end = () => {}
  const answer = new Promise<Response>((resolve) => {
    end = () => resolve(comes ? new Response(blob) : new Response(null, { status: 404 }))
  })
  vi.spyOn(globalThis, 'fetch').mockReturnValue(answer)
  const changed = [layerOf(`data:image/png;base64,${btoa(`${kind} ${comes}`)}`)]
  await engine.render(changed)
  expect(await at()).toEqual([0, 0, 255, 255])
  // Whatever else changes on the slide meanwhile.
  await engine.render(changed, { backgroundColor: green! })
  expect(await at()).toEqual([0, 0, 255, 255])
  end()
  await vi.waitFor(async () => expect(await at()).toEqual(after), 5000)
})

/** A player whose clip shows one colour at a time. */
function createClip() {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: 200, height: 100 })
  const pen = canvas.getContext('2d')!
  const paint = (color: string) => {
    pen.fillStyle = color
    pen.fillRect(0, 0, 200, 100)
  }
  paint(red!)
  const element = document.createElement('video')
  element.muted = true
  element.srcObject = canvas.captureStream(30)
  void element.play()
  // A still canvas sends no frames.
  const timer = setInterval(() => pen.fillRect(0, 0, 200, 100), 30)
  return { element, paint, end: () => clearInterval(timer) }
}

async function liveContext(): Promise<BuildContext> {
  const engine = await testEngine()
  return createBuildContext(engine, engine.scene(), [], {}, { purpose: 'live', slideSize: box, scale: 1 })
}
const videoFill = (video: Partial<VideoFill>): Fill => ({
  ...createFill('video'),
  video: { src: 'clip.mp4', ...video },
})

let clip: ReturnType<typeof createClip>
beforeEach(() => {
  clip = createClip()
  return () => clip.end()
})

test('a video fill follows its player, and leaves the player alone when it ends', async () => {
  vi.spyOn(rendererPorts.video, 'getVideo').mockResolvedValue(clip.element)
  await vi.waitFor(() => expect(clip.element.readyState).toBeGreaterThanOrEqual(2))
  const ctx = await liveContext()
  const node = (await createFillDisplay(ctx, videoFill({}), box))!
  const { renderer } = ctx.engine.app!
  const color = () => Array.from(renderer.extract.pixels({ target: node, resolution: 1 }).pixels.slice(20000, 20004))
  expect(near(color() as never, [255, 0, 0, 255], 12)).toBe(true)
  const revision = videoFillClock.getRevision()
  clip.paint(green!)
  await vi.waitFor(() => expect(near(color() as never, [0, 255, 0, 255], 12)).toBe(true), 5000)
  expect(videoFillClock.getRevision()).toBeGreaterThan(revision)
  destroyNode(node)
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect([clip.element.srcObject === null, clip.element.paused]).toEqual([false, false])
})

test('a clip gets its settings, and moves only when its trim or poster changed', async () => {
  const { video } = rendererPorts
  vi.spyOn(video, 'getVideo').mockResolvedValue(clip.element)
  const [seek, play, setVolume] = [vi.spyOn(video, 'seek'), vi.spyOn(video, 'play'), vi.spyOn(video, 'setVolume')]
  const ctx = await liveContext()
  const fill = videoFill({ startTime: 2, endTime: 8, posterTime: 12, manualStart: true })
  const build = async (one: Fill, more: Partial<BuildContext> = {}) =>
    destroyNode((await createFillDisplay({ ...ctx, ...more }, one, box))!)
  await build(fill)
  await build(fill)
  expect([seek.mock.calls, play.mock.calls]).toEqual([[[fill.id, 8]], []])
  expect(setVolume).toHaveBeenCalledWith(fill.id, 1, true)
  await build({ ...fill, video: { ...fill.video, startTime: 500, endTime: 600, manualStart: false } })
  expect([seek.mock.lastCall, play.mock.calls]).toEqual([[fill.id, 500], []])
  // It starts when its slide is seen.
  expect([...ctx.scene.media.waiting]).toContain(fill.id)
  seek.mockClear()
  vi.spyOn(video, 'peekVideo').mockReturnValue(clip.element)
  await build(fill, { purpose: 'detached' })
  expect([seek.mock.calls, play.mock.calls]).toEqual([[], []])
})

test('a live input shows its poster, or a dark box, until it has a picture', async () => {
  const src = await png(100, 100)
  const source = { kind: 'live-input', ref: { swatchId: 'camera' } } as const
  const ctx = await liveContext()
  const { renderer } = ctx.engine.app!
  const at = async (video: Partial<VideoFill>) => {
    const node = (await createFillDisplay(ctx, videoFill({ source, ...video }), box))!
    const { pixels } = renderer.extract.pixels({ target: node, resolution: 1 })
    destroyNode(node)
    return Array.from(pixels.slice(20080, 20084))
  }
  expect(await at({ src })).toEqual([255, 0, 0, 255])
  expect(await at({ src: '' })).toEqual([20, 22, 26, 255])
  vi.spyOn(rendererPorts.liveInputs, 'peekElement').mockReturnValue(clip.element)
  await vi.waitFor(() => expect(clip.element.readyState).toBeGreaterThanOrEqual(2))
  clip.paint(green!)
  await vi.waitFor(async () => expect(near((await at({ src })) as never, [0, 255, 0, 255], 12)).toBe(true), 5000)
})
