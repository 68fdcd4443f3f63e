import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { emptyFolder, start, within } from './driver/index.ts'

const text = (id: string) => ({
  id,
  type: 'text',
  name: id,
  x: 0,
  y: 0,
  width: 900,
  height: 200,
  zIndex: 0,
  text: { content: 'Amazing grace, how sweet the sound', fontFamily: 'Inter', fontSize: 80, fills: [] },
})
const slide = (order: number) => ({
  id: `s${order}`,
  name: `Slide ${order}`,
  order,
  primaryLanguage: 'en',
  primaryFormatId: 'hd',
  variants: {
    'en.hd.main': {
      canvasSize: { width: 1920, height: 1080 },
      layers: [1, 2, 3, 4, 5].map((id) => text(`s${order}-${id}`)),
    },
  },
})

it('has the last words on disk when the program is closed right after them', async () => {
  const home = emptyFolder()
  const folder = join(home, 'Sunday')
  const file = join(folder, 'files', 'Songs.hesk')
  const slides = Array.from({ length: 200 }, (_, order) => slide(order))
  const songs = {
    heskVersion: 1,
    id: 'songs',
    name: 'Songs',
    type: 'presentation',
    languages: ['en'],
    formats: ['hd'],
    slides,
  }
  mkdirSync(join(folder, 'files'), { recursive: true })
  const files = [{ filename: 'Songs.hesk', type: 'presentation', order: 0, id: 'songs' }]
  writeFileSync(join(folder, 'project.hesk'), JSON.stringify({ type: 'project', id: 'p', name: 'Sunday', files }))
  writeFileSync(file, JSON.stringify(songs))

  const app = await start({ home })
  const run = <T>(script: string) => app.run<T>(`(async () => { ${script} })()`)
  // The first start makes a project of its own.
  await within(40, () => app.run<boolean>(`Boolean(globalThis.__editorStore?.getState().currentProjectPath)`))
  await run(`await __projectFolder.openProjectByDesktopPath(${JSON.stringify(folder)})
    await __projectFolder.loadFromFolder()`)
  await run(`const { layers, updateLayer } = __editorStore.getState()
    updateLayer(layers[0].id, { text: { ...layers[0].text, content: 'the last words' } })`)
  await run(`await desktopAPI.collab.openWindow()`)
  const second = await app.page('Hesk Editor — Collab Test')
  await within(40, () => second.run<boolean>(`Boolean(globalThis.__projectFolder)`))
  // Two windows would overwrite each other's files.
  await second.run(`__projectFolder.openProjectByDesktopPath(${JSON.stringify(folder)}).then(() => true)`)
  const refusal = '"Sunday" is open in another window. Close it there first.'
  await within(30, async () => (await second.run<string | null>(`__projectFolder.error`)) === refusal)
  await app.quit()
  expect(readdirSync(folder).filter((name) => name.includes('.tmp-'))).toEqual([])
  const saved = JSON.parse(readFileSync(file, 'utf8')) as typeof songs
  expect(saved.slides).toHaveLength(200)
  expect(saved.slides[0]!.variants['en.hd.main'].layers[0]!.text.content).toBe('the last words')
})
