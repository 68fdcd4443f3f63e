import { expect, it } from 'vitest'
import type { ControlPage } from '../../src/hooks/editorStore/controlPagesSlice.ts'
import { black, emptyFolder, inkOnlyIn, putInLibrary, start, within, type Box } from './driver/index.ts'

const A: Box = [100, 100, 800, 140]
const patience = 40

it('makes buttons that show a presentation and clear it, then removes one and hides the row', async () => {
  const home = emptyFolder()
  putInLibrary(home, 'Welcome', [A])
  const app = await start({ home, displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 })
  const press = async (...names: string[]) => {
    for (const name of names) {
      await within(patience, () => app.has(name))
      await app.press(name)
    }
  }
  const saved = () => app.json<{ pages: ControlPage[] }>('**/Settings/control-pages.json').pages[0]!.buttons
  const addButton = async (label: string, ...choices: string[]) => {
    await press('Add button')
    await within(patience, () => app.has('New Button'))
    await app.type(label)
    await press(...choices)
    await press('Save')
    await within(patience, () => saved().at(-1)?.label === label)
  }
  await press('Present')
  await addButton('Walk in', 'Choose presentation…', 'Welcome')
  await addButton('Dark', 'Action', 'Clear slide')
  await press('Outputs')
  await app.press('Display 2')
  await within(patience, () => app.covers(2))
  await press('Walk in')
  await within(patience, () => inkOnlyIn(app.display(2), A))
  await press('Dark')
  await within(patience, () => black(app.display(2)))

  await app.press('Dark', { button: 'right' })
  await press('Remove button')
  await within(patience, () => saved().length === 1)
  await press('Hide buttons')
  await within(patience, () => app.has('Show buttons'))
  await expect.poll(() => app.has('Walk in')).toBe(false)
  await press('Show buttons')
  await within(patience, () => app.has('Walk in'))
})
