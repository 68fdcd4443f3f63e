import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { emptyFolder, keepPicture, middleOf, start, within } from './driver/index.ts'

const ffmpeg = (...values: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...values])

it('cuts two clips, parks inside their dissolve and exports the film', async () => {
  const folder = emptyFolder()
  const clips = ['red', 'blue'].map((color) => {
    const path = join(folder, `${color}.mp4`)
    const sources = ['-f', 'lavfi', '-i', `color=${color}:320x180`, '-f', 'lavfi', '-i', 'sine']
    ffmpeg(...sources, '-t', '3', '-pix_fmt', 'yuv420p', path)
    return path
  })
  const app = await start({ home: emptyFolder() })
  const cues = () => app.json<HeskFile>('**/files/Untitled video.hesk').timeline!.cues.map(({ atMs }) => atMs)
  const shows = async () => {
    const [x, y] = await middleOf(app, '[data-testid=edit-player-frame]')
    const [red, , blue] = (await app.picture()).at(Math.round(x), Math.round(y))
    return `${red > 50 ? 'red' : ''}${blue > 50 ? 'blue' : ''}`
  }
  await app.run(`localStorage.setItem('hesk-editor-timeline-edit-mode', 'true')
    globalThis.isOld = true
    location.reload()`)
  await within(60, async () => (await app.run<boolean>('!globalThis.isOld')) && app.has('Video'))
  await app.press('Video')
  await within(60, () => app.run<boolean>(`document.body.textContent.includes('No clips yet')`))
  await app.dropFiles(clips, await middleOf(app, '[aria-label="Timeline track"]'))
  await within(60, () => String(cues()) === '0,3000')
  await within(40, async () => (await shows()) === 'blue')

  await app.key('Home')
  await within(30, async () => (await shows()) === 'red')
  await app.key('Shift+ArrowRight', 3)
  await app.key('Mod+b')
  await within(30, () => String(cues()) === '0,1000,3000')
  await app.key('Mod+z')
  await within(30, () => String(cues()) === '0,3000')
  const [x, y] = await middleOf(app, '[data-testid=edit-block-0-out]')
  await app.dragPoints([x, y], [x - 30, y])
  await within(30, () => String(cues()) === '0,2500')
  await keepPicture(app, 'timeline-clip')

  await app.press('Cut into blue')
  await app.press('Dissolve')
  await app.key('ArrowDown')
  await app.key('ArrowRight', 7)
  await within(40, async () => (await shows()) === 'redblue')
  await keepPicture(app, 'timeline')
  await app.key('Home')
  await app.key(' ')
  await within(40, async () => (await shows()) === 'blue')

  await app.pressTest('edit-export')
  await within(30, () => app.run<boolean>(`document.body.textContent.includes('2 blocks · 5.0s')`))
  const cloud = `[...document.querySelectorAll('[role=dialog] button')].find((one) => one.innerText === 'Save to cloud')`
  expect(await app.run(`[${cloud}.disabled, ${cloud}.parentElement.title]`)).toEqual([
    true,
    'Needs cloud storage — coming with cloud accounts',
  ])
  await app.press('Save to this computer…')
  const question = await app.question()
  await question.key('Mod+A')
  await question.type(join(folder, 'film'))
  await question.press('Save')
  await within(120, () => existsSync(join(folder, 'film.mp4')))
  const colorAt = (seconds: number) =>
    ffmpeg(
      '-ss',
      `${seconds}`,
      '-i',
      join(folder, 'film.mp4'),
      ...'-frames:v 1 -s 1x1 -pix_fmt rgb24 -f rawvideo -'.split(' '),
    )
  const seen = [1, 2.25, 4.8].map(colorAt).map(([red, , blue]) => [red! > 50, blue! > 50].join())
  expect(seen).toEqual(['true,false', 'true,true', 'false,true'])
  await app.press('Create')
  await within(40, () => app.has('Quick Add'))
  await keepPicture(app, 'timeline-back')
  await app.quit()
}, 600_000)
