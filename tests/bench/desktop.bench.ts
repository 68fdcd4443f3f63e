import { execFileSync, spawn } from 'node:child_process'
import { copyFileSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createFill } from '../../src/fills/createFill.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { root } from '../../scripts/prepare.mjs'
import { emptyFolder } from '../road/driver/files.ts'
import { presentFromLibrary, putSlidesInLibrary } from '../road/driver/library.ts'
import { familyOf, killAll } from '../road/driver/processes.ts'
import { sleep, within } from '../road/driver/within.ts'
import { measureProgram, memoryOf, type RunningProgram } from './runningProgram.ts'
import { openXScreen } from './xScreen.ts'

// Needs an X desktop with a second display to the right of the first: DISPLAY=:1 npm run bench -- desktop
const monitors = process.env.DISPLAY ? execFileSync('xrandr', { encoding: 'utf8' }) : ''
const second = [...monitors.matchAll(/(\d+)x(\d+)\+([1-9]\d*)\+0/g)][0]?.slice(1).map(Number)
if (!second) {
  console.log('not measured: there is no X desktop with a second display')
  process.exit()
}
const [width, height, left] = second as [number, number, number]
const presses = Number(process.env.HESK_BENCH_PRESSES ?? 15)
const screen = openXScreen()
const seen = () => screen.pixelAt(left + 40, height - 40)
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

const media = emptyFolder()
const photos = ['0x200810', '0xe8f0ff'].map((color, at) => {
  const path = join(media, `photo${at}.jpg`)
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    `color=${color}:size=1920x1080,noise=alls=20`,
    '-frames:v',
    '1',
    path,
  ])
  return path
})

/** What one pixel of the second display does after each key press. */
async function watchChanges(durationMs: number) {
  const changes: number[][] = []
  for (let press = 0; press < presses; press++) {
    const times: number[] = []
    let last = seen()
    const pressedAt = performance.now()
    screen.pressRight()
    while (performance.now() - pressedAt < Math.max(durationMs, times.at(-1) ?? 2500) + 600) {
      await sleep(1)
      const now = seen()
      if (now !== last) times.push(performance.now() - pressedAt)
      last = now
    }
    changes.push(times)
  }
  const of = (read: (times: number[]) => number | undefined) =>
    Math.round(median(changes.map((times) => read(times) ?? Infinity)))
  return { firstMs: of((times) => times[0]), lastMs: of((times) => times.at(-1)), frames: of((times) => times.length) }
}

const cpuTicks = (pids: number[]) =>
  pids.reduce((sum, pid) => {
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ')
    return sum + Number(fields[11]) + Number(fields[12])
  }, 0)

async function atRest(pid: number) {
  await sleep(8000)
  const pids = familyOf(pid)
  const before = cpuTicks(pids)
  await sleep(10_000)
  return { idlePercent: (cpuTicks(pids) - before) / 10, memoryMb: Math.round(memoryOf(pids)) }
}

async function measureBarePage(env: Record<string, string>, durationMs: number) {
  const folder = emptyFolder()
  const given = [folder, left, width, height, durationMs, ...photos].map(String)
  const child = spawn('tsx', ['tests/bench/bareShow.ts', ...given], {
    cwd: root,
    stdio: 'ignore',
    env: { ...process.env, ...env },
  })
  try {
    const desk = seen()
    await within(60, () => seen() !== desk && seen() !== 0)
    await sleep(1500)
    return await watchChanges(durationMs)
  } finally {
    killAll(familyOf(child.pid!))
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    await sleep(500)
  }
}

function writeShow(home: string, durationMs: number): void {
  const assets = join(home, 'Documents/Hesk Editor/Library/assets')
  mkdirSync(assets, { recursive: true })
  photos.forEach((path, at) => copyFileSync(path, join(assets, `photo${at}.jpg`)))
  const slides = Array.from({ length: presses + 2 }, (_, at) => {
    const image = { src: `../assets/photo${at % 2}.jpg`, fit: 'cover' }
    const photo = {
      ...createShapeLayer(0, 0, 'rect'),
      width: 1920,
      height: 1080,
      shape: { type: 'rect', fills: [createFill('image', { image })] },
    }
    const words = createTextLayer(160, 300, `Amazing grace, how sweet\nthe sound ${at}`)
    return [photo, { ...words, width: 1600, height: 400, zIndex: 1, text: { ...words.text!, fontSize: 120 } }]
  })
  const defaultTransition = { type: durationMs ? 'dissolve' : 'cut', durationMs, params: { easing: 'linear' } }
  putSlidesInLibrary(home, 'Show', slides, { presentationSettings: { defaultTransition } })
}

async function goOnAir({ editor }: RunningProgram): Promise<void> {
  const press = (name: string) => within(60, () => editor.has(name)).then(() => editor.press(name))
  await press('No, thanks')
  await within(20, async () => !(await editor.has('No, thanks')))
  await presentFromLibrary(editor, 'Show')
  for (const name of ['Outputs', `Display 2 — ${width}×${height}`]) await press(name)
  await sleep(3000)
  await editor.key('Escape')
  await editor.pressTest('ovc-slide-tile', 1)
  await within(60, () => seen() !== 0)
  await editor.send('Page.bringToFront')
  // The tiles' pictures are drawn by now.
  await sleep(8000)
}

const machines = { 'as it starts': {}, 'without WebGL': { LIBGL_DRIVERS_PATH: '/nowhere' } }
for (const [machine, env] of Object.entries(machines))
  for (const durationMs of [0, 1000]) {
    const bare = await measureBarePage(env, durationMs)
    const prepare = (home: string) => writeShow(home, durationMs)
    await measureProgram(
      env,
      async (program) => {
        await goOnAir(program)
        const ours = await watchChanges(durationMs)
        console.log(
          `\n${machine}: ${/\[output:\w+\] \[RenderEngine\] .* (draws with .*\))  /.exec(program.log())?.[1]}`,
        )
        console.table({ 'bare page': bare, ours: { ...ours, ...(durationMs && (await atRest(program.pid))) } })
        if (durationMs)
          console.log(
            `a dissolve shows ${(ours.frames / bare.frames).toFixed(2)} of the bare page's frames (hold 0.85)`,
          )
        else
          console.log(`a cut takes ${(ours.firstMs / bare.firstMs).toFixed(1)} times the bare page (hold 4, and 45 ms)`)
      },
      prepare,
    )
  }
rmSync(media, { recursive: true })
