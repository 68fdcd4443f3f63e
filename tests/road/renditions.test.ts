import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { emptyFolder, openNewFile, start, within } from './driver/index.ts'

it('shows a clip from an editing suite on the canvas, in the list of slides and on the projector', async () => {
  const clip = join(emptyFolder(), 'opener.mov')
  const source = 'color=white:size=640x360:rate=10:duration=2'
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-c:v', 'prores', clip])
  const app = await start({ home: emptyFolder(), displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 })
  await openNewFile(app, 'Opener')
  await app.dropFiles([clip], [700, 450])
  await within(60, async () => (await app.picture('Slide')).brightness([860, 490, 200, 100]) > 0.9)
  await within(30, () => JSON.stringify(app.json('**/files/Opener.hesk')).includes('../assets/opener.mov'))
  await within(30, () => findFiles(app.home, '**/assets/opener.poster.1_0.jpg').length === 1)
  await app.press('Present')
  await within(30, async () => (await app.count('ovc-slide-tile')) === 1)
  await app.press('Outputs')
  await app.press('Display 2')
  await within(30, () => app.covers(2))
  await app.tile(1)
  await within(30, async () => (await app.display(2)).brightness([860, 490, 200, 100]) > 0.9)
  expect(findFiles(app.home, '**/assets/*.mp4')).toHaveLength(1)
})
