import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { ring } from '../../bridge/paintRoad.ts'
import { findRingFiles } from '../../host/shell/paintRingFiles.ts'
import { buildPaintPage } from './paintPage.ts'
import { startShell, temporaryFolder, until } from './program.ts'

it.each([
  ['with-file', 1],
  ['without-file', 0],
])(
  'brings the paints of a page %s to the host, also after a reload, and leaves nothing',
  async (path, fileCount) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    onTestFinished(() => warn.mockRestore())
    const userDataFolder = await temporaryFolder()
    const shell = await startShell({}, { userDataFolder, pages: await buildPaintPage() })
    onTestFinished(() => shell.end())
    const hasFiles = (count: number) =>
      until(
        async () => (await findRingFiles(join(userDataFolder, 'browser'), ring.mark)).length === count,
        `${count} files`,
      )
    const win = await shell.open({ url: 'about:blank', offscreen: true })
    const seen = new Map<number, number[][]>()
    const stream = await win.paints(
      { width: 8, height: 8, bands: 2, fps: 30, transparent: true },
      ({ band = 0, bitmap }) => {
        const pixel = (x: number, y: number) =>
          Array.from(bitmap!.subarray(((band * 4 + y) * 8 + x) * 4).subarray(0, 4))
        seen.set(band, [pixel(0, 0), pixel(1, 0), pixel(1, 3)])
      },
    )
    for (const cause of [
      () => win.load(`${shell.ownOrigin}/${path}`),
      () => win.reload(),
      async () => stream.force(),
    ]) {
      seen.clear()
      await cause()
      await until(() => seen.size === 2, 'both bands')
      // The bar at the side, the top and the bottom.
      for (const band of [0, 1])
        expect(seen.get(band)).toEqual([
          [0, 0, 0, 0],
          [0, 255 * band, 255, 255],
          [102, 0, 0, 102],
        ])
      await hasFiles(fileCount)
    }
    expect(warn.mock.calls.length > 0).toBe(fileCount === 0)
    await win.close(true)
    await hasFiles(0)
  },
  120_000,
)
