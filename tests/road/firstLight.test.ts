/*
 * One run of the program goes from an empty home folder to a clean end. On the way its window is
 * resized, a second window fills the other display, the page is crashed and a second start is
 * tried. The same look for letters on the slide serves before and after the crash.
 */
import { expect, it } from 'vitest'
import {
  black,
  emptyFolder,
  openNewFile,
  start,
  within,
  writeWords,
  type Picture,
  type Program,
} from './driver/index.ts'

/** White letters on the dark slide. */
const hasWords = (slide: Picture) => {
  // A slide without letters stays under the lower bound, and one that is lit all over goes beyond
  // the upper.
  const light = slide.brightness([200, 300, 900, 400])
  return light > 0.1 && light < 0.6
}
async function openStage(app: Program): Promise<void> {
  await app.press('Create')
  await within(30, async () => hasWords(await app.picture('Slide')))
}

it('starts, survives what happens to a window, and ends without a trace', async () => {
  const app = await start({ home: emptyFolder(), displays: ['1920x1080', '1280x720'] })
  await openNewFile(app, 'First light')
  await writeWords(app, [200, 300, 900, 400], 'MMMMMMMM\nMMMMMMMM\nMMMMMMMM')
  await within(30, () => app.has('Saved'))
  await openStage(app)

  await app.resize(1100, 700)
  await within(30, async () => (await app.picture()).width === 1100)
  await within(30, async () => hasWords(await app.picture('Slide')))

  await app.run('desktopAPI.collab.openWindow()')
  await app.fullScreenByHand('Hesk Editor — Collab Test', 2)
  await within(30, async () => (await app.covers(2)) && !(await black(app.display(2))))

  await app.crashPage()
  // Nothing is typed again after the crash, so the letters have to come from what was saved above.
  await openStage(app)

  const second = await app.startAgain()
  expect(second).toMatchObject({ code: 0, log: expect.stringContaining('already runs') })
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})
