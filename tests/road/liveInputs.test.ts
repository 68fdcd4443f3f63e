import { expect, it } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { fourCCs } from '../../bridge/pixelFormats.ts'
import { emptyFolder, keepPicture, start, within, type Program } from './driver/index.ts'
import {
  addOutput,
  closeOutputList,
  colorFill,
  openOutputList,
  patience,
  presentShow,
  putShow,
  switchOutput,
} from './driver/liveShow.ts'
import { isNear } from './driver/takes.ts'

const liveFill = (protocol: string, source: string) =>
  createFill('video', { video: { liveInput: { protocol, source }, fit: 'fill' } })
const ownOutput = '[...__heskE2EDevices.ndi.sources].find(([name]) => !name.includes("Cam 1"))[1].probe'
const statusOf = (app: Program, id: string) =>
  app.run<string>(`__editorStore.getState().videoInputStatus[${JSON.stringify(id)}]?.status`)

it('shows an NDI source and a camera on an output, and closes what no slide shows', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  putShow(home, [liveFill('ndi', 'MEMORY (Cam 1)'), liveFill('webcam', 'an-old-id'), colorFill('#ffffff')])
  const app = await start({ home, outputResolution: 1 / 6, env: { HESK_TEST_DEVICES: '1' } })
  await presentShow(app)
  await app.run(`for (const input of [
    { id: 'stage', kind: 'ndi', name: 'Stage', opts: { sourceName: 'MEMORY (Cam 1)' } },
    { id: 'desk', kind: 'webcam', name: 'Desk', opts: { deviceId: 'an-old-id', label: 'fake_device_0' } },
  ]) __editorStore.getState().addVideoInput(input)`)
  await openOutputList(app)
  await addOutput(app, 'NDI Output')
  await switchOutput(app, 'NDI output', 'armed')
  await closeOutputList(app)
  // Red on the left, blue on the right.
  await app.host(`__heskE2EDevices.ndi.createSender('Cam 1').then((sender) => {
    const pairs = Array.from({ length: 32 * 36 }, (_, at) => (at % 32 < 16 ? [90, 81, 240, 81] : [240, 41, 110, 41]))
    const frame = { xres: 64, yres: 36, lineStrideBytes: 128, fourCC: ${fourCCs.UYVY}, data: Uint8Array.from(pairs.flat()) }
    setInterval(() => sender.video(frame), 200).unref()
  })`)
  expect(await app.run('desktopAPI.liveInputs.ndi.browseStart()')).toMatchObject([{ senderName: 'Cam 1' }])

  const pixel = (x: number, y = 0.5) => app.host<number[]>(`${ownOutput}.pixel(${x}, ${y})`)
  const gets = (x: number, color: number[]) =>
    within(patience, async () => {
      if (isNear(await pixel(x), color, 8)) return true
      throw new Error(`It has ${(await pixel(x)).join()}`)
    })
  await app.tile(1)
  await gets(0.3, [255, 0, 0])
  await gets(0.7, [0, 0, 255])
  await within(patience, async () => (await statusOf(app, 'stage')) === 'live')
  await app.run(`__editorStore.getState().updateVideoInput('stage', { transform: { mirrorH: true } })`)
  await gets(0.3, [0, 0, 255])
  await keepPicture(app, 'live-ndi')

  await app.tile(2)
  // The browser's own camera: a wedge that turns on a green ground.
  await within(patience, async () => (await pixel(0.15))[1]! > 100)
  const seen = new Set<string>()
  await within(patience, async () => seen.add([await pixel(0.47, 0.45), await pixel(0.53, 0.55)].join()).size > 1)
  await app.tile(3)
  await within(patience, async () => (await statusOf(app, 'desk')) === 'offline')
  await within(patience, async () => (await app.host('__heskE2EDevices.ndi.receivers')) === 0)
})
