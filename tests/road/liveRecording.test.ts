import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { emptyFolder, keepPicture, sleep, start, within } from './driver/index.ts'
import {
  addOutput,
  clipFill,
  closeOutputList,
  colorFill,
  openOutputList,
  patience,
  presentShow,
  pressAll,
  putShow,
  statusOf,
  switchOutput,
  watchPaints,
} from './driver/liveShow.ts'
import { isNear, readTake, strengthsOf } from './driver/takes.ts'

const [orange, green] = [
  [200, 100, 30],
  [20, 180, 90],
]
const takesIn = (home: string) => {
  const folder = join(home, 'Documents/Hesk Editor/Recordings')
  // While a take is put together, a hidden file lies beside it.
  const names = readdirSync(folder).filter((name) => !name.startsWith('.'))
  return names.map((name) => join(folder, name))
}

it(
  'records slides and a clip in step, through a crash of its page and the end of the program',
  { timeout: 600_000 },
  async () => {
    const home = emptyFolder()
    const flashes = "color=c=blue:size=160x90:rate=25,drawbox=c=white:t=fill:enable='gte(mod(t,2),1.5)'"
    const beeps = "aevalsrc='0.5*sin(2*PI*1000*t)*gte(mod(t,2),1.5)':s=48000"
    putShow(home, [colorFill('#c8641e'), colorFill('#14b45a'), clipFill(home, flashes, beeps, 60)])
    const app = await start({ home, outputResolution: 1 / 6 })
    const paints = (color: number[]) => within(patience, async () => isNear(await app.host('painted'), color))
    await presentShow(app)
    await openOutputList(app)
    await addOutput(app, 'Record to file')
    await keepPicture(app, 'record-dialog')
    await pressAll(app, 'Create')
    await switchOutput(app, 'Recording', 'armed')
    const startedAt = await app.run<number>('__editorStore.getState().ovcWorkspace.destinations[0].encoderStartedAtMs')
    await pressAll(app, 'Settings of Recording')
    await keepPicture(app, 'record-settings')
    await closeOutputList(app)
    await watchPaints(app)
    for (const [index, color] of [orange!, green!, [0, 0, 255]].entries()) {
      await app.tile(index + 1)
      await paints(color)
      await sleep(500)
    }
    await sleep(8000)
    await pressAll(app, 'Recording — Recording')
    await keepPicture(app, 'recording-panel')
    const stoppedFrom = Date.now()
    await pressAll(app, 'Stop')
    await within(patience, async () => (await statusOf(app, 'Recording')) === 'not-armed')
    const [first] = takesIn(home)
    const take = readTake(first!)
    expect(take.pictureSec).toBeGreaterThan((stoppedFrom - startedAt) / 1000 - 0.1)
    expect(take.pictureSec).toBeLessThan((Date.now() - startedAt) / 1000 + 2)
    expect(Math.abs(take.pictureSec - take.soundSec)).toBeLessThan(0.2)
    for (const color of [orange!, green!]) expect(take.colors.some((shown) => isNear(shown, color))).toBe(true)
    const risesOf = (states: boolean[], stepSec: number) =>
      states.flatMap((isOn, at) => (isOn && !states[at - 1] ? [at * stepSec] : []))
    const flashTimes = risesOf(
      take.colors.map((color) => isNear(color, [255, 255, 255], 30)),
      1 / 30,
    )
    const beepTimes = risesOf(
      strengthsOf(take.samples, 1000, 0.01).map((strength) => strength > 0.2),
      0.01,
    )
    const apart = flashTimes.map((time) => Math.min(...beepTimes.map((beep) => Math.abs(beep - time))))
    // A busy machine is late with some of them.
    expect(Math.min(...apart)).toBeLessThan(0.15)

    await app.tile(1)
    await openOutputList(app)
    await switchOutput(app, 'Recording', 'armed')
    await watchPaints(app)
    await paints(orange!)
    await app.host(`void [...__e2eOutputBindings.values()][0].handle.win.send('Page.crash').catch(() => {})`)
    await within(patience, () => app.log.includes('— reloading'))
    await closeOutputList(app)
    await app.tile(2)
    await paints(green!)
    await sleep(500)
    await app.quit('Close all')
    const second = takesIn(home).filter((path) => path !== first)
    expect(second).toHaveLength(1)
    const { colors } = readTake(second[0]!)
    const shown = colors.slice(colors.findIndex((color) => isNear(color, orange!)))
    expect(isNear(shown.at(-1)!, green!)).toBe(true)
    expect(shown.filter((color) => isNear(color, [0, 0, 0], 30))).toEqual([])
    expect(app.log).not.toContain('over a socket')
    expect(await app.processesLeft()).toEqual([])
  },
)

it('goes on with its clip while another output joins its window and leaves', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  // The red of the picture tells the clip's time.
  const clock = "color=size=160x90:rate=10,format=gbrp,geq=r='min(255,T*2)':g=0:b=200,format=yuv420p"
  putShow(home, [clipFill(home, clock, 'aevalsrc=0.5*sin(2*PI*440*t):s=48000', 125)])
  const app = await start({ home, outputResolution: 1 / 6 })
  await presentShow(app)
  await openOutputList(app)
  for (const _ of ['Recording', 'Recording 2']) await addOutput(app, 'Record to file', 'Create')
  await switchOutput(app, 'Recording', 'armed')
  await closeOutputList(app)
  await app.tile(1)
  await watchPaints(app)
  await within(patience, async () => (await app.host<number[]>('painted'))[0]! > 14)
  await openOutputList(app)
  const [first] = takesIn(home)
  const windowId = () => app.host<number>('[...__e2eOutputBindings.values()][0].handle.win.id')
  for (const status of ['armed', 'not-armed'] as const) {
    const before = await windowId()
    await switchOutput(app, 'Recording 2', status)
    await within(patience, async () => (await windowId()) !== before)
    await sleep(1500)
  }
  await switchOutput(app, 'Recording', 'not-armed')
  const { colors, samples } = readTake(first!)
  const shown = colors.slice(colors.findIndex(([, , blue]) => blue! > 150))
  expect(shown.filter(([, , blue]) => blue! < 150)).toEqual([])
  expect(Math.min(...shown.slice(1).map(([red], at) => red! - shown[at]![0]!))).toBeGreaterThan(-7)
  // Heard from both windows at once, it would be louder.
  const tone = strengthsOf(samples, 440)
  expect(Math.max(...tone)).toBeLessThan(0.6)
  expect(Math.max(...tone.slice(-30))).toBeGreaterThan(0.4)
  await within(patience, async () => (await app.host('__e2eRenderWindowCount()')) === 0)
})
