import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, it } from 'vitest'
import { startInTestFolder } from './files/testFolders.ts'

const importing = (name: string, file: string) =>
  `import { ${name} } from ${JSON.stringify(new URL(file, import.meta.url).href)}\n`
const run = (script: string, given: string[] = []) =>
  spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '--eval', script, '--', ...given])

it.skipIf(process.platform === 'win32').each([
  // A pipe that nobody writes to answers as a dead network drive does: never.
  ['a disk call never does', (pipe: string) => `void readFile(${JSON.stringify(pipe)})`, [null, 'SIGKILL']],
  ['a thread holds its exit up', () => `process.on('exit', () => { for (;;); })`, [null, 'SIGKILL']],
  ['nothing holds it up', () => '', [1, null]],
])('ends though %s', async (_what, hold, exit) => {
  const folders = startInTestFolder()
  const pipe = folders.at('pipe')
  execFileSync('mkfifo', [pipe])
  const child = run(`${importing('endProcess', 'endProcess.ts')}
    import { readFile } from 'node:fs/promises'
    ${hold(pipe)}
    setTimeout(() => endProcess(1), 100)`)
  expect(await once(child, 'exit')).toEqual(exit)
  await folders.end()
})

it('ends with the failure that was noted before', async () => {
  const child = run(`${importing('endProcess', 'endProcess.ts')}
    process.exitCode = 1
    endProcess()`)
  expect(await once(child, 'exit')).toEqual([1, null])
})

it('goes on when nobody reads its log any more', async () => {
  const folders = startInTestFolder()
  const script = `${importing('enterLoadPhase', 'loadPhase.ts')}
    enterLoadPhase()
    const timer = setInterval(() => (console.log('out'), console.error('err')), 10)
    setTimeout(() => clearInterval(timer), 500)`
  const child = run(script, [`--user-data-dir=${folders.at('data')}`])
  await once(child.stdout, 'data')
  child.stdout.destroy()
  child.stderr.destroy()
  expect(await once(child, 'exit')).toEqual([0, null])
  await folders.end()
})
