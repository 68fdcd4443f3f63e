import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorageBackend } from './storage/memoryStorageBackend.ts'
import { toVersionedFs } from './storage/versionedFs.ts'
import {
  atomicWriteFile,
  listFileVersions,
  restoreFileVersion,
  snapshotFileNow,
  stripNullAttrsReplacer,
  versionedWrite,
} from './versionedFileWriter.ts'

const backend = new MemoryStorageBackend()
const fs = toVersionedFs(backend)
const file = 'p/files/x.hesk'
const text = async () => new TextDecoder().decode((await backend.readFile(file))!)

beforeEach(() => {
  backend.clear()
  vi.useFakeTimers({ now: Date.UTC(2025, 2, 9, 14, 5, 7, 123) })
})
afterEach(() => vi.useRealTimers())

it('keeps what a save replaces, at most every five minutes', async () => {
  await atomicWriteFile(fs, file, 'before')
  for (const [after, content] of [
    [0, 'a'],
    [60_000, 'b'],
    [340_000, 'c'],
  ] as const) {
    vi.advanceTimersByTime(after)
    await versionedWrite(fs, file, content)
  }
  const versions = await listFileVersions(fs, file)
  expect(versions.map((version) => version.timestamp)).toEqual(['2025-03-09T14:11:47.123Z', '2025-03-09T14:05:07.123Z'])
  expect(versions[1]!.path).toBe('p/files/.hesk-versions/x.hesk/2025-03-09T14-05-07-123Z.hesk')
  expect(await text()).toBe('c')
})

it('keeps the ten newest and restores even the one that its own snapshot prunes', async () => {
  for (let count = 0; count < 12; count++) {
    await atomicWriteFile(fs, file, `content ${count}`)
    await snapshotFileNow(fs, file)
    vi.advanceTimersByTime(1000)
  }
  const versions = await listFileVersions(fs, file)
  expect(versions).toHaveLength(10)
  await restoreFileVersion(fs, file, versions[9]!.id)
  expect(await text()).toBe('content 2')
  await expect(restoreFileVersion(fs, file, 'none.hesk')).rejects.toThrow(`Version not found: none.hesk for ${file}`)
})

it('goes on keeping versions when the clock is set back', async () => {
  for (let count = 0; count < 12; count++) {
    await versionedWrite(fs, file, `content ${count}`)
    vi.advanceTimersByTime(400_000)
  }
  vi.setSystemTime(Date.now() - 365 * 24 * 3_600_000)
  await versionedWrite(fs, file, 'after')
  const versions = await listFileVersions(fs, file)
  expect(versions.map(({ timestamp }) => timestamp.slice(0, 4))).toEqual([...Array(9).fill('2025'), '2024'])
  await restoreFileVersion(fs, file, versions[9]!.id)
  expect(await text()).toBe('content 11')
})

it('leaves the target and no temporary file when the write or the rename fails', async () => {
  await atomicWriteFile(fs, file, 'old')
  const broken = { ...fs, rename: () => Promise.reject(new Error('is a folder')) }
  await expect(atomicWriteFile(broken, file, 'new')).rejects.toThrow('is a folder')
  const writeFile = async (path: string, data: Uint8Array) => {
    await fs.writeFile(path, data.slice(0, 1))
    throw new Error('disk full')
  }
  await expect(atomicWriteFile({ ...fs, writeFile }, file, 'new')).rejects.toThrow('disk full')
  expect(backend.getAllPaths()).toEqual([file])
  expect(await text()).toBe('old')
})

it.each([
  [{ attrs: { a: null } }, {}],
  [{ attrs: { a: 1, b: null } }, { attrs: { a: 1 } }],
  [{ attrs: null }, { attrs: null }],
  [{ attrs: [null] }, { attrs: [null] }],
])('writes %j as %j', (value, written) => {
  expect(JSON.parse(JSON.stringify(value, stripNullAttrsReplacer))).toEqual(written)
})
