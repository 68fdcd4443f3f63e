/*
 * Makes two pictures from an added folder the slide's background, one after the other, and then
 * has the project's cleanup delete the replaced one. The app is restarted on the same home in
 * between.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { findFiles } from './driver/files.ts'
import { answerPath, emptyFolder, openNewFile, start, within } from './driver/index.ts'

it("takes pictures from one's own folder, and cleans up the one that no slide shows", async () => {
  const [home, folder] = [emptyFolder(), emptyFolder()]
  for (const color of ['gray', 'white'])
    execFileSync('ffmpeg', [
      '-v',
      'error',
      '-f',
      'lavfi',
      '-i',
      `color=${color}`,
      '-frames:v',
      '1',
      join(folder, `${color}.png`),
    ])
  const stored = () => findFiles(home, '**/assets/*.png').map((path) => path.split('/').pop())
  let app = await start({ home })
  // Waits for a control before pressing it, as each one appears in answer to the press before.
  const press = async (name: string, options = {}) => {
    await within(20, () => app.has(name))
    await app.press(name, options)
  }
  await openNewFile(app, 'Sunday')
  for (const name of ['Media', 'Folders', 'Add folder…']) await press(name)
  await answerPath(app, folder, 'Open')
  // Setting a background copies the picture into the project, so the count goes to 1 and then 2;
  // the gray one stays on disk though white has replaced it.
  for (const [index, name] of ['gray.png', 'white.png'].entries()) {
    await press(name, { button: 'right' })
    await press('Set as slide background')
    await within(20, () => stored().length === index + 1)
  }
  // Gray is only about half as bright, so 0.9 is reached by white alone.
  await within(20, async () => (await app.picture('Slide')).brightness([100, 100, 400, 400]) > 0.9)
  // As long as undo can bring a picture back, it is in use.
  await app.quit()
  app = await start({ home })
  await within(20, () => app.has('Rename Sunday'))
  // The large still is drawn by itself once nobody touches the window.
  await within(40, () => findFiles(home, '**/_live/*/hd/*.webp').some((path) => !path.endsWith('.tile.webp')))
  // The last button's name carries the count, so it also checks that exactly one asset is up for
  // deletion.
  for (const name of ['File', 'Project Contents...', 'Clean Up Assets…', 'Delete 1 Asset']) await press(name)
  await within(20, async () => stored().length === 1 && (await app.has('white.png')) && !(await app.has('gray.png')))
  expect(stored()).toEqual(['white.png'])
})
