import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it, vi } from 'vitest'
import { startModelServer } from '../../tests/services/models.ts'
import { expand, findBriaRefusal, runSeparateLayersJob } from './hostedModels.ts'
import { createPictureNetworks } from './pictureNetworks.ts'
import { refineMaskWithImage } from './planes.ts'

// In a thread, the real one doesn't see a changed environment.
vi.mock('node:os', async (load) => ({ ...(await load<object>()), homedir: () => process.env.HOME }))

const [width, height] = [300, 100]
const isTwin = (x: number, y: number) => y < 50 && (x < 60 || x >= 200)
const data = new Uint8Array(width * height * 4).map((_value, at) =>
  at % 4 === 0 && isTwin((at >> 2) % width, (at >> 2) / width) ? 255 : 0,
)
/** In the left patch, in the right one, and below them. */
const probes = (bytes: Uint8Array, step: number) =>
  [
    [20, 20],
    [260, 20],
    [260, 90],
  ].map(([x, y]) => bytes[(y! * width + x!) * step]! > 128)

it('downloads each network once, and finds the red patches with them', async () => {
  const { env, asked } = await startModelServer()
  const home = mkdtempSync(join(tmpdir(), 'models-'))
  for (const [name, value] of Object.entries({ ...env, HOME: home, USERPROFILE: home })) vi.stubEnv(name, value)
  const networks = createPictureNetworks(() => {})
  const found = [true, true, false]
  expect(probes((await networks.removeBackground(data, width, height)).maskData, 4)).toEqual(found)
  const stroke = new Uint8Array(width * height).map((_value, at) => (at % width > 240 && at / width < 20 ? 255 : 0))
  expect(probes(await networks.smartSelect({ image: data, stroke, width, height, radius: 10 }), 1)).toEqual([
    false,
    true,
    false,
  ])
  const { embeddingId } = await networks.sam2Encode(data, width, height)
  const click = async (x: number, y: number) =>
    probes((await networks.sam2Decode(embeddingId, [{ x, y, label: 1 }], width, height)).maskData, 4)
  expect([await click(0.9, 0.2), await click(0.2, 0.9)]).toEqual([
    [true, true, false],
    [false, false, false],
  ])
  await networks.sam2ClearEmbedding(embeddingId)
  await expect(click(0, 0)).rejects.toThrow('SAM 2 embedding not found')
  expect(asked).toHaveLength(4)
  // As after a restart of the program.
  vi.resetModules()
  const { createPictureNetworks: createAgain } = await import('./pictureNetworks.ts')
  expect(probes((await createAgain(() => {}).removeBackground(data, width, height)).maskData, 4)).toEqual(found)
  expect(asked).toHaveLength(4)
}, 120_000)

it('moves the soft edge of a mask to the edge that the picture has', () => {
  const bytes = (valueAt: (x: number) => number) => Uint8Array.from({ length: 6400 }, (_value, at) => valueAt(at % 80))
  const picture = bytes((x) => (x < 40 ? 20 : 220))
  const soft = { data: bytes((x) => 255 * Math.min(1, Math.max(0, (x - 32) / 16))), width: 80, height: 80 }
  const { data } = refineMaskWithImage(
    soft,
    Uint8Array.from({ length: 25_600 }, (_value, at) => picture[at >> 2]!),
  )
  const sharpness = (plane: Uint8Array) => plane[3242]! - plane[3237]!
  expect(sharpness(soft.data)).toBeLessThan(90)
  expect(sharpness(data)).toBeGreaterThan(130)
  expect([data[3205], data[3275]]).toEqual([0, 255])
})

it('names the fullest piece of a separation its background, and sends nothing without an account', async () => {
  const piece = (alpha: number) =>
    sharp({ create: { width, height, channels: 4, background: { r: 0, g: 0, b: 0, alpha } } })
      .png()
      .toBuffer()
  const answers = [
    Response.json({ images: [{ url: 'a' }, { url: 'b' }] }),
    new Response(await piece(0)),
    new Response(await piece(1)),
  ]
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation(() => Promise.resolve(answers.shift()!))
  const separate = async (token: string | null) =>
    runSeparateLayersJob(await piece(1), 20, { token, signal: new AbortController().signal })
  await expect(separate(null)).rejects.toThrow('Not signed in')
  expect((await separate('t')).meta.names).toEqual(['Layer 1', 'Background'])
  expect(JSON.parse(fetching.mock.calls[0]![1]!.body as string)).toMatchObject({ action: 'submit', numLayers: 8 })
  fetching.mockRestore()
})

it('expands a picture with a key of one’s own, which goes to the queue alone', async () => {
  expect([findBriaRefusal(null), findBriaRefusal('t')]).toEqual([expect.stringContaining('Sign in'), null])
  vi.stubEnv('FAL_API_KEY', 'key')
  expect(findBriaRefusal(null)).toBeNull()
  const at = 'https://queue.fal.run/one'
  const answers = [
    Response.json({ status_url: at, response_url: `${at}/answer` }),
    new Response('Bad gateway', { status: 502 }),
    Response.json({ status: 'COMPLETED' }),
    Response.json({ image: { url: 'https://elsewhere.example/grown.png', width: 20, height: 10 } }),
    new Response('picture'),
  ]
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation(() => Promise.resolve(answers.shift()!))
  const request = {
    imagePng: new Uint8Array(1),
    canvas: { width: 20, height: 10 },
    placement: { x: 5, y: 0, width: 10, height: 10 },
  }
  const { imagePng, width } = await expand(request, { token: null, signal: new AbortController().signal })
  expect([Buffer.from(imagePng).toString(), width]).toEqual(['picture', 20])
  const sent = fetching.mock.calls.map(([, request]) => new Headers(request!.headers).get('authorization'))
  expect(sent).toEqual(['Key key', 'Key key', 'Key key', 'Key key', null])
  expect(JSON.parse(fetching.mock.calls[0]![1]!.body as string)).toMatchObject({ original_image_location: [5, 0] })
  vi.unstubAllEnvs()
  fetching.mockRestore()
})
