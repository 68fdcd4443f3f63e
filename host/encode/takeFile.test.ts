import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { joinTake } from './takeFile.ts'

it.each([
  ['puts a take together', Infinity, 'whole'],
  ['leaves a take in pieces where a second copy would fill the disk', 2 ** 20, 'pieces'],
])('%s', async (_what, freeBytes, kept) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = mkdtempSync(join(tmpdir(), 'hesk-take-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const [program, take] = [join(folder, 'ffmpeg'), join(folder, 'take.mp4')]
  writeFileSync(program, '#!/bin/sh\nfor last; do :; done\nprintf whole >"$last"\n', { mode: 0o755 })
  writeFileSync(take, 'pieces')
  await joinTake(program, take, 'mp4', async () => freeBytes)
  expect(readFileSync(take, 'utf8')).toBe(kept)
})
