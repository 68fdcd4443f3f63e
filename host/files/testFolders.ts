import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createFileServices } from '../fileServices.ts'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'

/** For tests: a home folder of its own, with a page and the file services of a host that know no other. */
export function startInTestFolder() {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'hesk-files-')))
  const at = (...names: string[]) => join(root, ...names)
  const named = { home: at('home'), documents: at('home/Documents'), downloads: at('downloads'), temp: at('temp') }
  for (const folder of Object.values(named)) mkdirSync(folder, { recursive: true })
  const joined = joinPageAndHost()
  const files = createFileServices(at('data'), named)
  const closings: (() => unknown)[] = []
  return {
    ...joined,
    files,
    at,
    mainWindow: () => joined.win,
    atShutdown: (_step: string, close: () => unknown) => void closings.push(close),
    async end() {
      for (const close of closings) await close()
      rmSync(root, { recursive: true, force: true })
    },
  }
}
