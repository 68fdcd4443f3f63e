import { expect, it } from 'vitest'
import {
  between,
  chooseInField,
  colorAt,
  emptyFolder,
  enterInField,
  openNewFile,
  savedLayers,
  start,
  within,
} from './driver/index.ts'
import { keepPictures, makeMedium, pressInTurn } from './driver/inspecting.ts'
import type { Picture, Pixel } from './driver/picture.ts'

const patience = 30
/** A box on green: red, from 4 s blue, from 30 s white. */
const box = (color: string, from: number) => `drawbox=100:50:120:80:${color}:fill:enable='gte(t,${from})'`
const scene = ['color=0x00ff00:s=320x180:r=10:d=40', box('red', 0), box('blue', 4), box('white', 30)].join()

it('trims a clip, gives it a poster, a fade and a key, and shows all of it', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder(), displays: ['1920x1080', '1280x720'], outputResolution: 1 / 6 })
  const clip = () => savedLayers(app, 'Clip')[0]!
  await openNewFile(app, 'Clip')
  const file = makeMedium('clip.webm', scene, '-c:v', 'libvpx', '-deadline', 'realtime')
  await app.dropFiles([file], await app.slidePoint([960, 540]))
  await within(patience, clip)
  const { x, y, width, height } = clip()
  const [middle, corner] = [0.5, 0.1].map((share): [number, number] => [x + width * share, y + height * share])
  await within(patience, async () => (await colorAt(app, middle!))[0] > 200)
  await app.click(await app.slidePoint(middle!), { times: 2 })
  await within(patience, () => app.has('Clip timeline'))
  await enterInField(app, 'In', '5')
  await enterInField(app, 'At', '35')
  await app.press('Use this frame as the poster')
  await enterInField(app, 'Fade in', '4')
  // Slowly, so that a busy machine still finds the box blue.
  await chooseInField(app, 'Speed', '0.25×')
  await app.press('Chroma key')
  await keepPictures(app, 'clip')
  await app.key('Escape')
  await within(patience, () => JSON.stringify(clip()).includes('chromaKey'))
  expect(clip().shape!.fills![0]!.video).toMatchObject({ startTime: 5, posterTime: 35, fadeIn: 4 })
  await within(patience, async () => Math.min(...(await colorAt(app, middle!))) > 200)
  await keepPictures(app, 'clip-row')

  await app.press('Present')
  await within(patience, () => app.count('ovc-slide-tile'))
  await pressInTurn(app, 'Outputs', 'Display 2')
  await within(patience, () => app.covers(2))
  await app.tile(1)
  const look = (picture: Picture) =>
    [middle!, corner!].map(([left, top]) => picture.at(left / 1.5, top / 1.5)) as [Pixel, Pixel]
  await within(60, async () => {
    const [[red, , blue], [, green]] = look(await app.display(2))
    if (red > 60 || green > 60 || !between(blue, 230, 255)) throw new Error(String([red, green, blue]))
    return true
  })
  // Pressed again, it begins anew. A display that is slow to load a clip at first joins it later than it fades.
  const isFading = (frame: Picture) => between(look(frame)[0][2], 50, 200)
  await within(90, async () => (await app.record(2, 6000, () => app.tile(1))).some(isFading))
})
