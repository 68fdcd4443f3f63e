import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'
import { root } from '../../scripts/prepare.mjs'
import { BrowserLink } from '../road/driver/browserLink.ts'
import { emptyFolder } from '../road/driver/files.ts'
import { Page } from '../road/driver/page.ts'
import { familyOf, killAll } from '../road/driver/processes.ts'
import { within } from '../road/driver/within.ts'
import { memoryOf } from './runningProgram.ts'

interface Figures {
  paintedMs: number
  readyMs: number
  memoryMb: number
}
const rounds = 5
const bareScript = join(root, '.build/bench/barePage.js')

/**
 * When the window first showed something, and when it showed what answers a person, on the clock that the host's start
 * was read from. The editor's page comes with a picture of its bar; its first screen is there when its heading is.
 */
const paints = `(async () => {
  const entries = await new Promise((resolve) => {
    new PerformanceObserver((list) => resolve(list.getEntries())).observe({ type: 'largest-contentful-paint', buffered: true })
    setTimeout(resolve, 200, [])
  })
  const ready = entries.find(({ element }) => element?.matches('h1'))
  const painted = performance.getEntriesByName('first-contentful-paint')[0]
  return ready && painted && [painted, ready].map(({ startTime }) => performance.timeOrigin + startTime)
})()`

async function startOnce(script: string[]): Promise<Figures> {
  const folder = emptyFolder()
  const startedAt = Date.now()
  const child = spawn(
    process.execPath,
    script.map((part) => part.replace('FOLDER', folder)),
    {
      cwd: root,
      stdio: 'ignore',
      env: {
        ...process.env,
        // Else every start would find the project that the first one made in the person's own folder.
        HOME: folder,
        HESK_RUN_MODE: 'test',
        HESK_E2E_SHOW: '1',
        HESK_SCREENS: '{0,0 1920x1080}',
      },
    },
  )
  try {
    const link = await BrowserLink.open(join(folder, 'browser'), () => child.exitCode === null)
    let paintedAt: [window: number, ready: number] | null = null
    await within(20, async () => {
      const { targetInfos } = await link.send<{ targetInfos: { targetId: string; url: string }[] }>('Target.getTargets')
      const target = targetInfos.find(({ url }) => url.startsWith('http://hesk.localhost/'))
      if (!target) return false
      const page = await Page.attach(link, target.targetId)
      return within(10, async () => (paintedAt = await page.run<[number, number] | null>(paints))).then(() => true)
    })
    await new Promise((resolve) => setTimeout(resolve, 1000))
    const [paintedMs, readyMs] = paintedAt!.map((at) => at - startedAt) as [number, number]
    const figures = { paintedMs, readyMs, memoryMb: memoryOf(familyOf(child.pid!)) }
    link.close()
    return figures
  } finally {
    killAll(familyOf(child.pid!))
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!

await build({
  root,
  configFile: false,
  logLevel: 'warn',
  ssr: { external: true },
  build: {
    ssr: true,
    outDir: join(root, '.build/bench'),
    rolldownOptions: { input: join(root, 'tests/bench/barePage.ts'), output: { entryFileNames: '[name].js' } },
  },
})
const bare: Figures[] = []
const editor: Figures[] = []
// In turns, so that whatever else the machine does falls on both.
for (let round = 0; round < rounds; round++) {
  bare.push(await startOnce([bareScript, 'FOLDER']))
  editor.push(await startOnce(['scripts/run.mjs', 'start', '--user-data-dir=FOLDER']))
}
const medians = (figures: Figures[]): Figures => ({
  paintedMs: median(figures.map((each) => each.paintedMs)),
  readyMs: median(figures.map((each) => each.readyMs)),
  memoryMb: median(figures.map((each) => each.memoryMb)),
})
const [barePage, editorPage] = [medians(bare), medians(editor)]
for (const [name, { paintedMs, readyMs, memoryMb }] of Object.entries({ 'bare page': barePage, editor: editorPage })) {
  const times = `painted after ${Math.round(paintedMs)} ms, ready after ${Math.round(readyMs)} ms`
  console.log(`${name.padEnd(12)} ${times}, memory ${Math.round(memoryMb)} MB`)
}
const ratio = (ms: number) => (ms / barePage.paintedMs).toFixed(2)
console.log(`the editor's window is painted after ${ratio(editorPage.paintedMs)} times a bare page (hold 1.3)`)
console.log(`the editor is ready to use after ${ratio(editorPage.readyMs)} times a bare page (hold 1.3)`)
