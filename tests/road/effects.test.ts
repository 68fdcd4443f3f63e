import { it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

interface Saved {
  slides: { variants: Record<string, { layers: { effects?: object; fx?: { filters: object } }[] }> }[]
}

it('gives a text a glow and darkens it, on the canvas and in the file', async () => {
  const app = await start({ home: emptyFolder() })
  const saved = () => Object.values(app.json<Saved>('**/files/Road.hesk').slides[0]!.variants)[0]!.layers[0]
  const light = async () => (await app.picture('Slide')).brightness([220, 220, 900, 160])
  const enter = async (field: string, text: string) => {
    await app.press(field)
    await app.key('Mod+A')
    await app.type(text)
    await app.key('Enter')
  }
  await openNewFile(app, 'Road')
  await writeWords(app, [200, 200, 960, 200], 'MMMM')
  await app.key('Escape')
  await within(30, async () => (await light()) > 0.02)
  const plain = await light()

  await app.press('Layer styles')
  await app.press('Add style')
  await app.press('Outer glow')
  await enter('Spread', '40')
  await within(30, async () => (await light()) > plain * 1.3)

  await app.press('Hide Outer glow')
  await app.press('Layer styles')
  await app.press('Adjustments')
  await app.press('Add adjustment')
  await app.press('Search adjustments')
  await app.type('bright')
  await app.key('Enter')
  await enter('Brightness', '-60')
  await within(30, async () => (await light()) < plain * 0.7)
  await within(
    30,
    () =>
      /"outerGlowSpread":40/.test(JSON.stringify(saved()?.effects)) &&
      /"brightness":-60/.test(JSON.stringify(saved()?.fx)),
  )
})
