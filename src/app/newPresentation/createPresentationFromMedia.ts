import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { getDefaultSaveTargetProject } from '../../hooks/projectFolder/importTarget.ts'
import { filesPlaced } from '../../hooks/saving/fileTurns.ts'
import { savingPorts } from '../../hooks/saving/savingPorts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { storedAssetSource } from '../../services/projectFolder/assets/assetRecords.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { createBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { createEmptyPresentationManifest } from '../../services/projectFolder/model/fileBuilders.ts'
import { generateUuid } from '../../services/projectFolder/model/ids.ts'
import type { HeskFile } from '../../services/projectFolder/model/records.ts'
import { openNamedProject } from '../frame/files/workspaceProjects.ts'
import { writeIntoProject } from '../frame/files/writeIntoProject.ts'
import { projectFolder } from '../projectFolder.ts'

/** Where new content goes, as the person chose. */
export type NewContentLocation = { kind: 'library' } | { kind: 'project'; projectId: string }
export interface MadePresentation {
  projectId: string
  fileId: string
}
interface Wanted {
  medias: readonly PlaceableMedia[]
  name: string
  /** Without it: the open project, else the library. */
  saveLocation?: NewContentLocation | { kind: 'open' }
}

const { getState } = useEditorStore

/** Null: into the open project. */
async function findTarget(location: NewContentLocation | undefined) {
  const open = openNamedProject()
  if (!location && open) return null
  if (location?.kind !== 'project') return getDefaultSaveTargetProject()
  if (location.projectId === open?.id) return null
  const project = getLibraryService().getProject(location.projectId)
  if (project) return project
  throw new Error('Could not find the selected project — it may have been moved or deleted.')
}

/** One slide for each picture or clip, which fills it. */
function buildMediaPresentation(name: string, medias: readonly PlaceableMedia[], size: Size): HeskFile {
  const formats = savingPorts.presenting.openPresentationFormats()
  const file = createEmptyPresentationManifest(name, size, formats)
  const [first] = file.slides
  const slides = medias.map((media, order) => ({
    ...first!,
    id: generateUuid(),
    name: media.name || `Slide ${order + 1}`,
    order,
    variants: Object.fromEntries(
      Object.entries(first!.variants).map(([key, variant]) => [
        key,
        { ...variant, layers: [createBackgroundLayer({ ...media, canvasSize: size })] },
      ]),
    ),
  }))
  return { ...file, slides }
}

async function createInOpenProject(name: string, medias: readonly PlaceableMedia[], size: Size) {
  const state = getState()
  const fileId = state.addFile(name, 'presentation', size, { targetMode: state.editorMode })
  const empty = getState().slides.filter((slide) => slide.fileId === fileId)
  getState().insertSlidesWithMedia(null, medias)
  getState().deleteSlides(empty.map(({ id }) => id))
  await filesPlaced()
  return { projectId: projectFolder().project!.id, fileId }
}

/** A picture that lies only in the page gets a file of its own in the project. */
async function storeMedia(media: PlaceableMedia, folder: string): Promise<PlaceableMedia> {
  const assets = getAssetServiceForProjectPath(folder)
  if (!assets || media.library || media.assetHash || !media.src.startsWith('data:')) return media
  const { hash } = await assets.importFromDataUrl(media.src, media.name)
  const entry = await assets.getAssetEntry(hash)
  return entry ? { ...media, assetHash: hash, src: storedAssetSource(entry) } : media
}

/** Null without media or a place. What goes wrong is a sentence for the person. */
export async function createPresentationFromMedia(wanted: Wanted): Promise<MadePresentation | null> {
  const { medias, saveLocation } = wanted
  if (!medias.length) return null
  const name = wanted.name.trim() || (medias.length === 1 && medias[0]!.name) || 'New Presentation'
  const size = getActiveCanvasSize(getState())
  if (saveLocation?.kind === 'open') return createInOpenProject(name, medias, size)
  const target = await findTarget(saveLocation)
  if (!target) return openNamedProject() ? createInOpenProject(name, medias, size) : null
  if (!hasHost()) throw new Error('Could not save — this only works in the desktop app.')
  const { folderPath } = target
  const stored = await Promise.all(medias.map((media) => storeMedia(media, folderPath).catch(() => media)))
  const made = await writeIntoProject(buildMediaPresentation(name, stored, size), folderPath)
  await getLibraryService().indexProjectFolder(folderPath)
  return { projectId: target.id, fileId: made.fileId }
}
