import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createTextLayer } from '../../../src/layers/factories.ts'
import { createEmptyPresentationManifest } from '../../../src/model/fileBuilders.ts'
import type { Box } from './picture.ts'
import type { Page } from './page.ts'
import { within } from './within.ts'

export function writeJson(path: string, content: object): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, JSON.stringify(content))
}

/** Before the program starts: a presentation in the library, with words in each of the boxes, a slide for each. */
export function putInLibrary(home: string, name: string, boxes: Box[], more: object = {}): void {
  const slides = boxes.map(([x, y, width, height]) => [{ ...createTextLayer(x, y, 'MMMM'), width, height }])
  putSlidesInLibrary(home, name, slides, more)
}

/** The same with any layers. The slides' ids are the name and their place, from 0. */
export function putSlidesInLibrary(home: string, name: string, contents: object[][], more: object = {}): void {
  const folder = join(home, 'Documents/Hesk Editor/Library')
  const file = createEmptyPresentationManifest(name, { width: 1920, height: 1080 })
  const slides = contents.map((layers, order) => {
    const variants = Object.entries(file.slides[0]!.variants).map(([key, variant]) => [key, { ...variant, layers }])
    return { ...file.slides[0], id: `${name} ${order}`, order, variants: Object.fromEntries(variants) as object }
  })
  const manifest = { type: 'project', heskVersion: 1, id: 'library', name: 'Library', role: 'library', files: [] }
  writeJson(join(folder, 'project.hesk'), manifest)
  writeJson(join(folder, `files/${name}.hesk`), { ...file, id: name, slides, ...more })
}

/** By typing, as a row of the playlist that is open. What the library has not read yet would become a mere title. */
export async function addToPlaylist(editor: Page, name: string): Promise<void> {
  await within(60, () => editor.has('Type an item to add'))
  await editor.type(name)
  const offered = `document.querySelector('#quick-entry-option-0').innerText`
  await within(60, () => editor.run<boolean>(`!${offered}.startsWith('Add "')`))
  await editor.key('Enter')
}

/** From the first screen to the console, with a presentation of the library loaded. */
export async function presentFromLibrary(editor: Page, name: string): Promise<void> {
  const whenThere = (text: string) => within(60, () => editor.has(text))
  for (const button of ['Present', 'New playlist…']) await whenThere(button).then(() => editor.press(button))
  await whenThere('New Playlist')
  await editor.type('Sunday')
  await editor.key('Enter')
  await addToPlaylist(editor, name)
  await whenThere('Control with Orvane')
  await editor.press('Control with Orvane')
  await whenThere('Program')
  await whenThere(name)
  await editor.press(name)
  await within(60, () => editor.count('ovc-slide-tile'))
}
