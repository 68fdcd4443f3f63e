import { expect, it } from 'vitest'
import {
  addBlankSlide,
  between,
  chooseInField,
  colorAt,
  drawShape,
  emptyFolder,
  enterInField,
  keepPicture,
  middleOf,
  openNewFile,
  quickAdd,
  savedLayers,
  start,
  within,
  writeWords,
  type Program,
} from './driver/index.ts'

/** The colour of the brightest letters in the upper half of the slide. */
async function inkOf(app: Program): Promise<string> {
  const picture = await app.picture('Slide')
  const counts = { white: 0, amber: 0, red: 0 }
  for (let y = 0; y < picture.height / 2; y++)
    for (let x = 0; x < picture.width; x++) {
      const [red, green, blue] = picture.at(x, y)
      if (red > 200) counts[blue > 100 ? 'white' : green > 110 ? 'amber' : 'red']++
    }
  // Handles are white whatever the letters are.
  return counts.amber > 20 ? 'amber' : counts.red > 20 ? 'red' : 'white'
}

it('tells of words that overflow, flows them in a star, and anchors them to a shape', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Text')
  const text = () => savedLayers(app, 'Text').find(({ type }) => type === 'text')!
  await drawShape(app, 'Rectangle', [1400, 700, 200, 200])
  await writeWords(app, [200, 200, 900, 220], 'One\nTwo\nThree\nFour')
  await app.key('Escape')
  await within(20, () => app.has('2 lines overflow'))
  await app.press('Box and background')
  await chooseInField(app, 'Background', 'Each line')
  await keepPicture(app, 'text-section')
  await enterInField(app, 'Line height', '0.5')
  await within(20, async () => !(await app.has('2 lines overflow')))
  await within(30, () => text().text!.lineHeight === 0.5)

  await app.press('Area Type')
  await app.press('Flow inside shape')
  await chooseInField(app, 'Shape', 'Star')
  await within(30, () => JSON.stringify(text().text!['area']).includes('star'))
  await app.press('Anchor')
  await chooseInField(app, 'Anchor to', 'rect shape')
  await keepPicture(app, 'anchor')
  await app.drag([1500, 800], [1500, 900])
  await within(30, () => between(text().y, 290, 310))

  await app.press('Slide 1', { button: 'right' })
  await app.press('Save as template…')
  await app.press('Save…')
  await app.type('Mine\n')
  await within(20, () => app.run<boolean>(`!document.querySelector('.MuiModal-root')`))
  await addBlankSlide(app)
  await quickAdd(app, 'Mine')
  await within(30, async () => (await colorAt(app, [1500, 900]))[0] > 90)
  await keepPicture(app, 'template-preview')
  await app.press('Apply to current')
  await within(30, () => savedLayers(app, 'Text', 1).length === 2)

  await app.press('Slide 2', { button: 'right' })
  await within(20, () =>
    app.run<boolean>(
      `document.querySelector('.MuiMenu-paper')?.style.opacity === '1' && !document.querySelector('.MuiMenu-paper').getAnimations().length`,
    ),
  )
  await app.press('Change template…')
  await within(60, () => app.run<boolean>(`!!document.querySelector('[role=dialog] [aria-pressed] [style*=blob]')`))
  await app.click(await middleOf(app, '[role=dialog] [aria-pressed]'))
  await within(30, () => app.run<boolean>(`document.querySelector('[role=dialog]').textContent.includes('Applied')`))
  await keepPicture(app, 'template-picker')
  await within(30, () => JSON.stringify(app.json('**/files/Text.hesk')).includes('templateSlideId'))
  await app.quit()
}, 600_000)

it('counts down on the canvas in amber and red, and a button on the slide runs its action', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Live')
  await writeWords(app, [200, 100, 1200, 300], 'Soon')
  await app.key('Escape')
  await chooseInField(app, 'Shows', 'Timers')
  await app.press('Add timer')
  await app.press('Color follows timer')
  // Long enough for a busy machine to see it amber.
  await enterInField(app, 'Duration of Timer', '0:40')
  expect(await inkOf(app)).toBe('white')
  await app.press('Start Timer')
  await within(30, async () => (await inkOf(app)) === 'amber')
  await keepPicture(app, 'timer')
  await within(90, async () => (await inkOf(app)) === 'red')

  await drawShape(app, 'Rectangle', [600, 700, 600, 200])
  await quickAdd(app, 'trigger')
  await app.press('Choose action...')
  await within(20, () => app.has('Choose action'))
  await keepPicture(app, 'actions')
  await app.press('Timer')
  await within(20, () => app.has('Label'))
  await app.press('Do')
  await app.press('Reset')
  await within(20, () => app.run<boolean>(`!document.querySelector('.MuiModal-root')`))
  await app.click(await app.slidePoint([100, 1000]))
  await app.key('i')
  await app.press('Button')
  await within(30, async () => (await inkOf(app)) === 'white')
  await app.quit()
}, 600_000)
