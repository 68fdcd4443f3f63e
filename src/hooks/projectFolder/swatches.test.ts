import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { createSwatch } from '../../fills/swatches.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { box } from '../editorStore/storeFixture.ts'
import { forgetEverything, getState, storedFile } from '../saving/savingFixture.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

let disk: TroubledBackend
const fileOf = (name: string) => `projects/${name}/settings/swatches.json`
const color = (name: string, value = '#112233') =>
  createSwatch({ kind: 'color', name, value }, { editable: true, replaceable: true }, {})
const names = (swatches: Record<string, Swatch>) =>
  Object.values(swatches)
    .map((swatch) => `${swatch.name} ${String(swatch.value)}`)
    .sort()
const onDisk = async (name: string) =>
  names((await disk.json<{ swatches: Record<string, Swatch> }>(fileOf(name))).swatches)
async function open(name: string): Promise<void> {
  await folder.openProjectByDesktopPath(`projects/${name}`)
  await folder.loadFromFolder()
}

beforeEach(async () => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  setCurrentStorageBackend(disk)
  for (const name of ['morning', 'evening']) {
    const files = [{ filename: 'a.hesk', type: 'presentation', order: 0 }]
    await disk.writeJSON(`projects/${name}/project.hesk`, { type: 'project', id: name, name, files, settings: {} })
    await disk.writeJSON(`projects/${name}/files/a.hesk`, storedFile('a', { a1: 'one' }))
    const stored = { ...color(name), id: `of-${name}` }
    await disk.writeJSON(fileOf(name), { colors: ['older'], swatches: { [stored.id]: stored } })
  }
})
afterEach(async () => {
  disk.unreadable = []
  await folder.closeProject()
  forgetEverything()
  vi.restoreAllMocks()
})

it('brings edits of swatches back after closing, and keeps each project to its own', async () => {
  await open('morning')
  getState().addSwatch(color('new'))
  getState().updateSwatch('of-morning', { value: '#aabbcc' })
  await open('evening')
  expect(names(getState().swatches)).toEqual(['evening #112233'])
  getState().deleteSwatch('of-evening')
  await open('morning')
  expect(names(getState().swatches)).toEqual(['morning #aabbcc', 'new #112233'])
  expect(await onDisk('evening')).toEqual([])
  expect(await disk.json(fileOf('morning'))).toMatchObject({ colors: ['older'] })
  // Nothing changed: nothing is written.
  disk.writes = []
  await folder.closeProject()
  expect(disk.writes).not.toContain(fileOf('morning'))
})

it('never replaces swatches that can not be read, and says so before new ones are lost', async () => {
  const confirm = vi.spyOn(confirmService, 'confirm').mockResolvedValue(false)
  disk.unreadable = [fileOf('morning')]
  await open('morning')
  getState().addSwatch(color('new'))
  expect(await folder.closeProject()).toBe(false)
  expect(confirm.mock.calls[0]![0].body).toContain('swatches')
  expect(await onDisk('morning')).toEqual(['morning #112233'])
  disk.unreadable = []
  expect(await folder.closeProject()).toBe(true)
  expect(await onDisk('morning')).toEqual(['morning #112233', 'new #112233'])
})

it('links the fills of every slide, also what was drawn a moment ago, and brings the link back', async () => {
  await open('morning')
  getState().addLayer(box('band', { fills: [createFill('color', { color: '#FF0000' })] }))
  const { swatchId } = getState().promoteLayerFill({
    layerId: getState().layers.find((layer) => layer.name === 'band')!.id,
    fillKind: 'color',
    literalValue: '#FF0000',
    name: 'Red',
  })
  await folder.closeProject()
  await open('morning')
  const band = getState().layers.find((layer) => layer.name === 'band')
  expect(band!.fills).toMatchObject([{ color: '#FF0000', colorRef: { swatchId, source: 'project' } }])
  expect(getState().swatches[swatchId]).toMatchObject({ name: 'Red', value: '#FF0000' })
})
