import { spawn } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { root } from '../../scripts/prepare.mjs'
import { BrowserLink } from '../road/driver/browserLink.ts'
import { emptyFolder } from '../road/driver/files.ts'
import { Page } from '../road/driver/page.ts'
import { familyOf, killAll } from '../road/driver/processes.ts'
import { within } from '../road/driver/within.ts'

export interface RunningProgram {
  editor: Page
  /** The person's home and the program's own data. */
  folder: string
  pageAt: (isWanted: (url: string) => boolean) => Promise<Page>
  memoryMb: () => number
  pid: number
  log: () => string
}

const smapsOf = (pid: number, kind: string): number => {
  try {
    const text = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8')
    return Number(new RegExp(`^${kind}:\\s+(\\d+)`, 'm').exec(text)?.[1] ?? 0) / 1024
  } catch {
    return 0
  }
}
const sumOf = (pids: number[], ...kinds: string[]) =>
  pids.reduce((sum, pid) => sum + kinds.reduce((all, kind) => all + smapsOf(pid, kind), 0), 0)

/** In MB. Memory that several processes share is divided among them. Only Linux tells. */
export const memoryOf = (pids: number[]): number => sumOf(pids, 'Pss')
/** Without the pages of files, which the system drops and reads again as it likes. */
export const ownMemoryOf = (pids: number[]): number => sumOf(pids, 'Pss_Anon', 'Pss_Shmem')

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

/** Starts the program with a home of its own for as long as the measuring takes. */
export async function measureProgram(
  env: Record<string, string>,
  measure: (program: RunningProgram) => Promise<void>,
  prepareHome: (folder: string) => void = () => {},
): Promise<void> {
  const folder = emptyFolder()
  prepareHome(folder)
  const child = spawn(process.execPath, ['scripts/run.mjs', 'start', `--user-data-dir=${folder}`], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'ignore'],
    env: { ...process.env, HOME: folder, HESK_RUN_MODE: 'test', HESK_E2E_SHOW: '1', ...env },
  })
  let log = ''
  child.stdout.on('data', (text) => (log += text))
  try {
    const link = await BrowserLink.open(join(folder, 'browser'), () => child.exitCode === null)
    const editor = await pageAt(link, (url) => url.startsWith('http://hesk.localhost/'))
    await within(30, () => editor.run('globalThis.desktopAPI !== undefined'))
    const memoryMb = () => memoryOf(familyOf(child.pid!))
    await measure({
      editor,
      folder,
      pageAt: (isWanted) => pageAt(link, isWanted),
      memoryMb,
      pid: child.pid!,
      log: () => log,
    })
    link.close()
  } finally {
    killAll(familyOf(child.pid!))
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}
