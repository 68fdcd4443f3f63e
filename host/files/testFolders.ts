import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createFileServices } from '../fileServices.ts'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'
import { MemoryShell } from '../shell/memoryShell.ts'

/** For tests: a home folder of its own, with a page and the file services of a host that know no other. */
export function startInTestFolder() {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'hesk-files-')))
  const at = (...names: string[]) => join(root, ...names)
  const named = { home: at('home'), documents: at('home/Documents'), downloads: at('downloads'), temp: at('temp') }
  for (const folder of Object.values(named)) mkdirSync(folder, { recursive: true })
  const joined = joinPageAndHost()
  const files = createFileServices(at('data'), new MemoryShell().secrets, named)
  const closings: (() => unknown)[] = []
  const warnings: (() => string | null)[] = []
  const shutDown = async () => {
    for (const close of closings.splice(0)) await close()
  }
  return {
    ...joined,
    files,
    at,
    mainWindow: () => joined.win,
    warnBeforeClosing: (warning: () => string | null) => void warnings.push(warning),
    closingWarning: () => warnings.map((warning) => warning()).find(Boolean),
    atShutdown: (_step: string, close: () => unknown) => void closings.push(close),
    shutDown,
    async end() {
      await shutDown()
      rmSync(root, { recursive: true, force: true })
    },
  }
}
