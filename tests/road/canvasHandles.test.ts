import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import {
  between,
  colorAt,
  dialogsGone,
  dragHandle,
  drawShape,
  emptyFolder,
  enterInField,
  keepPicture,
  openNewFile,
  quickAdd,
  savedLayers,
  start,
  within,
} from './driver/index.ts'

it('drags the numbers of shapes, also turned and flipped, each as one step', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Shapes')
  const last = () => savedLayers(app, 'Shapes').at(-1)!
  await drawShape(app, 'Chevron', [200, 200, 600, 400])
  await app.key('Mod+Shift+H')
  await within(20, () => app.isOn('Flip H'))
  // Mirrored, its point lies at the left and gets deeper to the right.
  await dragHandle(app, 'shape-chevron-point', [40, 0])
  await within(30, () => Number(last().shape!['chevronDepth']) > 0.35)
  await app.key('Mod+Z')
  await within(30, () => (last().shape!['chevronDepth'] ?? 0.25) === 0.25)
  expect(last().flipX).toBe(true)

  await drawShape(app, 'Rectangle', [1000, 600, 600, 400])
  await app.press('Rotate 90° counter-clockwise')
  await dragHandle(app, 'corner-radius-nw', [30, -30])
  await within(30, () => last().shape!.cornerRadius! > 50)

  await drawShape(app, 'Star', [300, 600, 400, 400])
  await dragHandle(app, 'shape-star-inner', [12, -16])
  await within(30, () => last().shape!.innerRadius! > 0.6)
  await keepPicture(app, 'shape-handles')

  await app.press('Snapshot: Main')
  await app.press('New snapshot…')
  await app.type('Dark\n')
  await within(20, () => app.has('Snapshot: Dark'))
  await dialogsGone(app)
  await app.key('Mod+A')
  await app.key('Delete')
  await drawShape(app, 'Rectangle', [1400, 100, 400, 300])
  await within(30, async () => (await app.slideTile(1)).hasInkOnlyIn([1380, 80, 440, 340]))
  await app.press('Snapshot: Dark')
  await keepPicture(app, 'snapshots')
  await app.press('Main')
  await within(30, async () => (await app.slideTile(1)).brightness([1400, 100, 400, 300]) < 0.1)
  await app.quit()
})

it('distorts, feathers and fades a picture, and cuts a soft oval out of it', async () => {
  const home = emptyFolder()
  const file = join(home, 'Red.png')
  await sharp({ create: { width: 800, height: 600, channels: 3, background: '#ff0000' } }).toFile(file)
  const app = await start({ home })
  await openNewFile(app, 'Picture')
  const layers = () => savedLayers(app, 'Picture')
  const isRed = async (x: number, y: number, low: number, high = 255) =>
    between((await colorAt(app, [x, y]))[0], low, high)
  await app.dropFiles([file], await app.slidePoint([960, 540]))
  await within(30, () => isRed(960, 540, 250))

  await quickAdd(app, 'corner pin')
  await dragHandle(app, 'free-distort-tl', [100, 80])
  await within(30, () => isRed(620, 300, 0, 10))
  await keepPicture(app, 'distort')
  await app.key('Escape')
  await within(30, () => isRed(620, 300, 250))

  await quickAdd(app, 'soft edge')
  await dragHandle(app, 'edge-feather-left', [100, 0])
  await within(30, () => isRed(660, 400, 40, 200))
  await app.key('Mod+Z')
  await app.key('Escape')

  await app.press('Hide and reveal')
  await app.press('Fade')
  await app.drag([600, 540], [1000, 540])
  await within(30, () => isRed(1100, 400, 0, 10))
  await dragHandle(app, 'mask-gradient-end', [140, 0])
  await within(30, () => isRed(1100, 400, 20, 200))
  await app.key('Mod+Z', 2)
  await within(30, () => isRed(1100, 400, 250))

  await app.press('Mark an area')
  await app.press('Oval')
  await app.dragBox([760, 390, 400, 300])
  await enterInField(app, 'Feather', '20')
  await keepPicture(app, 'area')
  await app.press('Hide')
  await within(
    30,
    async () => (await isRed(960, 540, 0, 10)) && (await isRed(760, 540, 40, 220)) && isRed(620, 300, 250),
  )
  await app.press('Cut out')
  await within(30, () => isRed(960, 540, 250))
  await within(30, () => layers().length === 2)
  expect(layers()[1]).toMatchObject({
    name: `${layers()[0]!.name} cutout`,
    masks: [{ textureSource: { assetHash: expect.any(String) } }],
  })
  await app.key('Mod+Z')
  await within(30, () => layers().length === 1)
  await app.resize(1024, 600)
  await keepPicture(app, 'area-small')
  await app.quit()
})
