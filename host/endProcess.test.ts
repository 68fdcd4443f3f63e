import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { expect, it } from 'vitest'
import { startInTestFolder } from './files/testFolders.ts'

// A pipe that nobody writes to answers as a dead network drive does: never.
it.skipIf(process.platform === 'win32')('ends though a disk call never does', { timeout: 20_000 }, async () => {
  const folders = startInTestFolder()
  const pipe = folders.at('pipe')
  execFileSync('mkfifo', [pipe])
  const script = `
    import { readFile } from 'node:fs/promises'
    import { endProcess } from ${JSON.stringify(fileURLToPath(new URL('endProcess.ts', import.meta.url)))}
    void readFile(${JSON.stringify(pipe)})
    setTimeout(() => endProcess(1), 100)`
  const child = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '--eval', script])
  expect(await once(child, 'exit')).toEqual([null, 'SIGKILL'])
  await folders.end()
})
