import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createTextLayer } from '../../../src/layers/factories.ts'
import { createEmptyPresentationManifest } from '../../../src/services/projectFolder/model/fileBuilders.ts'
import type { Box } from './picture.ts'

export function writeJson(path: string, content: object): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, JSON.stringify(content))
}

/** Before the program starts: a presentation in the library, with words in each of the boxes, a slide for each. */
export function putInLibrary(home: string, name: string, boxes: Box[], more: object = {}): void {
  const folder = join(home, 'Documents/Hesk Editor/Library')
  const file = createEmptyPresentationManifest(name, { width: 1920, height: 1080 })
  const slides = boxes.map(([x, y, width, height], order) => {
    const layers = [{ ...createTextLayer(x, y, 'MMMM'), width, height }]
    const variants = Object.entries(file.slides[0]!.variants).map(([key, variant]) => [key, { ...variant, layers }])
    return { ...file.slides[0], id: `${name} ${order}`, order, variants: Object.fromEntries(variants) as object }
  })
  const manifest = { type: 'project', heskVersion: 1, id: 'library', name: 'Library', role: 'library', files: [] }
  writeJson(join(folder, 'project.hesk'), manifest)
  writeJson(join(folder, `files/${name}.hesk`), { ...file, id: name, slides, ...more })
}
