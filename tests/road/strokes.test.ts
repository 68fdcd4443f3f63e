import { it } from 'vitest'
import { emptyFolder, openNewFile, start, within } from './driver/index.ts'

interface Shape {
  cornerRadius?: number
  strokes?: { width: number }[]
}
interface Saved {
  slides: { notes?: string; variants: Record<string, { layers: { shape?: Shape }[] }> }[]
}

it('gives a rectangle strokes and round corners, and its slide notes', async () => {
  const app = await start({ home: emptyFolder() })
  const slide = () => app.json<Saved>('**/files/Road.hesk').slides[0]!
  const shape = () => Object.values(slide().variants)[0]!.layers[0]!.shape!
  const widths = () =>
    shape()
      .strokes!.map(({ width }) => width)
      .join()
  const enter = async (field: string, text: string) => {
    await app.press(field)
    await app.key('Mod+A')
    await app.type(text)
    await app.key('Enter')
  }
  await openNewFile(app, 'Road')
  await app.press('Notes')
  await app.press('Presenter notes')
  await app.type('Pray first')
  await app.press('Shape')

  await app.dragBox([400, 300, 900, 400])
  await enter('Corner Radius', '900')
  await app.press('Add stroke')
  await enter('Stroke width', '40')
  await app.press('Add stroke')
  await within(30, () => widths() === '40,2' && shape().cornerRadius === 200 && slide().notes === 'Pray first')
  await within(30, async () => (await app.picture('Slide')).brightness([700, 270, 300, 20]) > 0.1)
  await app.press('Reorder stroke')
  await app.key('ArrowDown')
  await within(30, () => widths() === '2,40')
  await app.quit()
})
