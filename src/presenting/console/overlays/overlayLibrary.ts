import { materializePresentationAssets } from '../../../hooks/deck/deckMedia.ts'
import { applySlideOpToPresentationFile } from '../../../hooks/deck/deckWriteBack.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { HeskFile, HeskSlide, TextBuildSpec } from '../../../model/records.ts'
import { getWorkspaceRoot, onWorkspaceRootChanged } from '../../../services/app/workspaceRoot.ts'
import {
  getLibrarySubfolderPath,
  initLibraryFolder,
  readProjectManifest,
} from '../../../services/projectFolder/project/libraryFolderService.ts'
import { repaintOverlaysOnOutputs } from '../air/posting.ts'

const { getState, setState, subscribe } = useEditorStore

export const overlayLibraryName = 'Overlay Library'
export const overlayLibraryFile = (folder: string): string => `${folder}/files/${overlayLibraryName}.hesk`

/** The Library's own project, which is made when it is missing. */
export async function libraryFolder(): Promise<string> {
  const root = await getWorkspaceRoot()
  const folder = getLibrarySubfolderPath(root)
  if (!(await readProjectManifest(folder).catch(() => null))) await initLibraryFolder(root)
  return folder
}

let newestLoad = 0
/** When the file can't be read now, the list stays as it was. */
export async function ctrlLoadOverlayLibrary(): Promise<void> {
  const { fs, heskfile } = globalThis.desktopAPI ?? {}
  const load = ++newestLoad
  try {
    const folder = getLibrarySubfolderPath(await getWorkspaceRoot())
    const path = overlayLibraryFile(folder)
    const file = (await fs?.exists(path))
      ? await materializePresentationAssets((await heskfile!.read(path)) as HeskFile, folder)
      : null
    if (load !== newestLoad) return
    const slides = (file?.slides ?? []).filter(({ tier }) => tier === 'overlay').toSorted((a, b) => a.order - b.order)
    setState({ ctrlOverlayLibrarySlides: slides, ctrlOverlayLibraryPath: folder })
    if (slides.some(({ id }) => getState().ovcActiveOverlayIds.includes(id))) await repaintOverlaysOnOutputs()
  } catch (error) {
    console.warn('[ctrl] The overlay library could not be read:', error)
  }
}

/** It is read again whenever the operator comes back to the console: it may have been edited meanwhile. */
export function followOverlayLibrary(): void {
  const load = () => void ctrlLoadOverlayLibrary()
  subscribe(({ editorMode }, before) => {
    if (editorMode === 'control' && before.editorMode !== 'control') getState().flushAutoSaveNow().then(load, load)
  })
  onWorkspaceRootChanged(load)
  load()
}

/** False when the file was not changed. */
async function changeLibrary(change: (slides: HeskSlide[]) => HeskSlide[]): Promise<boolean> {
  const path = overlayLibraryFile(await libraryFolder())
  const isWritten = await applySlideOpToPresentationFile(path, {}, (file) =>
    file.slides ? { ...file, slides: change(file.slides), updatedAt: new Date().toISOString() } : null,
  )
  if (isWritten) await ctrlLoadOverlayLibrary()
  return isWritten
}

export function withTextBuild(slide: HeskSlide, textBuild: TextBuildSpec | undefined): HeskSlide {
  const variants = Object.entries(slide.variants).map(([key, { textBuild: _former, ...variant }]) => [
    key,
    { ...variant, ...(textBuild && { textBuild }) },
  ])
  return { ...slide, variants: Object.fromEntries(variants) }
}
export const setOverlaySlideTextBuild = (slideId: string, textBuild: TextBuildSpec | undefined): Promise<boolean> =>
  changeLibrary((slides) => slides.map((slide) => (slide.id === slideId ? withTextBuild(slide, textBuild) : slide)))

/** A presentation keeps its last slide: that one only stops being an overlay. */
export const removeLibraryOverlay = (slideId: string): Promise<boolean> =>
  changeLibrary((slides) =>
    slides.length > 1
      ? slides.filter(({ id }) => id !== slideId)
      : slides.map((slide) => (slide.id === slideId ? { ...slide, tier: undefined } : slide)),
  )
export const appendLibraryOverlay = (slide: HeskSlide): Promise<boolean> =>
  changeLibrary((slides) => [...slides, { ...slide, order: Math.max(-1, ...slides.map(({ order }) => order)) + 1 }])
