import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createMotionFillProps } from '../../src/fills/fillMenu.ts'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createMotionRecipe } from '../../src/fills/generators/registry.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { emptyFolder } from '../road/driver/files.ts'
import { presentFromLibrary, putSlidesInLibrary } from '../road/driver/library.ts'
import {
  addOutput,
  clipFill,
  closeOutputList,
  openOutputList,
  pressAll,
  switchOutput,
} from '../road/driver/liveShow.ts'
import type { Page } from '../road/driver/page.ts'
import { familyOf } from '../road/driver/processes.ts'
import { Program } from '../road/driver/program.ts'
import { isNear, readTake, strengthsOf } from '../road/driver/takes.ts'
import { sleep, within } from '../road/driver/within.ts'
import { ownMemoryOf } from './runningProgram.ts'

// A long service: some ten minutes. HESK_BENCH_CHANGES=60 makes it short.
const changes = Number(process.env.HESK_BENCH_CHANGES ?? 1000)
const changeEveryMs = 500
const displays = ['1920x1080', '1280x720', '1280x720']
const generators = ['paper.swirl', 'aurora', 'rain', 'paper.god-rays', 'bokeh']

const home = emptyFolder()
const slideOf = (fill: Fill, at: number) => {
  const ground = {
    ...createShapeLayer(0, 0, 'rect'),
    width: 1920,
    height: 1080,
    shape: { type: 'rect', fills: [fill] },
  }
  const words = createTextLayer(160, 300, `Amazing grace, how sweet\nthe sound ${at}`)
  return [ground, { ...words, width: 1600, height: 400, zIndex: 1, text: { ...words.text!, fontSize: 120 } }]
}
const clip = (at: number) =>
  clipFill(home, `testsrc2=size=320x180:rate=25,hue=h=${at * 70}`, `sine=frequency=${300 + at * 100}:r=48000`, 8)
const moving = (id: string) => createFill('video', createMotionFillProps(createMotionRecipe(id)!))
const flashes = clipFill(
  home,
  "color=c=blue:size=160x90:rate=30,drawbox=c=white:t=fill:enable='gte(mod(t,2),1.5)'",
  "aevalsrc='0.5*sin(2*PI*1000*t)*gte(mod(t,2),1.5)':s=48000",
  30,
)
const contents = [
  ...generators.flatMap((id, at) => [slideOf(clip(at), 2 * at), slideOf(moving(id), 2 * at + 1)]),
  slideOf(flashes, 10),
]
putSlidesInLibrary(home, 'Show', contents, {
  presentationSettings: { defaultTransition: { type: 'dissolve', durationMs: 200, params: { easing: 'linear' } } },
})

/** What a process of the program is for; the browser gives each its type. */
function roleOf(pid: number): string {
  try {
    const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
    return /--type=([\w-]+)/.exec(command)?.[1] ?? /ffmpeg|chrom\w*/.exec(command)?.[0] ?? 'host'
  } catch {
    return 'ended'
  }
}
/** In MB. What the last changes left behind is cleared up first: the rest is held. */
async function readMemory(hostPid: number, pages: Page[]): Promise<Record<string, number>> {
  for (const page of pages) await page.send('HeapProfiler.collectGarbage')
  await sleep(3000)
  const memory: Record<string, number> = { all: 0 }
  for (const pid of familyOf(hostPid)) {
    const mb = ownMemoryOf([pid])
    memory[roleOf(pid)] = (memory[roleOf(pid)] ?? 0) + mb
    memory.all! += mb
  }
  return Object.fromEntries(Object.entries(memory).map(([role, mb]) => [role, Math.round(mb)]))
}

/** A page that moves is due 60 times a second. */
const countInPage = `{
  const counted = (globalThis.benchFrames = { all: 0, late: 0 })
  let last = performance.now()
  const next = (now) => {
    counted.all++
    if (now - last > 1500 / 60) counted.late++
    last = now
    requestAnimationFrame(next)
  }
  requestAnimationFrame(next)
  0
}`
/** Every slide moves: where the last picture has to stand in, a frame was late. */
const countInHost = `{
  const counted = (globalThis.benchFrames = { all: 0, late: 0 })
  const recording = [...__e2eOutputBindings.values()].find(({ handle }) => handle.osrFrameRate())
  recording.handle.addSink(({ repeat }) => {
    counted.all++
    if (repeat) counted.late++
  })
  0
}`
type Frames = { all: number; late: number }

/** From the flashes and beeps at a take's end: by how much the picture comes after the sound. */
function readOffset(path: string): number {
  const take = readTake(path)
  const risesOf = (states: boolean[], stepSec: number) =>
    states.flatMap((isOn, at) => (isOn && !states[at - 1] ? [at * stepSec] : []))
  const from = take.pictureSec - flashesMs / 1000
  const flashTimes = risesOf(
    take.colors.map((color) => isNear(color, [255, 255, 255], 30)),
    1 / 30,
  ).filter((time) => time > from)
  const beepTimes = risesOf(
    strengthsOf(take.samples, 1000, 0.01).map((strength) => strength > 0.2),
    0.01,
  )
  const apart = flashTimes.map(
    (flash) =>
      flash - beepTimes.reduce((one, other) => (Math.abs(other - flash) < Math.abs(one - flash) ? other : one)),
  )
  console.log(
    `the recording has ${take.pictureSec.toFixed(2)} s of picture and ${take.soundSec.toFixed(2)} s of sound; picture after sound at each flash: ${apart.map((sec) => `${Math.round(sec * 1000)} ms`).join(', ')}`,
  )
  return apart.toSorted((a, b) => a - b)[Math.floor(apart.length / 2)]!
}
const flashesMs = 15_000

// Three windows that move all the time are drawn in software here: small ones leave the most time for the rest.
const app = await Program.start({ home, displays, outputResolution: 1 / 6 })
try {
  await presentFromLibrary(app, 'Show')
  await openOutputList(app)
  for (const display of [2, 3]) await addOutput(app, `Display ${display}*`)
  await addOutput(app, 'Record to file', 'Create')
  for (const display of [2, 3]) {
    await pressAll(app, `Display ${display} — ${displays[display - 1]!.replace('x', '×')}`)
    await within(60, () => app.covers(display))
  }
  await switchOutput(app, 'Recording', 'armed')
  await closeOutputList(app)
  await app.tile(1)
  const pages = [(await app.pageCovering(2))!, (await app.pageCovering(3))!]
  const recorded = await app.page('Orvane Output (off-screen)')
  await sleep(5000)

  const hostPid = await app.host<number>('process.pid')
  const memory: Record<string, Record<string, number>> = {}
  // Each time on the same slide.
  const lookAt = async (moment: string) => {
    await app.tile(1)
    await sleep(2000)
    memory[moment] = await readMemory(hostPid, [app, ...pages, recorded])
    console.log(`${moment}: ${memory[moment].all} MB`)
  }
  const slideCount = contents.length - 1
  const change = async (from: number, to: number) => {
    const startedAt = performance.now()
    for (let at = from; at < to; at++) {
      if (at % slideCount) await app.key('ArrowRight')
      else await app.tile(1)
      await sleep(Math.max(0, startedAt + (at - from + 1) * changeEveryMs - performance.now()))
    }
  }

  // The first round loads what all others use again.
  await change(0, slideCount)
  await lookAt('start')
  await app.host(countInHost)
  for (const page of pages) await page.run(countInPage)
  await change(0, changes / 2)
  await lookAt('middle')
  await change(changes / 2, changes)
  await lookAt('end')
  const frames = [
    ...(await Promise.all(pages.map((page) => page.run<Frames>('benchFrames')))),
    await app.host<Frames>('benchFrames'),
  ]
  await app.tile(contents.length)
  await sleep(flashesMs)
  await openOutputList(app)
  await switchOutput(app, 'Recording', 'not-armed')

  console.log(`${changes} slide changes on two displays, with a running recording`)
  console.table(memory)
  for (const [at, name] of ['display 2', 'display 3', 'the recording'].entries())
    console.log(`late frames of ${name}: ${frames[at]!.late} of ${frames[at]!.all}`)
  console.log(`memory at the end: ${(memory.end!.all! / memory.middle!.all!).toFixed(2)} times the middle (hold 1.1)`)
  const takes = join(home, 'Documents/Hesk Editor/Recordings')
  const offset = readOffset(
    join(
      takes,
      readdirSync(takes).find((name) => !name.startsWith('.'))!,
    ),
  )
  console.log(`picture and sound are ${Math.abs(offset).toFixed(2)} s apart at the end (hold 0.1)`)
} finally {
  app.killHard()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
}
