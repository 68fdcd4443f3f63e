import { isSongPresentation } from '../../content/songs/songSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { materializePresentationAssets, valuesOfProject } from '../../hooks/deck/deckMedia.ts'
import { locateLibraryFile, readLibraryPresentation } from '../../services/playlists/libraryFiles.ts'
import type { ProPresenterRef } from '../../services/playlists/records.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { digestText } from '../../services/projectFolder/library/libraryEntries.ts'
import { convertDesign } from '../../services/proPresenter/design/convertDesign.ts'
import { exportDesignsToProPresenter } from '../../services/proPresenter/design/designExporter.ts'
import { findProPresenterFileByUuid } from '../../services/proPresenter/libraryFiles.ts'
import { writeToProPresenterLibrary } from '../../services/proPresenter/writing/writeToLibrary.ts'
import { createDesignPainter } from '../../exports/proPresenter/index.ts'
import { designSourcesOf } from './designSources.ts'
import { buildSongProFileFromSlides } from './songProFile.ts'

export interface AutoExportRequest {
  projectId: string
  fileId: string
  presentationName: string
  ppLibraryPath?: string | null
}

const asUuid = (digits: string) => digits.replace(/(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-').toUpperCase()

/** Puts a presentation of the workspace into ProPresenter's library, so that a playlist can point at it there. */
export async function autoExportHeskToPp({
  projectId,
  fileId,
  presentationName: name,
  ppLibraryPath,
}: AutoExportRequest) {
  const folder = ppLibraryPath ?? (await useEditorStore.getState().resolvePPLibraryPath())
  if (!folder) throw new Error('Could not determine a ProPresenter library location.')
  await useEditorStore.getState().flushAutoSaveNow()
  const found = locateLibraryFile({ projectId, fileId })
  if (!found) throw new Error(`"${name}" is no longer in the library.`)
  const [stored, projectPath] = [await readLibraryPresentation(found.entry), found.projectFolderPath]
  // Picked again without a change, it is the same presentation there.
  const uuid = asUuid(digestText(JSON.stringify([fileId, stored.slides, stored.song, stored.arrangements])))
  const exported = !(await findProPresenterFileByUuid(uuid))
  if (exported && isSongPresentation(stored.slides)) {
    const { bytes, filename } = await buildSongProFileFromSlides(stored, name, uuid)
    await writeToProPresenterLibrary(new Blob([bytes as Uint8Array<ArrayBuffer>]), filename, folder)
  } else if (exported) {
    const { slides, presentationSettings } = await materializePresentationAssets(stored, projectPath)
    const sources = designSourcesOf(
      slides.toSorted((a, b) => a.order - b.order),
      presentationSettings,
    )
    const values = valuesOfProject(projectPath)
    const designs = sources.map((source) => convertDesign(source, 'editable-text', values))
    const painter = createDesignPainter(async (hash) => getAssetServiceForProjectPath(projectPath)?.getAssetUrl(hash))
    const { blob, filename } = await exportDesignsToProPresenter(designs, { name, uuid, format: 'pro', painter })
    await writeToProPresenterLibrary(blob, filename, folder)
  }
  const ref: ProPresenterRef = { source: 'pp', uuid }
  return { ref, originHeskRef: { projectId, fileId }, exported }
}
