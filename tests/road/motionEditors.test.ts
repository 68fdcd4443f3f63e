/*
 * Tests motion, click builds and the splitting of songs from the editor's controls through to
 * their result. The first two tests film the second display or the editor's window and reduce the
 * frames to brightness in known boxes, which tells what text is visible when. The third compares
 * the song's lines and chords in the saved file. Film checks that depend on the machine's speed
 * are repeated as a whole until one run shows what is wanted.
 */
import { expect, it } from 'vitest'
import type { SongLine } from '../../src/content/songs/song.ts'
import type { HeskFile } from '../../src/model/records.ts'
import {
  addBlankSlide,
  chooseInField,
  emptyFolder,
  middleOf,
  openNewFile,
  openText,
  savedLayers,
  sleep,
  start,
  within,
  writeWords,
  type Box,
  type Picture,
} from './driver/index.ts'
import { keepPictures, openSection, pressInTurn } from './driver/inspecting.ts'

const patience = 60
const upper: Box = [200, 200, 1400, 200]
const middle: Box = [200, 450, 1400, 200]
const lower: Box = [200, 700, 1400, 200]
/**
 * The second display is the one that gets the output and is filmed.
 */
const withDisplay = { displays: ['1920x1080', '1280x720'], outputResolution: 1 / 4 }

it('tries a Look, applies it, and keeps a Look of one’s own', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  let app = await start({ home, ...withDisplay })
  const build = () => savedLayers(app, 'Words')[0]!.textBuild
  // The rows of the In list from top to bottom, by the name on their grips.
  const rows = () =>
    app.run<string[]>(
      `[...document.querySelectorAll('[aria-label=In] [data-grip]')].map(({ dataset }) => dataset.grip)`,
    )
  await openNewFile(app, 'Words')
  await writeWords(app, upper, 'Morning has broken like the first')
  await app.key('Escape')
  await openSection(app, 'Motion')
  await pressInTurn(app, 'Open the motion editor', 'Blur In · per word')
  // The preview has to move by itself, so a later picture must differ from this first one.
  const still = await app.picture('Motion preview')
  await within(patience, async () => (await app.picture('Motion preview')).difference(still) > 0.002)
  await keepPictures(app, 'motion-editor')
  await app.press('Cancel')
  // Gives a wrongly kept build time to reach the file; looking at once would pass even then.
  await sleep(2500)
  expect(build()).toBeUndefined()
  await pressInTurn(app, 'Open the motion editor', 'Blur In · per word', 'Apply')
  await within(patience, build)

  const [first, second] = await rows()
  // The key moves the row just pressed one place down, so the second row becomes the first.
  await app.press(`${first},`)
  await app.key('Alt+ArrowDown')
  await within(patience, async () => (await rows())[0] === second)
  const order = await rows()
  await app.press('Save as a Look')
  await app.type('Dawn\n')
  await keepPictures(app, 'motion-section')
  await app.quit()

  app = await start({ home, ...withDisplay })
  // After the start the slide may not be ready for a click, so the click is repeated until a layer
  // is selected. The point lies in the `upper` box.
  await within(patience, async () => {
    await app.click(await app.slidePoint([900, 260]))
    return app.run<boolean>('__editorStore.getState().selectedLayerIds.length > 0')
  })
  await openSection(app, 'Motion')
  // Joining the names into strings compares the lists by content, as two arrays are never equal by
  // `===`.
  await within(patience, async () => String(await rows()) === String(order))
  await app.press('Look')
  await within(patience, () => app.has('Delete preset Dawn'))
  await app.key('Escape')

  await app.press('Present')
  await within(patience, () => app.count('ovc-slide-tile'))
  await pressInTurn(app, 'Outputs', 'Display 2')
  await within(patience, () => app.covers(2))
  await sleep(5000)
  // A busy machine may draw the first picture only once all words have come.
  await within(patience, async () => {
    // Each attempt starts from black, so that the film holds the arrival of the words from the
    // beginning.
    await app.press('Clear slide')
    await within(patience, async () => (await app.display(2)).isBlack())
    const lights = (await app.record(2, 8000, () => app.tile(1))).map((frame) => frame.brightness(upper))
    // Looks for a frame that is lit but below 80% of the last one. With a last frame of 0.10, one
    // of 0.05 counts and one of 0.09 does not. Words that appear all at once give no such frame.
    return lights.some((light) => light > 0.001 && light < lights.at(-1)! * 0.8)
  })
})

it('shows two texts on two clicks, and overlaps them with the next slide', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder(), ...withDisplay })
  // Writes a digit for each of the two boxes, 1 if its text is lit: '10' means the upper text
  // alone. For `upper` the patch measured is [300, 230, 500, 60], well within the letters.
  const shown = (picture: Picture) =>
    [upper, lower].map(([x, y]) => Number(picture.brightness([x + 100, y + 30, 500, 60]) > 0.03)).join('')
  await openNewFile(app, 'Clicks')
  for (const [index, box] of [upper, lower].entries()) {
    await writeWords(app, box, 'MMMM MMMM MMMM MMMM')
    await app.key('Escape')
    if (!index) await openSection(app, 'Build')
    await chooseInField(app, 'Appears', `On click ${index + 1}`)
  }
  await keepPictures(app, 'build')
  // The film of the editor shows the whole window, so the patches are needed in window pixels.
  // Three slide points give the left and right edges and the two heights.
  const [[left, top], [right], [, below]] = [
    await app.slidePoint([300, 230]),
    await app.slidePoint([800, 230]),
    await app.slidePoint([300, 730]),
  ]
  const shownOnCanvas = (window: Picture) =>
    [top, below].map((y) => Number(window.brightness([left, y, right - left, 20], window.width) > 0.03)).join('')
  // A busy machine may leave a step out.
  await within(90, async () => {
    const film = await app.film(6000, () => app.press('Play build'))
    // Frames joined as '00,00,10,10,11' match: first nothing, then the upper text, then both. A
    // film that begins with a text or skips the middle state does not.
    return /00.*10.*11/.test(film.map(shownOnCanvas).join())
  })

  await addBlankSlide(app)
  // This text lies between the boxes of the first slide, so a frame tells which slide's words are
  // visible.
  await writeWords(app, middle, 'MMMM MMMM MMMM MMMM')
  await app.key('Escape')
  // Goes back to the first slide; the click then selects its lower text, which is to stay on
  // during the change.
  await app.pressTest('slide-tile', 1)
  await app.click(await app.slidePoint([900, 760]))
  await openSection(app, 'Motion')
  await pressInTurn(app, 'Open the motion editor', 'Blur In · per word', 'Copy In to Out')
  await app.press('Out length')
  await app.key('Mod+A')
  await app.type('14\n')
  const [x, y] = await middleOf(app, '[role=dialog] [aria-label=Overlap]')
  await app.dragPoints([x, y], [x + 20, y])
  await keepPictures(app, 'timeline')
  await app.press('Apply')
  // Leaving out the first letter finds the word whether or not it is written with a capital.
  // Presenting waits until the setting is in the file.
  await within(patience, () => JSON.stringify(app.json('**/files/Clicks.hesk')).includes('verlap'))

  await app.press('Present')
  await within(patience, () => app.count('ovc-slide-tile'))
  await pressInTurn(app, 'Outputs', 'Display 2')
  await within(patience, () => app.covers(2))
  const isLit = (picture: Picture, [x, y]: Box) => picture.brightness([x, y + 30, 1400, 60]) > 0.01
  // A busy machine may draw the change only when it is over, but not each time.
  await within(2 * patience, async () => {
    await app.tile(1)
    // The two clicks of the first slide come first; the next press, filmed below, changes the
    // slide.
    for (const state of ['10', '11']) {
      await app.press('Next')
      await within(patience, async () => shown(await app.display(2)) === state)
    }
    await sleep(2000)
    const film = await app.record(2, 9000, () => app.press('Next'))
    // Wants both texts lit more than a second after the new one came. If that is at 400 ms, a
    // frame at 1,500 ms counts and one at 1,300 ms does not, so a short crossfade is not taken for
    // the overlap.
    const cameAtMs = film.find((frame) => isLit(frame, middle))!.atMs
    return film.some((frame) => frame.atMs > cameAtMs + 1000 && isLit(frame, middle) && isLit(frame, lower))
  })
  // The overlap must also end, with the old text gone.
  await within(patience, async () => !isLit(await app.display(2), lower))
})

it('splits a slide of a song at the cursor and merges it again', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder() })
  // One text layer for each slide: the one that carries song lines, in the slide's first variant.
  // The number of them thus stands for the number of slides.
  const texts = () =>
    app
      .json<HeskFile>('**/Library/files/Hymn.hesk')
      .slides.map(({ variants }) => Object.values(variants)[0]!.layers.find(({ text }) => text?.songLines)!)
  // Puts a line's chords behind its words, so that 'Awake my soul' with D and G becomes 'Awake my
  // soul DG'.
  const lines = () =>
    texts().map(({ text }) =>
      (text!.songLines as SongLine[]).map(
        ({ lyrics, chords }) => `${lyrics} ${chords.map(({ chord }) => chord).join('')}`,
      ),
    )
  await within(patience, () => app.has('Untitled'))
  await app.press('Song')
  await within(patience, () => app.has('Chart'))
  await app.paste('Hymn\n\nVerse 1\nD        G\nAwake my soul\nA\nAnd with the sun')
  await within(patience, () => app.has('1 / 1 · Verse 1'))
  await app.press('Continue')
  await within(patience, () => app.has('Save to'))
  await app.key('Enter')
  await within(90, () => app.has('Edit presentation'))
  await app.press('Edit presentation')
  await within(patience, () => app.has('Slide'))
  const { x, y, width, height } = texts()[0]!
  await openText(app, [x + width / 2, y + height / 2])
  await within(patience, () => app.has('Split slide here'))
  // The first key goes to the end of the text and the second to the start of its last line, so the
  // split falls between the two lines.
  await app.key('Mod+End')
  await app.key('Home')
  await keepPictures(app, 'split')
  await app.press('Split slide here')
  await within(patience, () => texts().length === 2)
  // Chords have to move along with their line, and merging must restore both lines in order.
  expect(lines()).toEqual([['Awake my soul DG'], ['And with the sun A']])
  await app.press('Slide 2', { button: 'right' })
  await app.press('Merge with previous slide')
  await within(patience, () => texts().length === 1)
  expect(lines()).toEqual([['Awake my soul DG', 'And with the sun A']])
})
