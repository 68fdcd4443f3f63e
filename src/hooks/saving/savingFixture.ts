import type { Layer } from '../../layers/layer.ts'
import type { HeskFile } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { forgetProject } from './leaveProject.ts'
import { listStoreFiles } from './projectFiles.ts'
import { saveState } from './saveState.ts'

export const { getState, setState } = useEditorStore
export const projectPath = 'projects/Sunday'
export const canvas = { width: 1920, height: 1080 }
export const words = (id: string, content: string): Layer =>
  ({
    id,
    type: 'text',
    name: id,
    x: 0,
    y: 0,
    width: 100,
    height: 50,
    zIndex: 0,
    text: { content, fills: [] },
  }) as unknown as Layer

export const storedFile = (id: string, slides: Record<string, string>, more: Partial<HeskFile> = {}): HeskFile => ({
  heskVersion: 1,
  id,
  name: id,
  type: 'presentation',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  languages: ['en'],
  formats: ['hd'],
  defaultSize: canvas,
  slides: Object.entries(slides).map(([slideId, content], order) => ({
    id: slideId,
    name: slideId,
    order,
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    variants: { 'en.hd.main': { canvasSize: canvas, layers: [words(`${slideId}-words`, content)] } },
  })),
  ...more,
})
/** What a closed window leaves: nothing but the disk. */
export function forgetEverything(): void {
  forgetProject()
  setCurrentStorageBackend(null)
}

/**
 * A project on this disk, open in the store with its files known and none of them read. Without a place of its own it is
 * reached through the host.
 */
export async function openProject(
  disk: StorageBackend,
  files: HeskFile[] = [],
  place: StorageBackend | null = disk,
): Promise<void> {
  forgetEverything()
  if (place) setCurrentStorageBackend(place)
  const service = getProjectFileService()
  if (files.length) {
    const entries = files.map(({ id, type }, order) => ({ filename: `${id}.hesk`, type, order, id }))
    await disk.writeJSON(`${projectPath}/project.hesk`, { type: 'project', id: 'p', name: 'Sunday', files: entries })
    for (const file of files) await disk.writeJSON(`${projectPath}/files/${file.id}.hesk`, file)
  }
  const manifest = await service.openProject(projectPath, place ?? undefined)
  const listed = await listStoreFiles(service, manifest!)
  saveState.withoutMarks(() =>
    setState({ currentProjectPath: projectPath, currentProjectId: projectPath, files: listed }),
  )
}
export const fileOnDisk = (disk: TroubledBackend, name: string) =>
  disk.json<HeskFile>(`${projectPath}/files/${name}.hesk`)

type WithWords = { text?: { content?: string } }
/** The words of each slide, by slide id. */
export const wordsOf = (file: HeskFile | null): Record<string, string> =>
  Object.fromEntries(
    (file?.slides ?? [])
      .toSorted((a, b) => a.order - b.order)
      .map((slide) => [
        slide.id,
        Object.values(slide.variants)[0]!
          .layers.map((layer) => (layer as WithWords).text?.content)
          .join('|'),
      ]),
  )
/** Types into the first layer of the open slide. */
export function type(content: string): void {
  const [layer] = getState().layers
  getState().updateLayer(layer!.id, { text: { ...layer!.text!, content } } as Partial<Layer>)
}
