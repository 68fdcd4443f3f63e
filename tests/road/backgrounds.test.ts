import { expect, it } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createMotionFillProps } from '../../src/fills/fillMenu.ts'
import { createMotionRecipe } from '../../src/fills/generators/registry.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import { emptyFolder, presentFromLibrary, putSlidesInLibrary, sleep, start, within } from './driver/index.ts'

const patience = 40
const box = (fills: Fill[], more: object = {}) => ({
  ...createShapeLayer(0, 0, 'rect'),
  width: 1920,
  height: 1080,
  shape: { type: 'rect', fills },
  ...more,
})
const color = (value: string) => createFill('color', { color: value })
const isOrange = ([red, green, blue]: number[]) => red! > 220 && Math.abs(green! - 128) < 30 && blue! < 40

const swirl = createFill('video', createMotionFillProps({ ...createMotionRecipe('paper.swirl')!, speed: 0.5 }))
const source = { kind: 'slide-render' as const, ref: { literal: { fileId: 'Show', slideId: 'Show 3' } } }
const ellipse = { type: 'ellipse', x: 0, y: 0, width: 1920, height: 1080 }
const mask = { id: 'm', type: 'shape', visible: true, opacity: 1, blendMode: 'normal', shapeDefinition: ellipse }
const motion = { preset: 'spin', speed: 3 }
const slides = [
  [box([swirl])],
  [
    box([], { id: 'frame', type: 'frame', shape: undefined, fills: [], frame: {} }),
    box([color('#ffffff')], { parentId: 'frame', zIndex: 1, x: 600, y: 400, width: 700, height: 200, motion }),
  ],
  [box([createFill('image', { image: { source } })])],
  [
    box([color('#ffff00')]),
    box([], { id: 'group', type: 'group', shape: undefined, zIndex: 1, masks: [mask] }),
    box([color('#ff80ff')], { parentId: 'group', zIndex: 2, blendMode: 'multiply' }),
  ],
]

it(
  'moves a background alike on two displays, and shows what moves, blends or is borrowed',
  { timeout: 600_000 },
  async () => {
    const home = emptyFolder()
    putSlidesInLibrary(home, 'Show', slides)
    const app = await start({ home, displays: ['1920x1080', '1280x720', '1280x720'], outputResolution: 1 / 6 })
    await presentFromLibrary(app, 'Show')
    await app.tile(1)
    await app.press('Outputs')
    for (const display of [2, 3]) {
      await app.press(`Display ${display}`)
      await within(patience, async () => (await app.covers(display)) && (await app.display(display)).brightness() > 0.2)
      // By a clock of its own the second would be this far behind.
      if (display === 2) await sleep(8000)
    }
    const first = await app.display(2)
    await within(patience, async () => (await app.display(2)).difference(first, 40) > 0.2)
    await within(patience, async () => {
      const [one, other] = await Promise.all([app.display(2), app.display(3)])
      return one.difference(other, 40) < 0.1
    })
    await app.key('Escape')

    await app.press('Next')
    await within(patience, async () => (await app.display(2)).at(20, 20)[0] === 0)
    const resting = await app.display(2)
    await within(patience, async () => (await app.display(2)).difference(resting, 100) > 0.02)
    // The borrowed picture and then its source: both look alike.
    for (const place of [2, 3]) {
      await app.press('Next')
      await within(patience, () =>
        app.run<boolean>(`__editorStore.getState().ovcLiveSlide?.slideId === 'Show ${place}'`),
      )
      await within(patience, async () => {
        const picture = await app.display(2)
        return isOrange(picture.at(640, 360)) && picture.at(20, 20)[1] > 220
      })
    }
    await within(patience, () =>
      app.run<boolean>(`document.querySelectorAll('[data-testid=ovc-slide-tile] img').length === 4`),
    )
    // Drawn anew once the slide that it borrows from has its picture.
    const tile = `(() => {
      const pen = new OffscreenCanvas(3, 3).getContext('2d')
      pen.drawImage(document.querySelectorAll('[data-testid=ovc-slide-tile] img')[2], 0, 0, 3, 3)
      return [...pen.getImageData(1, 1, 1, 1).data]
    })()`
    await within(patience, async () => isOrange(await app.run<number[]>(tile)))
    expect(app.log).toMatch(/\[output:INFO\] \[RenderEngine\] .* draws with webgl/)
    expect(app.log).not.toContain('[BindGroup]')
  },
)
