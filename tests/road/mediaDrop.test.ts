/*
 * Makes four white media files, a PNG, a TIFF, a PSD and an MP4, and drops them on a dark slide. A
 * bright patch at the drop point shows that something was placed there. After that the files on
 * disk are checked: the list of assets, the deck's reference to the photo and the deck's
 * thumbnail.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { writePsdBuffer } from 'ag-psd'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { emptyFolder, openNewFile, start, within, type Program } from './driver/index.ts'

const assetsOf = (app: Program) => Object.values(app.json<{ assets: object }>('**/settings/assets.json').assets)

it('puts dropped pictures and clips on the slide and into the project', async () => {
  const folder = emptyFolder()
  const make = (name: string, source: string, ...options: string[]) => {
    const path = join(folder, name)
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...options, path])
    return path
  }
  const still = ['-frames:v', '1']
  const photo = make('photo 1.png', 'color=white:size=480x480', ...still)
  const scan = make('scan.tiff', 'color=white:size=480x480', ...still, '-pix_fmt', 'rgb24')
  const design = join(folder, 'design.psd')
  // Filling all four channels with 255 gives opaque white.
  const white = { width: 400, height: 400, data: new Uint8ClampedArray(400 * 400 * 4).fill(255) }
  writeFileSync(design, writePsdBuffer({ width: 400, height: 400, imageData: white }))
  const clip = make('clip.mp4', 'color=white:size=320x180:rate=5:duration=1', '-movflags', '+faststart')

  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Drop')
  // Turns slide units, 1920 across, into window pixels. Both axes use the width, as the units are
  // square: with an overlay 960 wide at left 100, top 50, the point (400, 400) becomes (300, 250).
  const at = async (x: number, y: number) =>
    (await app.run(`(() => {
      const { left, top, width } = document.querySelector('[data-editor-overlay]').getBoundingClientRect()
      return [left + ${x} * width / 1920, top + ${y} * width / 1920]
    })()`)) as [number, number]
  // Brightness of the 100 by 100 square around a point, so (400, 400) looks at 350 to 450 on both
  // axes.
  const ink = async (x: number, y: number) => (await app.picture('Slide')).brightness([x - 50, y - 50, 100, 100])
  await app.dropFiles([photo], await at(400, 400))
  await within(30, async () => (await ink(400, 400)) > 0.9)
  // Away from the drop the slide must still be dark, or the picture would have filled it.
  expect(await ink(960, 800)).toBeLessThan(0.1)
  await app.dropFiles([scan], await at(1400, 600))
  await within(30, async () => (await ink(1400, 600)) > 0.9)
  // Two files in one drop share a spot, so brightness can't tell whether both came; the count of
  // four assets does.
  await app.dropFiles([design, clip], await at(900, 840))
  await within(30, async () => (await ink(900, 840)) > 0.9)
  await within(30, () => assetsOf(app).length === 4)
  const asClip = { originalName: 'clip.mp4', dimensions: { width: 320, height: 180 }, duration: 1 }
  await expect.poll(() => assetsOf(app)).toContainEqual(expect.objectContaining(asClip))
  // The relative path shows that the deck refers to the project's copy and not to the folder it
  // was dropped from.
  await within(30, () => JSON.stringify(app.json('**/files/Drop.hesk')).includes('../assets/photo 1.png'))
  // Lists of projects show the file by it.
  await within(30, () => findFiles(app.home, '**/previews/files/Drop_thumb.webp').length === 1)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})
