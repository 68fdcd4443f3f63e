import { expect, it } from 'vitest'
import {
  colorAt,
  drawShape,
  emptyFolder,
  enterInField,
  middleOf,
  openNewFile,
  savedLayers,
  sleep,
  start,
  within,
  writeWords,
  type Picture,
} from './driver/index.ts'

/** Whether anything is red in the left and in the right part of a picture. */
function redSides(picture: Picture, borderShare: number): boolean[] {
  const sides = [false, false]
  for (let y = 0; y < picture.height; y++)
    for (let x = 0; x < picture.width; x++) {
      const [red, green] = picture.at(x, y)
      if (red > 150 && green < 60) sides[x < picture.width * borderShare ? 0 : 1] = true
    }
  return sides
}

it('makes one word bold and red, on the canvas, the tile and the disk', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Word')
  await writeWords(app, [200, 200, 1400, 200], 'MMMMM WWWW')
  await app.key('Shift+ArrowLeft', 4)
  await app.press('Bold')
  await app.press('Text color: #ffffff')
  await enterInField(app, 'Hex color', 'ff0000')
  await app.key('Escape')
  // The colour's menu closes first, then the typing ends: the selection's blue lies over the letters until then.
  await within(20, () => app.run<boolean>(`!document.querySelector('.MuiPopover-root')`))
  await app.key('Escape')
  await within(20, async () => !(await app.has('Text on the slide')))
  const border = 600 / 1920
  await within(30, async () => redSides(await app.picture('Slide'), border).join() === 'false,true')
  await within(30, async () => redSides(await app.slideTile(1), border).join() === 'false,true')
  const words = () => savedLayers(app, 'Word')[0]!.text!.structuredText!.lines[0]!.words
  await within(30, () => words()[1]!.style?.fill === '#ff0000')
  expect(words().map(({ style }) => style?.fontWeight)).toEqual([undefined, 700])
  await app.quit()
})

it('leaves the background alone, and layers where they are when they go into a frame', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Frames')
  const layers = () => savedLayers(app, 'Frames')
  await app.press('Gradient')
  await app.press('Frame')
  await app.dragBox([1200, 500, 600, 400])
  await drawShape(app, 'Rectangle', [1400, 700, 100, 100])
  await app.key('Escape')
  await app.dragBox([100, 100, 1000, 200])
  const isShapeShown = async () => (await colorAt(app, [1450, 750]))[0] === 204
  await within(30, isShapeShown)
  await app.press('Layers')
  await within(30, () => layers().length === 3)
  const rowOf = (type: string) =>
    middleOf(app, `[data-layer-row="${layers().findLast((one) => one.type === type)!.id}"]`)
  await app.dragPoints(await rowOf('shape'), await rowOf('frame'))
  await within(30, () => layers().some(({ parentId, x, y }) => parentId && x === 200 && y === 200))
  await sleep(1000)
  expect(await isShapeShown()).toBe(true)
  expect(layers().find(({ tier }) => tier === 'background')).toMatchObject({ x: 0, y: 0 })

  await app.click(await rowOf('frame'), { times: 2 })
  await app.type('Card\n')
  await within(30, () => layers().some(({ name }) => name === 'Card'))
  await app.quit()
})
