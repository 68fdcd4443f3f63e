/*
 * Two runs change the format of slides and check what has to survive it. The first judges by
 * pixels: a white background must stay lit in a tall format and after a paste. The second reads
 * the saved file, where a slide holds one variant per format, and waits on that file between its
 * steps.
 */
import { keepPicture } from './driver/designing.ts'

import type { HeskFile } from '../../src/model/records.ts'
import { pressAll } from './driver/liveShow.ts'

import { expect, it } from 'vitest'
import { dialogsGone, openNewFile } from './driver/firstFile.ts'
import { emptyFolder, start, within } from './driver/index.ts'

/**
 * The page evaluates this string as one expression, so the function in it is called on the spot.
 * The canvas yields the picture as a data URL, and no file has to be at hand.
 */
const whiteBackground = `(() => {
  const { setSlideBackground, activeSlideId } = __editorStore.getState()
  const canvas = Object.assign(document.createElement('canvas'), { width: 16, height: 9 })
  const context = canvas.getContext('2d')
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, 16, 9)
  setSlideBackground(activeSlideId, { kind: 'image', src: canvas.toDataURL() })
})()`

it('shows a slide in another format, and carries it over the clipboard with its picture', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Sunday')
  const isLit = async () => {
    const picture = await app.picture()
    const { width, height } = picture
    // The strip is given in shares of the picture, so it fits whatever size the window has. In a
    // picture of 1000 by 500 it starts at 600, 150 and is 40 wide and 200 high.
    return picture.brightness([width * 0.6, height * 0.3, width * 0.04, height * 0.4], width) > 0.9
  }
  expect(await isLit()).toBe(false)
  await app.run(whiteBackground)
  await within(30, isLit)
  await app.press('Format: Presentation')
  await app.press('Vertical / Story')
  await app.press('Apply')
  await within(30, () => app.has('Format: Vertical / Story'))
  await within(30, isLit)

  await dialogsGone(app)
  await app.key('Mod+Shift+c')
  // The paste is pressed anew at each try, as the copy may not have reached the clipboard at the
  // first one.
  await within(30, async () => {
    await app.key('Mod+Shift+v')
    return app.has('Slide 2: Slide 1 (Pasted)')
  })
  await within(30, isLit)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

it('wraps texts anew in a tall format, and gives broadcast a mask that stays clear of the camera in another theme', async () => {
  const app = await start({ home: emptyFolder() })
  // Reads the file from the disk at each call. The first slide came with the new file and is
  // skipped; the three that are added below remain.
  const variants = (format: string) =>
    app
      .json<HeskFile>('**/files/Sunday.hesk')
      .slides.slice(1)
      .map((slide) => slide.variants[`en.${format}.main`]!)
  // A slide without a variant in this format gives undefined, despite the `!` above, and is not
  // counted.
  const areSaved = (format: string) => variants(format).filter(Boolean).length === 3
  await app.resize(1440, 900)
  await openNewFile(app, 'Sunday')
  await within(30, () => app.run<boolean>('Boolean(__editorStore.getState().getActiveTheme())'))
  const body = 'The Lord is my shepherd; I shall not want. He leads me beside still waters.'
  for (const role of ['scripture', 'bullets', 'quote']) {
    const fields = { body, heading: 'Three things', reference: 'Psalm 23:1-2', attribution: 'David' }
    await app.run(`__editorStore.getState().addSlideWithRole('${role}', ${JSON.stringify(fields)})`)
  }
  await pressAll(app, 'Format: Presentation', 'Vertical / Story')
  await within(30, () => areSaved('vertical'))
  await keepPicture(app, 'reflow-1')
  // Taken while the tall variants are fresh and checked at the very end. A fitted size goes before
  // the set one, and a layer without words adds nothing, because flatMap drops the empty array.
  const sizes = variants('vertical').flatMap(({ layers }) =>
    layers.flatMap(({ text }) => (text?.content ? (text.fittedFontSize ?? text.fontSize) : [])),
  )
  await pressAll(app, 'Format: Vertical / Story', 'Broadcast')
  await within(30, () => app.has('Use This Mask'))
  await within(30, () => app.run<boolean>(`(document.querySelector('[role=dialog] [aria-pressed]').click(), true)`))
  await keepPicture(app, 'reflow-2')
  await pressAll(app, 'Use This Mask')
  await within(30, () => areSaved('broadcast'))
  await keepPicture(app, 'reflow-3')
  // The new theme has reached the file once its broadcast variants differ from this text.
  const before = JSON.stringify(variants('broadcast'))
  await pressAll(app, 'Theme', 'Switch Theme...', 'Aurora', 'Re-theme')
  await within(30, () => JSON.stringify(variants('broadcast')) !== before)
  await keepPicture(app, 'reflow-4')
  await app.quit()
  expect(variants('broadcast').map(({ backgroundColor }) => backgroundColor)).toEqual(Array(3).fill('transparent'))
  expect(Math.min(...sizes)).toBeGreaterThanOrEqual(42)
})
