import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within, type Program } from './driver/index.ts'

interface Saved {
  slides: { variants: Record<string, { layers: { type: string; x: number; y: number; parentId?: string }[] }> }[]
}
const layersOf = (app: Program) => Object.values(app.json<Saved>('**/files/Road.hesk').slides[0]!.variants)[0]!.layers

/** Middle of the ruler above the slide. */
const topRuler = `(() => {
  const { left, top, width, height } = document.querySelector('[data-ruler=top]').getBoundingClientRect()
  return [left + width / 2, top + height / 2]
})()`
/** The window's point at this height of the slide. */
const slideHeight = (y: number) => `(() => {
  const { left, top, height } = document.querySelector('[data-editor-overlay]').getBoundingClientRect()
  return [left + 300, top + (${y} / 1080) * height]
})()`

it('draws shapes, holds them to a guide out of the ruler, and groups them', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Road')
  await app.press('Shape')
  await app.dragBox([200, 100, 300, 200])
  await app.press('Shape')
  await app.dragBox([700, 130, 100, 100])
  await app.key('Mod+R')
  await within(30, () => app.run<boolean>(`document.querySelector('[data-ruler=top]') !== null`))
  await app.dragPoints(await app.run(topRuler), await app.run(slideHeight(800)))
  await within(30, () => app.run<boolean>(`document.querySelector('[data-guide-id]') !== null`))
  const guide = await app.run<number>(`Number(document.querySelector('[data-guide-id]').ariaValueNow)`)

  // Its upper edge comes to within a few pixels of the guide, which takes it the rest of the way.
  await app.drag([350, 200], [350, 200 + guide - 100 + 5])
  await within(30, () => layersOf(app)[0]?.y === guide)

  await app.key('Mod+A')
  await app.key('Mod+G')
  await within(30, () => layersOf(app).filter(({ parentId }) => parentId).length === 2)
  await app.key('Shift+ArrowRight')
  await within(30, () => layersOf(app).some(({ type, x }) => type === 'shape' && Math.abs(x - 210) <= 2))
  await app.key('Mod+Z', 2)
  await within(30, () => layersOf(app).length === 2)
  expect(Math.abs(layersOf(app)[0]!.x - 200)).toBeLessThanOrEqual(2)
  await app.quit()
})
