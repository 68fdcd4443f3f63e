import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords, type Box, type Program } from './driver/index.ts'

interface Saved {
  slides: { variants: Record<string, { layers: { x: number; y: number; width: number; height: number }[] }> }[]
}
const layersOf = (app: Program) => Object.values(app.json<Saved>('**/files/Road.hesk').slides[0]!.variants)[0]!.layers
const near = (app: Program, expected: Box) => {
  const { x, y, width, height } = layersOf(app)[0]!
  return [x, y, width, height].every((value, index) => Math.abs(value - expected[index]!) <= 4)
}

it('takes words, a move and a size from the hand, saves each, and takes them back', async () => {
  const [drawn, placed]: Box[] = [
    [200, 200, 960, 200],
    [530, 510, 770, 140],
  ]
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Road')
  await writeWords(app, drawn!, 'MMMM')
  await within(30, () => JSON.stringify(layersOf(app)).includes('MMMM'))
  await app.key('Escape')
  await app.drag([680, 300], [1010, 610])
  await app.drag([1490, 710], [1300, 650])
  await within(30, () => near(app, placed!))
  await app.key('Mod+Z', 2)
  await within(30, () => near(app, drawn!))
  await app.key('Mod+Shift+Z', 2)
  await within(30, () => near(app, placed!))

  const ink = async (box: Box) => (await app.picture('Slide')).brightness(box)
  await within(30, async () => (await ink(placed!)) > 0.05)
  expect(await ink([200, 200, 300, 200])).toBeLessThan(0.02)

  await app.key('Mod+Z', 3)
  await within(30, () => layersOf(app).length === 0)

  // What another program copied, as a browser does with a picture.
  await app.run(`(async () => {
    const canvas = new OffscreenCanvas(400, 300)
    canvas.getContext('2d').fillStyle = '#fff'
    canvas.getContext('2d').fillRect(0, 0, 400, 300)
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': canvas.convertToBlob({ type: 'image/png' }) })])
  })()`)
  await app.key('Mod+V')
  await within(30, async () => (await ink([860, 440, 200, 200])) > 0.9)
  await within(30, () => JSON.stringify(layersOf(app)).includes('../assets/pasted-image.png'))
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})
