import { spawn } from 'node:child_process'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { root } from '../../scripts/prepare.mjs'
import { BrowserLink } from '../road/driver/browserLink.ts'
import { placeDisplays, screenInfo } from '../road/driver/displays.ts'
import { emptyFolder } from '../road/driver/files.ts'
import { Page } from '../road/driver/page.ts'
import { familyOf, killAll } from '../road/driver/processes.ts'
import { within } from '../road/driver/within.ts'

export async function pageAt(link: BrowserLink, isWanted: (url: string) => boolean): Promise<Page> {
  let page: Page | null = null
  await within(30, async () => {
    const { targetInfos } = await link.send<{ targetInfos: { targetId: string; url: string }[] }>('Target.getTargets')
    const target = targetInfos.find(({ url }) => isWanted(url))
    if (target) page = await Page.attach(link, target.targetId)
    return target
  })
  return page!
}

/** Measures the real program, started with nothing of its own, and ends it. */
export async function withProgram(
  { displays }: { displays: string[] },
  measure: (link: BrowserLink, editor: Page) => Promise<void>,
): Promise<void> {
  const folder = emptyFolder()
  const HESK_SCREENS = screenInfo(placeDisplays(displays))
  const child = spawn(process.execPath, ['scripts/run.mjs', 'start', `--user-data-dir=${folder}`], {
    cwd: root,
    stdio: 'ignore',
    env: {
      ...process.env,
      HOME: folder,
      HESK_RUN_MODE: 'test',
      HESK_E2E_SHOW: '1',
      HESK_SCREENS,
      HESK_OUTPUT_RESOLUTION: '0.33',
    },
  })
  try {
    const link = await BrowserLink.open(join(folder, 'browser'), () => child.exitCode === null)
    const editor = await pageAt(link, (url) => url.startsWith('http://hesk.localhost/'))
    await within(30, () => editor.run('globalThis.desktopAPI !== undefined'))
    await measure(link, editor)
    link.close()
  } finally {
    killAll(familyOf(child.pid!))
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
