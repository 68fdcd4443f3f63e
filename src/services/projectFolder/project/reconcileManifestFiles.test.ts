import { expect, it, vi } from 'vitest'
import type { ProjectFileEntry } from '../../../model/records.ts'
import { reconcileManifestFiles } from './reconcileManifestFiles.ts'

const entry = (filename: string, id?: string): ProjectFileEntry => ({
  filename,
  type: 'design',
  order: 0,
  ...(id && { id }),
})
type Case = {
  what: string
  entries: ProjectFileEntry[]
  disk: Record<string, { id?: string; type?: string }>
  expected: string[]
  reads?: number
}

it.each<Case>([
  {
    what: 'reads nothing when all is in line',
    entries: [entry('a.hesk')],
    disk: { 'a.hesk': {} },
    expected: ['a.hesk'],
    reads: 0,
  },
  {
    what: 'drops the twin whose file is gone',
    entries: [entry('a.hesk', '1'), entry('b.hesk', '1')],
    disk: { 'b.hesk': {} },
    expected: ['b.hesk'],
  },
  {
    what: 'keeps twins that are both gone, and entries without any file',
    entries: [entry('a.hesk', '1'), entry('b.hesk', '1')],
    disk: {},
    expected: ['a.hesk', 'b.hesk'],
  },
  {
    what: 'tells moved files of one name by their ids',
    entries: [entry('Intro.hesk', '1'), entry('x/Intro.hesk', '2')],
    disk: { 'y/Intro.hesk': { id: '2' }, 'z/Intro.hesk': { id: '1' } },
    expected: ['z/Intro.hesk', 'y/Intro.hesk'],
  },
  {
    what: 'pairs nothing when one file could be two entries',
    entries: [entry('Intro.hesk', '1'), entry('x/Intro.hesk', '1')],
    disk: { 'y/Intro.hesk': { id: '1' }, 'z/Intro.hesk': {} },
    expected: ['Intro.hesk', 'x/Intro.hesk', 'y/Intro.hesk', 'z/Intro.hesk'],
  },
])('$what', async ({ entries, disk, expected, reads }) => {
  const readHeskFile = vi.fn(async (name: string) => disk[name])
  const before = JSON.stringify(entries.map(({ filename }) => filename))
  const { files, changed } = await reconcileManifestFiles(entries, Object.keys(disk), { readHeskFile })
  expect(files.map((file) => file.filename)).toEqual(expected)
  expect(changed).toBe(before !== JSON.stringify(expected))
  if (reads !== undefined) expect(readHeskFile).toHaveBeenCalledTimes(reads)
})

it('takes the thumbnail along and gives new files their own kind', async () => {
  const relocateThumbnail = vi.fn(async () => {})
  const { files } = await reconcileManifestFiles([entry('Sermon.hesk')], ['2024/Sermon.hesk', 'new.hesk', 'bad.hesk'], {
    readHeskFile: async (name) =>
      name === 'new.hesk' ? { type: 'presentation' } : Promise.reject(new Error('locked')),
    relocateThumbnail,
  })
  expect(files).toEqual([
    { filename: '2024/Sermon.hesk', type: 'design', order: 0 },
    { filename: 'new.hesk', type: 'presentation', order: 1 },
    { filename: 'bad.hesk', type: 'design', order: 2 },
  ])
  expect(relocateThumbnail).toHaveBeenCalledWith('files/Sermon_thumb.webp', 'files/2024__Sermon_thumb.webp')
})
