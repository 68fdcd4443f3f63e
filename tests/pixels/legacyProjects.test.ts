import { beforeEach, expect, it, vi } from 'vitest'
import { createShapeLayer } from '../../src/layers/factories.ts'
import { readLegacyProject } from '../../src/services/projectFolder/legacy/legacyProjectStore.ts'
import { buildProjectPackage, readProjectPackage } from '../../src/services/projectFolder/packages/singleFilePackage.ts'
import { useEditorStore } from '../../src/hooks/useEditorStore.ts'

const { getState } = useEditorStore
const picture = 'data:image/png;base64,iVBORw0KGgo='
beforeEach(() => localStorage.clear())

it('keeps a project of the older kind in the browser, saves it by itself and deletes it whole', async () => {
  const id = await getState().createProject('Carols', { width: 1080, height: 1080 })
  expect(getState()).toMatchObject({ currentProjectId: id, saveStatus: 'saved', isDirty: false })
  expect(getState().slides[0]).toMatchObject({ designRole: 'title', primaryFormatId: 'square' })
  getState().addLayer(createShapeLayer(10, 10, 'rect'))
  expect(getState().isDirty).toBe(true)
  await vi.waitFor(async () => expect((await readLegacyProject(id))!.designs[0]!.layers).toHaveLength(1), 5000)
  await vi.waitFor(() => expect(getState()).toMatchObject({ saveStatus: 'saved', isDirty: false }))
  await getState().createProject('Other')
  await getState().loadProject(id)
  expect(getState()).toMatchObject({ currentProjectName: 'Carols', documents: [{ type: 'generic' }] })
  expect(getState().layers).toHaveLength(1)
  await getState().deleteProject(id)
  expect(getState()).toMatchObject({ currentProjectId: null, saveStatus: 'idle' })
  await expect(getState().loadProject(id)).rejects.toThrow(`Project not found: ${id}`)
})

it('takes a project with its pictures to one file and back', async () => {
  await getState().createProject('Carols')
  const image = (id: string) => ({ id, type: 'image', image: { src: picture } })
  const masked = { id: 'm', type: 'shape', masks: [{ id: 'x', textureSource: { src: picture } }] }
  const data = { ...getState()._getProjectDataForSave(), layers: [image('a'), image('b'), masked] }
  const bytes = (await buildProjectPackage(data)) as Uint8Array<ArrayBuffer>
  const back = await readProjectPackage(new Blob([bytes]))
  expect(back.layers).toEqual(data.layers)
  expect(back).toMatchObject({ name: 'Carols', slides: [{ designRole: 'title' }] })
  expect(back.id).not.toBe(data.id)
})
