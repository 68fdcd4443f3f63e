import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { fillDiskReserve, openDiskReserve } from './diskReserve.ts'

it('puts room by while there is plenty, and gives it to a start on a full disk', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = mkdtempSync(join(tmpdir(), 'hesk-reserve-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'disk-reserve')
  const free = (megabytes: number) => async () => megabytes * 1024 ** 2
  await fillDiskReserve(folder, free(200))
  expect(existsSync(file)).toBe(false)
  await fillDiskReserve(folder, free(50_000))
  // As the disk counts it, not as the file says.
  expect(statSync(file).blocks * 512).toBeGreaterThanOrEqual(16 * 1024 ** 2)
  expect(await openDiskReserve(folder, free(200))).toBe(true)
  expect(existsSync(file)).toBe(true)
  expect(await openDiskReserve(folder, free(0))).toBe(true)
  expect(existsSync(file)).toBe(false)
  expect(await openDiskReserve(folder, free(0))).toBe(false)
})
