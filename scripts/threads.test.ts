import { execFileSync, spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { root } from './prepare.mjs'

/** A named pipe that nobody writes to holds whoever opens it, as a drive does whose server is gone. */
const saveBesideHangingCalls = `
  const { open, writeFile } = require('node:fs/promises')
  for (let call = 0; call < 8; call++) open('pipe')
  writeFile('saved', 'text').then(() => process.kill(process.pid, 'SIGKILL'))`

it.skipIf(process.platform === 'win32')('the start command still saves while disk calls hang', () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-threads-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  execFileSync('mkfifo', ['pipe'], { cwd: folder })
  const { scripts } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { scripts: { start: string } }
  const preloaded = /--require (\S+)/.exec(scripts.start)![1]!
  const { UV_THREADPOOL_SIZE: _, ...env } = process.env
  const options = { cwd: folder, env, timeout: 20_000, killSignal: 'SIGKILL' as const }
  expect(() =>
    execFileSync(process.execPath, ['--require', join(root, preloaded), '-e', saveBesideHangingCalls], options),
  ).toThrow()
  expect(readFileSync(join(folder, 'saved'), 'utf8')).toBe('text')
})

it('a Node that is too old is named, with where to get a new one', () => {
  const asOldNode =
    "Object.defineProperty(process, 'versions', { value: { node: '18.19.1' } }); require('./threads.cjs')"
  const { status, stderr } = spawnSync(process.execPath, ['-e', asOldNode], { cwd: import.meta.dirname })
  expect([status, String(stderr)]).toEqual([1, expect.stringContaining('needs Node.js 20.19 or newer')])
})
