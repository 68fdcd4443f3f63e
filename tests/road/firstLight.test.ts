import { expect, it } from 'vitest'
import { emptyFolder, start, within, type Picture } from './driver/index.ts'

/** White letters on the dark slide. */
const showsWords = (picture: Picture) => {
  const light = picture.brightness([200, 300, 900, 400], 1440)
  return light > 0.1 && light < 0.5
}

it('starts, survives what happens to a window, and ends without a trace', async () => {
  const app = await start({ home: emptyFolder(), displays: ['1920x1080', '1280x720'] })
  await app.press('Create')
  await within(10, async () => showsWords(await app.picture()))

  await app.resize(1100, 700)
  await within(3, async () => (await app.picture()).width === 1100)

  await app.run('desktopAPI.collab.openWindow()')
  await app.fullScreenByHand('Hesk Editor — Collab Test', 2)
  await within(5, async () => (await app.covers(2)) && showsWords(await app.display(2)))

  await app.crashPage()
  await within(10, () => app.has('Create'))
  await app.press('Create')
  await within(10, async () => showsWords(await app.picture('Slide')))

  const second = await app.startAgain()
  expect(second).toMatchObject({ code: 0, log: expect.stringContaining('already runs') })
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})
