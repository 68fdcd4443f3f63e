import { afterEach, expect, it, vi } from 'vitest'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { canvas, forgetEverything, getState, storedFile, words } from '../saving/savingFixture.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

afterEach(async () => {
  await folder.closeProject()
  forgetEverything()
  vi.restoreAllMocks()
})

const layers = [words('l', 'Amazing grace')]
const variant = { canvasSize: canvas, layers }
const times = { createdAt: '2020-01-01T00:00:00.000Z', updatedAt: '2020-01-01T00:00:00.000Z' }
const slide = { id: 's', name: 'Verse', order: 0, variants: { 'en.widescreen.main': variant } }
const inFile = { 'files/a.hesk': storedFile('a', { s: 'Amazing grace' }) }
const inFolder = {
  'slides/index.json': { slides: [{ ...slide, variants: [] }] },
  'slides/s.json': { ...slide, ...times, variants: { 'en.widescreen.main': { ...variant, ...times, key: 'x' } } },
}

it.each([
  ['no level, its slide in the manifest', { slides: [{ id: 's', name: 'Verse', layers }] }, {}],
  ['level 1, its slide in a folder', { schemaVersion: 1 }, inFolder],
  ['level "1.0"', { schemaVersion: '1.0', files: [{ filename: 'a.hesk', type: 'presentation', order: 0 }] }, inFile],
  ['level 2, its slide in the manifest', { schemaVersion: 2, slides: { s: slide } }, {}],
  ['level 3, files not listed', { schemaVersion: 3 }, { ...inFile, 'swatches.json': { swatches: {} } }],
  ['level 4, old media list', { schemaVersion: 4 }, { ...inFile, 'assets/manifest.json': { assets: {} } }],
])('opens a project of %s with all its slides, and changes it once', async (_name, manifest, files) => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const disk = new TroubledBackend()
  setCurrentStorageBackend(disk)
  await disk.writeJSON('projects/old/project.hesk', { id: 'p', name: 'Old hymns', ...times, ...manifest })
  for (const [path, content] of Object.entries(files)) await disk.writeJSON(`projects/old/${path}`, content)

  const open = async () => {
    await folder.openProjectByDesktopPath('projects/old')
    expect(await folder.loadFromFolder()).toMatchObject({ success: true, slidesSync: 1 })
    expect(getState()).toMatchObject({ activeSlideId: 's', layers: [{ text: { content: 'Amazing grace' } }] })
    await folder.closeProject()
  }
  await open()
  expect(await disk.json('projects/old/project.hesk')).toMatchObject({ schemaVersion: 5, files: [{}] })
  disk.writes = []
  const paths = disk.getAllPaths()
  await open()
  expect([disk.writes, disk.getAllPaths()]).toEqual([[], paths])
})
