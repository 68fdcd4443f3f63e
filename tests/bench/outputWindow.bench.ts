import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { root } from '../../scripts/prepare.mjs'
import { cutTransition } from '../../src/motion/resolved.ts'
import { BrowserLink } from '../road/driver/browserLink.ts'
import { placeDisplays, screenInfo } from '../road/driver/displays.ts'
import { emptyFolder } from '../road/driver/files.ts'
import { Page } from '../road/driver/page.ts'
import { familyOf, killAll } from '../road/driver/processes.ts'
import { within } from '../road/driver/within.ts'

const rounds = 5
const white = {
  layers: [],
  backgroundColor: '#ffffff',
  backgroundEnabled: true,
  backgroundUrl: null,
  width: 1920,
  height: 1080,
  slideKey: 'bench:white',
  motion: cutTransition,
  backgroundMotion: cutTransition,
}

async function pageAt(link: BrowserLink, isWanted: (url: string) => boolean): Promise<Page> {
  let page: Page | null = null
  await within(30, async () => {
    const { targetInfos } = await link.send<{ targetInfos: { targetId: string; url: string }[] }>('Target.getTargets')
    const target = targetInfos.find(({ url }) => isWanted(url))
    if (target) page = await Page.attach(link, target.targetId)
    return target
  })
  return page!
}

/** From the wish for an output to its first picture, as somebody before the display sees it. */
async function openOnce(link: BrowserLink, editor: Page, id: string): Promise<number> {
  const askedAt = performance.now()
  const shown = editor.run(`(async () => {
    const outputs = desktopAPI.orvanePopout
    const { id } = (await outputs.listDisplays()).find(({ hasEditorWindow }) => !hasEditorWindow)
    await outputs.open('${id}', { displayId: id, fullscreen: true })
    await outputs.postSlide('${id}', { slideId: 'white', renderState: ${JSON.stringify(white)} })
  })()`)
  const output = await pageAt(link, (url) => url.includes(`destinationId=${id}`))
  await shown
  await within(30, async () => (await output.picture()).brightness() > 0.9)
  const tookMs = performance.now() - askedAt
  await editor.run(`desktopAPI.orvanePopout.close('${id}')`)
  return tookMs
}

const folder = emptyFolder()
const HESK_SCREENS = screenInfo(placeDisplays(['1920x1080', '1280x720']))
const child = spawn(process.execPath, ['scripts/run.mjs', 'start', `--user-data-dir=${folder}`], {
  cwd: root,
  stdio: 'ignore',
  env: { ...process.env, HESK_RUN_MODE: 'test', HESK_E2E_SHOW: '1', HESK_SCREENS, HESK_OUTPUT_RESOLUTION: '0.33' },
})
try {
  const link = await BrowserLink.open(join(folder, 'browser'), () => child.exitCode === null)
  const editor = await pageAt(link, (url) => url.startsWith('http://hesk.localhost/'))
  await within(30, () => editor.run('globalThis.desktopAPI !== undefined'))
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await openOnce(link, editor, `bench-${round}`))
  const sorted = times.toSorted((a, b) => a - b).map(Math.round)
  console.log(
    `output asked for to picture on the display: ${sorted[Math.floor(rounds / 2)]} ms, at most ${sorted.at(-1)} ms (hold 1500)`,
  )
  link.close()
} finally {
  killAll(familyOf(child.pid!))
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
