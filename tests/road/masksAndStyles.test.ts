/*
 * Drives masks, layer styles and text effects by pointer and keyboard, and judges them by the
 * pixels of the slide and by the layers in the saved file. Where a control has to change the
 * drawing, the slide is compared before and after the step. The first test restarts the app on the
 * same home to see that the mask and the ink preset come back. Within a test the steps build on
 * the layers and the selection that earlier ones left.
 */
import { expect, it } from 'vitest'
import {
  chooseInField,
  colorAt,
  dialogsGone,
  drawShape,
  emptyFolder,
  enterInField,
  openNewFile,
  savedLayers,
  sleep,
  start,
  within,
  writeWords,
  type Program,
} from './driver/index.ts'
import { keepPictures, openSection, pressInTurn } from './driver/inspecting.ts'

const patience = 60

/**
 * Waits until the slide differs by more than 0.0005 from its picture before `act`. The pause comes
 * first so that an earlier change is drawn by then; arriving late, it would pass for the effect of
 * `act`.
 */
async function changesSlide(app: Program, act: () => Promise<unknown>): Promise<void> {
  await sleep(700)
  const before = await app.picture('Slide')
  await act()
  await within(patience, async () => (await app.picture('Slide')).difference(before) > 0.0005)
}

it('paints a mask, changes and deletes it, and keeps an ink preset', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  let app = await start({ home })
  // Reads the file and not the editor's state, so it lags behind a click and is mostly polled. A
  // layer without masks gives an empty list.
  const masks = () => savedLayers(app, 'Mask')[0]!.masks ?? []
  // Tells whether the rectangle is visible at x = 800: the brightest of the colour channels must
  // exceed 60. The heights used, 300 and 500, both lie within the rectangle, which spans 200 to
  // 800.
  const shows = async (y: number) => Math.max(...(await colorAt(app, [800, y]))) > 60
  const size = () => app.run<string>(`document.querySelector('[aria-label="Brush size"]').value`).then(Number)
  await openNewFile(app, 'Mask')
  await drawShape(app, 'Rectangle', [400, 200, 1000, 600])
  await openSection(app, 'Masks')
  await pressInTurn(app, 'Add mask', 'Painted mask')
  await within(patience, size)
  const first = await size()
  await dialogsGone(app)
  await app.key(']')
  await within(patience, async () => (await size()) > first)
  await app.drag([500, 500], [1200, 500])
  // The stroke along y = 500 hides the rectangle there, while y = 300 is beyond the brush and
  // stays visible. Inverting the mask must swap the two.
  await within(patience, async () => !(await shows(500)) && shows(300))
  await app.key('x')
  await within(patience, () => app.isOn('Show (X)'))
  await keepPictures(app, 'mask')
  await app.press('Invert')
  await within(patience, async () => (await shows(500)) && !(await shows(300)))
  await changesSlide(app, () => enterInField(app, 'Feather', '40'))
  await within(patience, () => masks()[0]!.feather === 40)
  await app.press(`Remove ${masks()[0]!.name}`)
  await within(patience, async () => !masks().length && shows(300))

  await pressInTurn(app, 'Add mask', 'Ink bleed', 'Toggle advanced ink bleed settings')
  await enterInField(app, 'Soften', '7')
  await app.press('Save current as preset')
  await app.type('Blotted\n')
  await keepPictures(app, 'ink')
  // The app may quit only when the mask is in the file, since the next start reads it from there.
  await within(patience, () => masks().length === 1)
  await app.quit()
  app = await start({ home })
  await within(60, async () => (await app.has('Slide')) && shows(300))
  await app.click(await app.slidePoint([800, 300]))
  await openSection(app, 'Masks')
  await pressInTurn(app, masks()[0]!.name!, 'Preset')
  await within(patience, () => app.has('Delete preset Blotted'))
})

it('draws all layer styles, pastes a look, and bends a text', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder() })
  // Counts the layers in the file that have a colour overlay, the style that gets copied below.
  const styled = () => savedLayers(app, 'Styles').filter(({ effects }) => effects?.['colorOverlayEnabled']).length
  const onLayer = async (point: [number, number], entry: string) => {
    await app.click(await app.slidePoint(point), { button: 'right' })
    await app.press(entry)
  }
  await openNewFile(app, 'Styles')
  // On black no shadow would show.
  await drawShape(app, 'Rectangle', [40, 40, 1100, 600])
  await app.press('Fill:')
  await enterInField(app, 'Hex color', '#707070')
  await app.key('Escape')
  await writeWords(app, [200, 760, 1000, 200], 'Morning has broken')
  await app.key('Escape')
  await drawShape(app, 'Rectangle', [200, 140, 700, 400])
  await openSection(app, 'Layer styles')
  const shading = ['Drop shadow', 'Inner shadow', 'Outer glow', 'Inner glow', 'Bevel']
  // Each style is removed before the next is added, so that it has to change the picture by
  // itself. The colour overlay comes last and stays, to be copied. The catch names the style that
  // failed.
  for (const style of [...shading, 'Gradient overlay', 'Color overlay']) {
    await changesSlide(app, () => pressInTurn(app, 'Add style', style)).catch(() =>
      expect.fail(`${style} is not drawn`),
    )
    if (style === 'Gradient overlay') await keepPictures(app, 'styles')
    if (style !== 'Color overlay') await app.press(`Remove ${style}`)
  }
  // The copy is taken from the small rectangle at [500, 300]. The point [1050, 100] lies on the
  // large one but beyond the small one, and [600, 800] is on the text, so three layers end up with
  // the overlay.
  await onLayer([500, 300], 'Copy Layer Style')
  await onLayer([1050, 100], 'Paste Layer Style')
  await sleep(700)
  await onLayer([600, 800], 'Paste Layer Style')
  await within(patience, () => styled() === 3)
  // Each paste has to be an undo step of its own: 3, then 2, then 1.
  for (const left of [2, 1]) {
    await app.key('Mod+Z')
    await within(patience, () => styled() === left)
  }

  // Selects the text, on which the stroke, the warp and the circle below are tried.
  await app.click(await app.slidePoint([600, 800]))
  await app.press('Add style')
  await app.press('Stroke')
  await changesSlide(app, async () => {
    await app.press('Color:')
    await enterInField(app, 'Hex color', '#ff0000')
    await app.key('Escape')
  })
  await openSection(app, 'Warp')
  await chooseInField(app, 'Warp style', 'Arch')
  await changesSlide(app, () => enterInField(app, 'Bend', '90'))
  await keepPictures(app, 'warp')
  // The warp goes first, so that the path is tried on unbent text.
  await pressInTurn(app, 'Remove warp', 'Text on a Path')
  await changesSlide(app, () => app.press('Set on a circle'))
  await app.press('Shadows')
  await keepPictures(app, 'circle')
})
