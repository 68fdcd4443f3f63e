import { mkdirSync, writeFileSync } from 'node:fs'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { startInTestFolder } from '../../../../host/files/testFolders.ts'
import { registerFsHandlers } from '../../../../host/ipc/fsHandlers.ts'
import { createLibraryFsAdapters } from './libraryReady.ts'
import { LibraryService } from './LibraryService.ts'

/** Run with `tsx`. The page and the host share this process: a stall here is more than a page's own. */
const [projects, filesEach, slidesEach] = [300, 7, 30]
const host = startInTestFolder()
registerFsHandlers(host)
const workspaceRoot = host.at('home/workspace')

function fillWorkspace(): void {
  const layer = { id: 'layer', type: 'text', name: 'Words', text: { content: 'Amazing grace, how sweet the sound' } }
  const variants = { 'en.hd.main': { canvasSize: { width: 1920, height: 1080 }, layers: [layer, layer, layer] } }
  const slides = Array.from({ length: slidesEach }, (_, order) => ({ id: `slide ${order}`, name: '', order, variants }))
  for (let project = 0; project < projects; project++) {
    const folder = `${workspaceRoot}/Projects/Project ${project}`
    mkdirSync(`${folder}/files`, { recursive: true })
    writeFileSync(`${folder}/project.hesk`, JSON.stringify({ type: 'project', id: `p${project}`, name: '' }))
    for (let file = 0; file < filesEach; file++) {
      const content = {
        id: `f${project}.${file}`,
        type: 'presentation',
        name: `Song ${file}`,
        song: { key: 'G' },
        slides,
      }
      writeFileSync(`${folder}/files/${file}.hesk`, JSON.stringify(content, null, 2))
    }
  }
}

async function measure(name: string, run: () => unknown): Promise<void> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const startedAt = performance.now()
  await run()
  const ms = performance.now() - startedAt
  delay.disable()
  console.log(`${name.padEnd(40)} ${ms.toFixed(0)} ms, longest stall ${(delay.max / 1e6).toFixed(1)} ms`)
}

try {
  fillWorkspace()
  const library = new LibraryService()
  const places = { workspaceRoot, ...createLibraryFsAdapters(host.page.fs) }
  await measure(`scan ${projects} projects, ${projects * filesEach} files`, () => library.initialize(places))
  const second = new LibraryService()
  await measure('start again from the cache', () => second.initialize(places))
  if (second.listPresentations().length !== projects * filesEach) throw new Error('The library is not complete')
  await measure('compare the cache with the disk', () => second.revalidate())
  await measure('list songs 10 times', () => {
    for (let count = 0; count < 10; count++) second.listSongs({ title: 'song 3' })
  })
} finally {
  await host.end()
}
