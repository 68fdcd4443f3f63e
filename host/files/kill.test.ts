import { fork } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, it } from 'vitest'
import { listFileVersions } from '../../src/services/projectFolder/versionedFileWriter.ts'
import { hostVfs } from './hostVfs.ts'
import { startInTestFolder } from './testFolders.ts'

const ROUNDS = 8

it('leaves every file and version whole when the host is killed among its writes', async () => {
  const host = startInTestFolder()
  const paths = ['a', 'b', 'c'].map((name) => host.at('home', `${name}.hesk`))
  const readEdit = (path: string) => {
    const { edit, end } = JSON.parse(readFileSync(path, 'utf8')) as { edit: number; end: number }
    expect(end).toBe(edit)
    return edit
  }
  try {
    for (let round = 0; round < ROUNDS; round++) {
      const script = fileURLToPath(new URL('writeUntilKilled.ts', import.meta.url))
      const writer = fork(script, paths, { execArgv: ['--import', 'tsx'] })
      const done = new Map<string, number>()
      writer.on('message', ({ path, edit }: { path: string; edit: number }) => done.set(path, edit))
      while (done.size < paths.length) await once(writer, 'message')
      await new Promise((resolve) => setTimeout(resolve, Math.random() * 200))
      writer.kill('SIGKILL')
      await once(writer, 'exit')
      for (const path of paths) {
        // The last that was reported as saved, or one that had just replaced it.
        expect(readEdit(path)).toBeGreaterThanOrEqual(done.get(path)!)
        const versions = await listFileVersions(hostVfs, path)
        expect(versions.length).toBeGreaterThanOrEqual(round ? 1 : 0)
        for (const version of versions) readEdit(version.path)
      }
    }
  } finally {
    await host.end()
  }
})
