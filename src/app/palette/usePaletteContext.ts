import { useMemo } from 'react'
import { openQuickCreateWizard } from '../../editor/quickCreate/index.ts'
import { createFill } from '../../fills/createFill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { withLayerFills } from '../../layers/fillLists.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { LibraryProjectEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { openProjectAtPath } from '../../projects/files/openProject.ts'
import { openLibraryFile } from '../../projects/files/openProjectFile.ts'
import { useCommandPalette } from '../../ui/palette/paletteState.ts'
import { addToTarget, palettePlaylist } from '../../ui/palette/playlistPort.ts'
import type { PaletteContext } from '../../ui/palette/types.ts'
import { insertIconLayer } from './insertIconLayer.ts'

const { getState } = useEditorStore

async function openProject({ origin, id, name }: LibraryProjectEntry): Promise<void> {
  const project = getLibraryService().getProjectByOrigin(origin, id)
  if (!project) return toastService.error('Could not find that project.')
  if (!(await openProjectAtPath(project.folderPath, { suppressEditorMode: true }))) return
  getState().setEditorMode('projects')
  getState().setViewingProject({ name, path: project.folderPath })
}

async function insertImage(source: string, assetHash?: string): Promise<void> {
  const image = new Image()
  image.src = source
  try {
    await image.decode()
  } catch {
    return toastService.error('Could not load that image.')
  }
  const { width, height } = getActiveCanvasSize(getState())
  getState().addImageLayer(source, image.naturalWidth || width, image.naturalHeight || height, undefined, assetHash)
}

async function insertIcon(pack: string, name: string): Promise<void> {
  if (!(await insertIconLayer(pack, name).catch(() => null))) toastService.error('Could not place that icon.')
}

/** Read anew: the picture may have come a while after it was chosen. */
function setImageFill(layerId: string, src: string, assetHash?: string): void {
  const layer = getState().layers.find(({ id }) => id === layerId)
  if (!layer?.shape) return
  const fill = { ...createFill('image'), image: { src, fit: 'cover' as const, ...(assetHash && { assetHash }) } }
  const change = withLayerFills(layer, [fill])
  getState().updateLayer(layerId, { ...change, shape: { ...layer.shape, ...change.shape, fillType: 'image' } })
}

/** A document takes the passage as text; anywhere else it becomes slides. */
function openScripture(reference: string): void {
  const { editorMode, activeSlideId } = getState()
  if (editorMode === 'document')
    window.dispatchEvent(new CustomEvent('open-scripture-panel', { detail: { reference } }))
  else {
    const into = editorMode === 'design' && activeSlideId ? 'open-file' : 'new-file'
    openQuickCreateWizard({ type: 'scripture', into, options: { reference } })
  }
}

/** What can be done with results now. */
export function usePaletteContext(): PaletteContext {
  const mode = useEditorStore((state) => state.editorMode)
  const shapeId = useEditorStore(({ selectedLayerIds: ids, layers }) =>
    ids.length === 1 && layers.find(({ id }) => id === ids[0])?.type === 'shape' ? ids[0]! : null,
  )
  const hasSlide = useEditorStore((state) => state.activeSlideId !== null)
  const fillTarget = useCommandPalette((state) => state.fillTarget)
  const { target } = palettePlaylist.use()
  return useMemo(() => {
    const isDesigning = mode === 'design' && hasSlide
    return {
      mode,
      openInEditor: (file) => void openLibraryFile(file),
      openProject: (project) => void openProject(project),
      openScripture,
      setMode: (next) => getState().setEditorMode(next),
      ...(isDesigning && { insertImageOnCanvas: (source: string, hash?: string) => void insertImage(source, hash) }),
      ...(isDesigning && { insertIconOnCanvas: (pack: string, name: string) => void insertIcon(pack, name) }),
      ...(isDesigning &&
        shapeId && { setImageFill: (source: string, hash?: string) => setImageFill(shapeId, source, hash) }),
      ...(target && {
        addToCurrentPlaylist: (presentation) => void addToTarget(target, presentation, fillTarget),
        addMediaToCurrentPlaylist: (media, defaultName) =>
          useCommandPalette.setState({ naming: { media, defaultName, fillTarget } }),
        ...(fillTarget && { playlistFillTarget: { label: fillTarget.label } }),
      }),
    }
  }, [mode, hasSlide, shapeId, fillTarget, target])
}
