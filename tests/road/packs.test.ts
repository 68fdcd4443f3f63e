import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startMakerCatalogue } from '../services/makerCatalogue.ts'
import {
  emptyFolder,
  openNewFile,
  presentFromLibrary,
  putSlidesInLibrary,
  start,
  within,
  writeJson,
  writeWords,
} from './driver/index.ts'
import { pressAll } from './driver/liveShow.ts'

it('signs in, submits a design as a pack, and downloads that from the catalogue', async () => {
  const home = emptyFolder()
  const catalogue = await startMakerCatalogue(home)
  const app = await start({ home, env: catalogue.env })
  await openNewFile(app, 'Easter')
  await writeWords(app, [300, 300, 1300, 300], 'He is risen')
  await app.key('Escape')
  // Only the home screen's list of packs is asked for without an account.
  expect(catalogue.calls.filter(({ path }) => !path.includes('/catalog'))).toEqual([])

  await app.press('File')
  await app.press('Share and Publish')
  await app.press('Submit to Vantry...')
  await within(60, () => app.has('Primary for website listings'))
  await app.type('Easter Morning')
  await app.press('Holidays')
  await app.press('Sign in')
  await within(20, () => app.has('Password'))
  await app.type('ann@church.example')
  await app.key('Tab')
  await app.type('a short sentence')
  await app.key('Enter')
  // The first sign-in leads through the setup assistant, which lies over the form and leaves it as it is.
  await app.press('Skip for now — jump right in')
  expect(await app.run<string>('JSON.stringify({ ...localStorage })')).not.toMatch(/token/i)
  await app.press(
    'I have permission to share everything in this project with other churches — including any photos of people.',
  )
  await app.press('Submit')
  await within(60, () => app.has('This share includes: 1 slide, 0 images, 0 fonts.'))
  await app.press('Share')
  await within(60, () => app.has('Done'))
  await app.press('Done')
  expect(catalogue.uploaded()).toContain('final/Easter/Easter.probundle')
  expect(catalogue.uploadedJson('downloads.json')).toMatchObject({
    downloads: { hd: { slide_01: {}, slide_01_notext: {} } },
  })

  await app.press('File')
  await app.press('Browse Packs...')
  await within(20, () => app.has('Easter Morning'))
  await app.press('Easter Morning')
  await app.press('Download')
  await within(30, () => app.has('2 files on this computer'))
  expect(JSON.stringify(app.json('**/Downloads/*/files/Easter.hesk'))).toContain('He is risen')
  await app.quit()
})

it("plays a downloaded pack's clip in the room without a connection", async () => {
  const home = emptyFolder()
  putSlidesInLibrary(home, 'Morning', [[]])
  const pack = join(home, 'Documents/Hesk Editor/Downloads/clouds')
  const clip = 'exports/HD/Clouds_01.mp4'
  mkdirSync(join(pack, 'exports/HD'), { recursive: true })
  const source = ['-f', 'lavfi', '-i', 'color=white:size=320x180:rate=5:duration=20', '-pix_fmt', 'yuv420p']
  execFileSync('ffmpeg', ['-v', 'error', ...source, join(pack, clip)])
  const files = [{ filename: 'Cloud.hesk', type: 'clip', order: 0 }]
  const project = { type: 'project', heskVersion: 1, id: 'clouds', name: 'Clouds', pack: true, files }
  writeJson(join(pack, 'project.hesk'), { ...project, contentHints: ['motions'] })
  const clipMeta = { kind: 'motion', durationMs: 20_000, renditions: { hd: { path: clip, resolution: '1920x1080' } } }
  writeJson(join(pack, 'files/Cloud.hesk'), { heskVersion: 1, id: 'cloud', type: 'clip', name: 'Cloud', clipMeta })

  const app = await start({ home, displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 })
  await presentFromLibrary(app, 'Morning')
  await app.press('Slide 1', { button: 'right' })
  await pressAll(app, 'Edit in Design', 'Media', 'Collections', 'Open Clouds')
  await within(60, () => app.has('Cloud'))
  await app.press('Cloud', { button: 'right' })
  await pressAll(app, 'Set as slide background')
  const isLight = async (name: string) => (await app.picture(name)).brightness() > 0.9
  await within(60, () => isLight('Slide'))
  await pressAll(app, 'Present', 'Outputs', 'Display 2*')
  await app.key('Escape')
  await within(60, () => app.covers(2))
  await app.tile(1)
  await within(60, async () => (await app.display(2)).brightness() > 0.9)
})
