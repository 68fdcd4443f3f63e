import { expect, it } from 'vitest'
import { colorAt, drawShape, emptyFolder, openNewFile, savedLayers, start, within } from './driver/index.ts'
import { keepPictures, pressInTurn } from './driver/inspecting.ts'

const patience = 90
/** The browser's own camera shows a green ground. */
const isGreen = ([red, green]: number[]) => green! > 100 && red! < 60
const isInverted = ([red, green]: number[]) => red! > 200 && green! < 160

it('adds a camera, gives it an effect, and puts it on a shape', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  const app = await start({ home, env: { HESK_TEST_DEVICES: '1' } })
  const preview = async () => (await app.picture('Preview of Desk')).at(20, 80)
  await openNewFile(app, 'Camera')
  await drawShape(app, 'Rectangle', [400, 200, 1000, 600])
  await pressInTurn(app, 'Add fill', 'Live Input', 'Input', 'Manage inputs…', 'Add Input')
  await keepPictures(app, 'input-kinds')
  await pressInTurn(app, 'NDI source', 'Browse…')
  await within(patience, () => app.has('NDI sources'))
  await app.key('Escape')
  await pressInTurn(app, 'Back', 'Camera', 'fake_device_0', 'Name')
  await keepPictures(app, 'input-camera')
  await app.type('Desk\n')
  await within(patience, async () => isGreen(await preview()))
  await app.press('Add effect')
  await app.type('invert\n')
  await within(patience, async () => isInverted(await preview()))
  await keepPictures(app, 'input-detail')
  await app.press('All inputs')
  await within(patience, () => app.has('Desk'))
  await keepPictures(app, 'input-list')

  await pressInTurn(app, 'Close', 'Input', 'Desk')
  await within(patience, async () => isInverted(await colorAt(app, [480, 500])))
  await keepPictures(app, 'input-fill')
  const video = () => savedLayers(app, 'Camera')[0]!.shape!.fills!.at(-1)!.video!
  await within(patience, () => video().liveInput?.protocol === 'webcam')
  await app.press('Use a media file instead')
  await within(patience, () => !video().liveInput)
  expect(video().source).toBeUndefined()

  await pressInTurn(app, 'Add fill', 'Live Input', 'Input', 'Desk')
  await within(patience, () => !!video().liveInput && !!video().assetHash)
  await app.quit()
  const withoutCamera = await start({ home })
  await within(patience, async () => isInverted(await colorAt(withoutCamera, [480, 500])))
})
