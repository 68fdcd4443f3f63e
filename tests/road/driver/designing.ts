import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Layer } from '../../../src/layers/layer.ts'
import { dialogsGone } from './firstFile.ts'
import type { Point } from './page.ts'
import type { Box } from './picture.ts'
import type { Program } from './program.ts'
import { sleep, within } from './within.ts'

interface Saved {
  slides: { name: string; variants: Record<string, { layers: Layer[] }> }[]
}

/** The layers of a slide's first variant, as they lie on the disk. */
export const savedLayers = (app: Program, file: string, slide = 0): Layer[] =>
  Object.values(app.json<Saved>(`**/files/${file}.hesk`).slides[slide]!.variants)[0]!.layers

export async function drawShape(app: Program, kind: string, box: Box): Promise<void> {
  await app.press('All shapes')
  await app.press(kind)
  await dialogsGone(app)
  await app.dragBox(box)
}

export async function enterInField(app: Program, field: string, text: string): Promise<void> {
  // Edits within half a second are taken back together.
  await sleep(700)
  await app.press(field)
  await app.key('Mod+A')
  await app.type(text)
  await app.key('Enter')
}

/** Opens a text of the slide for writing. The canvas takes no press before it has drawn the slide. */
export async function openText(app: Program, point: Point): Promise<void> {
  await within(60, async () => {
    await app.click(await app.slidePoint(point), { times: 2 })
    await within(5, () => app.run<boolean>('document.activeElement.matches("textarea")'))
    return true
  })
}

/** The middle of an element, in pixels of the window. */
export async function middleOf(app: Program, selector: string): Promise<Point> {
  const element = `document.querySelector(${JSON.stringify(selector)})`
  await within(40, () => app.run<boolean>(`Boolean(${element}?.getClientRects().length)`))
  return app.run<Point>(
    `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(${element}.getBoundingClientRect())`,
  )
}

/** Drags a handle of the canvas by so many pixels of the window. */
export async function dragHandle(app: Program, id: string, [dx, dy]: Point): Promise<void> {
  const [x, y] = await middleOf(app, `[data-handle-id="${id}"]`)
  await app.dragPoints([x, y], [x + dx, y + dy])
}

/** What the canvas shows at a point of the slide. */
export async function colorAt(app: Program, [x, y]: Point): Promise<[number, number, number]> {
  const picture = await app.picture('Slide')
  return picture.at((x * picture.width) / 1920, (y * picture.width) / 1920)
}

export async function quickAdd(app: Program, words: string): Promise<void> {
  await app.press('Quick Add')
  await within(40, () => app.run<boolean>(`document.activeElement.placeholder?.startsWith('Add…')`))
  await app.type(`${words}\n`)
}

/** Leaves a picture of the window for whoever judges its looks, where `HESK_TEST_PICTURES` names a folder. */
export async function keepPicture(app: Program, name: string): Promise<void> {
  const folder = process.env['HESK_TEST_PICTURES']
  if (!folder) return
  await sleep(600)
  writeFileSync(join(folder, `${name}.png`), (await app.picture()).png)
}

/** Picks from a list of the system's own, whose rows no press reaches. */
export async function chooseInField(app: Program, field: string, option: string): Promise<void> {
  await within(40, () =>
    app.run<boolean>(`(() => {
      const list = [...document.querySelectorAll('select')].find((one) =>
        [one.ariaLabel, one.labels[0]?.firstChild.textContent].includes(${JSON.stringify(field)}))
      list.value = [...list.options].find((one) => one.text === ${JSON.stringify(option)}).value
      return list.dispatchEvent(new Event('change', { bubbles: true }))
    })()`),
  )
}
