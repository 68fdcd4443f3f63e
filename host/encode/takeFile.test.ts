import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { endJoins, joinTake, reserveTakeFile } from './takeFile.ts'

it.each([
  ['puts a take together', Infinity, 'printf whole >"$last"', 'whole'],
  ['leaves a take in pieces where a second copy would fill the disk', 2 ** 20, 'printf whole >"$last"', 'pieces'],
  ['leaves a take in pieces when the program ends first', Infinity, 'exec sleep 60', 'pieces'],
])('%s', async (_what, freeBytes, script, kept) => {
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  const folder = mkdtempSync(join(tmpdir(), 'hesk-take-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const [program, take] = [join(folder, 'ffmpeg'), join(folder, 'take.mp4')]
  writeFileSync(program, `#!/bin/sh\nfor last; do :; done\n${script}\n`, { mode: 0o755 })
  writeFileSync(take, 'pieces')
  const ending = setInterval(endJoins, 1000)
  await joinTake(program, take, 'mp4', async () => freeBytes).finally(() => clearInterval(ending))
  expect(readFileSync(take, 'utf8')).toBe(kept)
})

it('names the folder that is not there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-take-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  writeFileSync(join(folder, 'disk'), 'not a folder')
  const reserving = reserveTakeFile(join(folder, 'disk', 'Sunday', 'Take.mp4'), { isPathAllowed: () => true })
  await expect(reserving).rejects.toThrow(`${join('disk', 'Sunday')}" can't be written to. Is its disk connected?`)
})
