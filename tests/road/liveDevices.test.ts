import { gunzipSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { emptyFolder, keepPicture, start, within } from './driver/index.ts'
import {
  addOutput,
  choose,
  closeOutputList,
  colorFill,
  openOutputList,
  patience,
  presentShow,
  pressAll,
  putShow,
  shows,
  switchOutput,
  toneClip,
} from './driver/liveShow.ts'
import { isNear } from './driver/takes.ts'
import { startMakerService } from '../services/makerService.ts'

const probes = {
  ndi: '[...__heskE2EDevices.ndi.sources].find(([name]) => name.endsWith("(Hall)"))[1].probe',
  card: '[...__heskE2EDevices.card.outputs.values()][0].probe',
  camera: '__heskE2EDevices.camera.probe',
}

it('feeds NDI, a card and the camera, with alpha and sound', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  putShow(home, [colorFill('#c8641e', 0.5), toneClip(home)], { backgroundColor: 'transparent' })
  const bugs = await startMakerService({ '/report': { id: '7', reportDate: 'today' }, '/upload': {} })
  bugs.answers['/report/presign-recording'] = { url: `${bugs.address}/upload`, contentType: 'application/gzip' }
  const env = { HESK_TEST_DEVICES: '1', HESK_BUG_REPORT_ADDRESS: `${bugs.address}/report` }
  const app = await start({ home, outputResolution: 1 / 6, env })
  await presentShow(app)
  await openOutputList(app)
  await addOutput(app, 'NDI Output', 'Settings of NDI output', 'Transparent background', 'Source name')
  await app.key('Mod+A')
  await app.type('Hall')
  await app.key('Enter')
  await choose(app, 'Frame rate', '25')
  await switchOutput(app, 'NDI output', 'armed')
  await keepPicture(app, 'ndi-settings')
  await pressAll(app, 'Settings of NDI output')

  await addOutput(app, 'DeckLink (SDI)', 'Settings of DeckLink')
  await choose(app, 'Device', '(1)')
  await choose(app, 'Display mode', '360p25')
  await pressAll(app, 'Key + Fill', 'Frame counter')
  await switchOutput(app, 'DeckLink', 'armed')
  await shows(app, /FPS \d+ \/ 25[^]*KEY\+FILL/)
  await keepPicture(app, 'decklink-settings')
  await pressAll(app, 'Settings of DeckLink')

  await addOutput(app, 'Virtual Camera', 'Settings of Virtual Camera')
  await shows(app, 'Not installed')
  await switchOutput(app, 'Virtual Camera', 'armed')
  await pressAll(app, 'Install camera')
  await shows(app, 'Installed — now switch it on in System Settings')
  await keepPicture(app, 'camera-settings')
  await app.host('__heskE2EDevices.camera.approve()')
  await shows(app, 'frames sent')
  await pressAll(app, 'Diagram view')
  await keepPicture(app, 'diagram')
  await closeOutputList(app)

  const gets = (probe: string, place: string, color: number[]) =>
    within(patience, async () => {
      const pixel = await app.host<number[]>(`${probe}.pixel(${place})`)
      if (!isNear(pixel, color, 3)) throw new Error(`${probe} has ${pixel.join()}`)
      return true
    })
  await app.tile(1)
  await gets(probes.ndi, '0.5, 0.5', [200, 100, 30, 128])
  await gets(probes.ndi, '0.02, 0.5', [0, 0, 0, 0])
  await gets(probes.card, '0.5, 0.5', [100, 50, 15, 128])
  await gets(probes.camera, '0.5, 0.5', [100, 50, 15, 255])
  expect(await app.host(`${probes.ndi}.peak`)).toBe(0)
  await app.tile(2)
  for (const probe of [probes.ndi, probes.card])
    await within(patience, async () => (await app.host<number>(`${probe}.peak`)) > 0.4)
  await keepPicture(app, 'console')

  await pressAll(app, 'Help', 'Report a Bug…')
  await within(patience, () => app.has("Send the DeckLink output's diagnostics"))
  await app.type('The card skips')
  await keepPicture(app, 'bug-report')
  await app.press('Send')
  await shows(app, "with the output's diagnostics.")
  await app.key('Enter')
  const { summary } = JSON.parse(gunzipSync(bugs.callsTo('/upload')[0]!.bytes).toString()) as {
    summary: { frames: number; present: { presents: number } }
  }
  expect(bugs.callsTo('/report')[0]!.json).toMatchObject({ diagnostics: { summary, willUpload: true } })
  expect(Math.min(summary.frames, summary.present.presents)).toBeGreaterThan(0)
  await app.quit('Close all')
  expect(await app.processesLeft()).toEqual([])
})

it(
  'says what to install for a device that is not there, and moves a display output',
  { timeout: 600_000 },
  async () => {
    const app = await start({
      home: emptyFolder(),
      displays: ['1920x1080', '1280x720', '1280x720'],
      outputResolution: 1 / 6,
    })
    await within(patience, () => app.has('Untitled'))
    await openOutputList(app)
    await addOutput(app, 'NDI Output')
    await switchOutput(app, 'NDI output', 'error')
    await shows(app, 'Install the free NDI runtime')
    await addOutput(app, 'Virtual Camera', 'Settings of Virtual Camera', 'Install camera')
    await shows(app, 'modprobe v4l2loopback')
    await keepPicture(app, 'missing-devices')
    await pressAll(app, 'Settings of Virtual Camera')

    await addOutput(app, 'Display 2*')
    await pressAll(app, 'Display 2 — 1280×720')
    await within(patience, () => app.covers(2))
    await pressAll(app, 'Settings of Display 2*', 'Fullscreen')
    await choose(app, 'Display', 'Display 3')
    await keepPicture(app, 'display-settings')
    await pressAll(app, 'Display 3*')
    const isOff = `__editorStore.getState().ovcWorkspace.destinations.at(-1).status === 'not-armed'`
    await within(patience, async () => (await app.run<boolean>(isOff)) && !(await app.covers(2)))
    await pressAll(app, 'Display 3*')
    // Only one that is no kiosk has this title.
    const left = async () => (await app.page('Orvane Output')).run<number>('screenX')
    await expect.poll(left).toBeGreaterThanOrEqual(1920 + 1280)
  },
)
