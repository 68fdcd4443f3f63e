import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { createChromiumShell } from '../../host/shell/chromiumShell.ts'
import { createMosaicPools } from '../../host/orvane/mosaicWindows.ts'
import type { AddressHandler, Shell } from '../../host/shell/shell.ts'
import { root } from '../../scripts/prepare.mjs'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { buildPaintPage } from '../shell/paintPage.ts'

const hd = { width: 1920, height: 1080 }

/** `begin` starts the painting, and gets what to call with every frame. */
async function measure(
  name: string,
  pages: string | AddressHandler,
  begin: (shell: Shell, count: () => void) => Promise<void>,
) {
  const userDataFolder = mkdtempSync(join(tmpdir(), 'hesk-bench-'))
  const shell = await createChromiumShell({ userDataFolder, pages, headless: true })
  let frames = 0
  await begin(shell, () => frames++)
  await wait(5000)
  const before = { frames, cpu: process.cpuUsage(), at: performance.now() }
  await wait(5000)
  const { user, system } = process.cpuUsage(before.cpu)
  const count = frames - before.frames
  const rate = (count * 1000) / (performance.now() - before.at)
  console.log(
    `${name}: ${rate.toFixed(0)} frames/s, ${((user + system) / 1000 / count).toFixed(1)} ms of the host's CPU a frame`,
  )
  await shell.end()
  rmSync(userDataFolder, { recursive: true, force: true, maxRetries: 5 })
}

await measure(
  'the frame road alone at 1080p (hold: 120 frames/s, 3 ms)',
  await buildPaintPage(),
  async (shell, count) => {
    const win = await shell.open({ url: 'about:blank', offscreen: true, bounds: { width: 320, height: 180 } })
    await win.paints({ ...hd, fps: 1000 }, count)
    await win.load(`${shell.ownOrigin}/#moving`)
  },
)

await measure('an output at 1080p60 that draws every frame', join(root, '.build/pages'), async (shell, count) => {
  const acquire = createMosaicPools({
    createWindow: () => shell.open({ url: 'about:blank', offscreen: true, bounds: { width: 320, height: 180 } }),
    loadWindow: (win, params) => win.load(`${shell.ownOrigin}/#orvane-mosaic?${new URLSearchParams(params)}`),
  })
  // Its frame counter keeps it drawing.
  const output = await acquire({ renderKey: 'bench', diagnostic: true })({ ...hd, fps: 60 })
  output.addSink(({ repeat }) => repeat || count())
  const layers = [{ ...createShapeLayer(0, 0, 'rect'), ...hd }, createTextLayer(200, 400, 'Amazing grace')]
  const cut = { preset: 'cut', durationMs: 0 }
  const ground = { backgroundColor: null, backgroundEnabled: false, backgroundUrl: null }
  await wait(3000)
  output.sendSlidePayload!({
    renderState: { layers, ...hd, ...ground, slideKey: 'one', motion: cut, backgroundMotion: cut },
  })
})
