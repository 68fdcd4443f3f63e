import { expect, it } from 'vitest'
import { scanOnlineOnly, type ScanFs } from './onlineOnlyScan.ts'

const MB = 1024 * 1024
type Stat = Awaited<ReturnType<ScanFs['stat']>>

/** Files by path below "p"; folders follow from them. */
function place(files: Record<string, Stat>): ScanFs {
  return {
    async list(folder) {
      const below = Object.keys(files).filter((path) => path.startsWith(`${folder}/`))
      if (!below.length) throw new Error('ENOENT')
      const names = new Map(
        below.map((path) => {
          const [name, ...rest] = path.slice(folder.length + 1).split('/')
          return [name!, rest.length > 0] as const
        }),
      )
      return Array.from(names, ([name, isDirectory]) => ({ name, isDirectory }))
    },
    stat: async (path) => files[path]!,
  }
}

it('counts what a cloud client has not fetched yet', async () => {
  const fs = place({
    'p/project.hesk': { size: 60_000, blocks: 0 },
    'p/notes.txt': { size: 10 * MB, blocks: 0 },
    'p/files/deep/a.hesk': { code: 'EIO' },
    'p/files/b.hesk': { code: 'EACCES' },
    'p/files/c.png': { size: 10 * MB, blocks: 0 },
    'p/assets/v.mp4': { size: 10 * MB, blocks: 8 },
    'p/assets/here.mp4': { size: 10 * MB, blocks: 10 * MB },
    'p/assets/unknown.mp4': { size: 10 * MB },
    'p/assets/.DS_Store': { size: 10 * MB, blocks: 0 },
  })
  expect(await scanOnlineOnly(fs, 'p')).toEqual({ total: 6, onlineOnly: 2, bytesToFetch: 10 * MB, capped: false })
  expect(await scanOnlineOnly(fs, 'gone')).toEqual({ total: 0, onlineOnly: 0, bytesToFetch: 0, capped: false })
  expect(await scanOnlineOnly(fs, 'p', 4)).toMatchObject({ total: 4, capped: true })
})
