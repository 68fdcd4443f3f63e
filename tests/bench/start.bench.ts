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
  memoryMb: number
}
const rounds = 5
const barePage = join(root, '.build/bench/barePage.js')

/** When something first showed, on the clock that the host's start was read from. */
const firstPaint = `(() => {
  const paint = performance.getEntriesByName('first-contentful-paint')[0]
  return paint && performance.timeOrigin + paint.startTime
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
      env: { ...process.env, HESK_RUN_MODE: 'test', HESK_E2E_SHOW: '1', HESK_SCREENS: '{0,0 1920x1080}' },
    },
  )
  try {
    const link = await BrowserLink.open(join(folder, 'browser'), () => child.exitCode === null)
    let paintedAt: number | null = null
    await within(20, async () => {
      const { targetInfos } = await link.send<{ targetInfos: { targetId: string; url: string }[] }>('Target.getTargets')
      const target = targetInfos.find(({ url }) => url.startsWith('http://hesk.localhost/'))
      if (!target) return false
      const page = await Page.attach(link, target.targetId)
      return within(10, async () => (paintedAt = await page.run<number | null>(firstPaint))).then(() => true)
    })
    await new Promise((resolve) => setTimeout(resolve, 1000))
    const figures = { paintedMs: paintedAt! - startedAt, memoryMb: memoryOf(familyOf(child.pid!)) }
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
  bare.push(await startOnce([barePage, 'FOLDER']))
  editor.push(await startOnce(['scripts/run.mjs', 'start', '--user-data-dir=FOLDER']))
}
const show = (name: string, figures: Figures[]) => {
  const [painted, memory] = [figures.map((each) => each.paintedMs), figures.map((each) => each.memoryMb)].map(median)
  console.log(`${name.padEnd(12)} painted after ${Math.round(painted!)} ms, memory ${Math.round(memory!)} MB`)
  return painted!
}
const ratio = 1 / (show('bare page', bare) / show('editor', editor))
console.log(`the editor takes ${ratio.toFixed(2)} times as long as a bare page (hold 1.3)`)
