import { copyFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { root } from '../../scripts/prepare.mjs'
import { emptyFolder, start, within } from './driver/index.ts'

interface FanOutStats {
  hubPaints: number
  outputs: { sent: number; skipped: number }[]
}

test('a driver reaches into the host, counts frames and lets pages play remote guests', async () => {
  const home = emptyFolder()
  // Pages may load media from a folder of this name, wherever it lies.
  const video = join(home, 'assets/video.webm')
  mkdirSync(join(home, 'assets'))
  copyFileSync(join(root, 'public/test-video.webm'), video)
  const app = await start({ home, outputResolution: 1 / 3 })
  const relay = 'desktopAPI.guests.testRelay'
  await app.run(`Promise.all([${relay}.openGuest('S1/2'), ${relay}.openOutput('S1', '2')])`)
  const output = await app.page('Output of guest S1/2')
  const colour = `[...document.querySelector('canvas').getContext('2d').getImageData(2, 2, 1, 1).data]`
  await within(30, async () => (await output.run<number[]>(colour))[3] === 255)
  await app.run(`${relay}.closeHarness()`)
  await expect.poll(() => app.windows()).toHaveLength(1)

  const fanOut = '__heskE2EGuestHubSpike'
  await app.host(`(async () => {
    await ${fanOut}.armOutputs(2, 320, 180)
    await ${fanOut}.startHub(320, 180, 30, ${JSON.stringify(video)})
  })()`)
  const stats = () => app.host<FanOutStats>(`${fanOut}.getStats()`)
  await within(40, async () => (await stats()).outputs.every(({ sent }) => sent >= 3))
  expect(await app.host<{ outputs: number[] }>(`${fanOut}.getPids()`)).toMatchObject({
    outputs: [expect.any(Number), expect.any(Number)],
  })
  await app.host(`${fanOut}.stopAll()`)

  await app.run(`desktopAPI.orvanePopout.open('hall', { width: 640, height: 360 })`)
  const probe = '__heskE2ERenderWindow'
  expect(await app.host(`${probe}.attachSamplingSink('a', 'orvane-popout', [0, 0, 1, 1])`)).toBe(true)
  await within(30, async () => (await app.host<unknown[]>(`${probe}.readSamples('a')`)).length > 0)
  expect(await app.host(`[__e2eRenderWindowCount(), Array.from(__e2eOutputBindings.keys())]`)).toEqual([1, ['hall']])
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})
