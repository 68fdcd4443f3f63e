import { it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

interface SavedLayer {
  name: string
  x: number
  visible: boolean
  text?: { fontSize: number; fills: { color: string }[] }
}
interface Saved {
  slides: { variants: Record<string, { layers: SavedLayer[]; backgroundColor: string }> }[]
}

it('changes a text, its place and the slide behind it in the panel, and takes each back', async () => {
  const app = await start({ home: emptyFolder() })
  const variant = () => Object.values(app.json<Saved>('**/files/Road.hesk').slides[0]!.variants)[0]!
  const enter = async (field: string, text: string) => {
    // Edits within half a second are taken back together.
    await new Promise((resolve) => setTimeout(resolve, 700))
    await app.press(field)
    await app.key('Mod+A')
    await app.type(text)
    await app.key('Enter')
  }
  await openNewFile(app, 'Road')
  await writeWords(app, [200, 200, 960, 200], 'MMMM')
  await app.key('Escape')
  await enter('Font size', '150')
  await app.press('Text color: #ffffff')
  await enter('Hex color', 'ff0000')
  await app.key('Escape')
  await enter('X', '600')
  const look = ({ x, text }: SavedLayer) => [x, text?.fontSize, text?.fills[0]?.color]
  await within(30, () => look(variant().layers[0]!).join() === '600,150,#ff0000')

  await app.press('Layers')
  await app.press('Hide MMMM')
  await within(30, () => !variant().layers[0]!.visible)
  const ink = async () => (await app.picture('Slide')).brightness([620, 220, 400, 160])
  await within(30, async () => (await ink()) < 0.01)
  await app.key('Mod+Z', 4)
  await within(30, () => look(variant().layers[0]!).join() === '200,96,#ffffff')

  await app.key('Escape')
  await app.press('Properties')
  await enter('Background hex color', '00ff00')
  await within(30, () => variant().backgroundColor === '#00ff00')
  await app.key('Mod+Z')
  await within(30, () => variant().backgroundColor === '#000000')
  await app.quit()
})
