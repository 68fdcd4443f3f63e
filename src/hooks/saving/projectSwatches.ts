import { resolveValueRef } from '../../fills/resolveValue.ts'
import { liveValues } from '../../services/liveValues.ts'
import { joinAssetPorts, type LibraryAssetRef } from '../../services/projectFolder/assets/assetPorts.ts'
import { resolveLibraryAssetRef } from '../../services/projectFolder/assets/libraryAssets.ts'
import { getCurrentProjectService, type ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { mergeChanges } from '../../services/projectFolder/project/mergeChanges.ts'
import { getActiveHistory } from '../collabDocument/documentRegistry.ts'
import { getEditorStore } from '../collabDocument/editorStoreBridge.ts'
import { buildResolverContext } from '../editorStore/resolverContext.ts'
import { saveState, swatchesTarget } from './saveState.ts'
import { savingPorts } from './savingPorts.ts'

// Reached when it is called: the store itself loads this module.
const getState = () => getEditorStore().getState()

joinAssetPorts({
  addSwatch: (swatch) => getState().addSwatch(swatch),
  mentionedInEditor() {
    const { layers, slides, swatches, historyStack, historyBefore, fileUndoStack, fileRedoStack } = getState()
    const own = Object.values(swatches).filter((swatch) => swatch.kind !== 'media')
    // Undo can bring back what no slide shows now.
    const inStore = JSON.stringify([layers, slides, own, historyStack, historyBefore, fileUndoStack, fileRedoStack])
    return inStore + (getActiveHistory()?.text() ?? '')
  },
  async resolveValueRef(reference, { brandId }) {
    const library = (reference as { library?: LibraryAssetRef }).library
    const address = library && (await resolveLibraryAssetRef(library))
    if (address) return address
    const context = buildResolverContext(getState())
    return resolveValueRef(reference, brandId ? { ...context, activeBrandId: brandId } : context, liveValues.scope())
  },
})

/** The project whose swatches the store holds. */
let loadedFor: ProjectService | null = null

/** Swatches that were not loaded yet must not be written over the project's, nor one project's into another. */
export const isSwatchPersistenceAllowed = (): boolean => loadedFor !== null && loadedFor === getCurrentProjectService()

export function forgetProjectSwatches(): void {
  loadedFor = null
  saveState.withoutMarks(() => getState().resetSwatches())
}

/** Brings the open project's swatches into the store. What was changed here while they were read stays. */
export async function loadProjectSwatches(project: ProjectService): Promise<void> {
  // Read again: what is not written yet would be lost.
  if (loadedFor === project) await saveProjectSwatches().catch(() => {})
  const before = getState().swatches
  const { swatches } = await project.loadSwatchesForStore()
  if (getCurrentProjectService() !== project) return
  const merged = mergeChanges(before, getState().swatches, swatches)
  saveState.withoutMarks(() => getState().hydrateFromFile({ swatches: merged }))
  loadedFor = project
  if (saveState.isDirty(swatchesTarget)) getState().triggerAutoSave()
}

/** Writes the store's swatches where they changed. Fails when the project's file can't be read now. */
export async function saveProjectSwatches(): Promise<void> {
  const project = getCurrentProjectService()
  if (!project || !isSwatchPersistenceAllowed() || !saveState.isDirty(swatchesTarget)) return
  const write = async () => {
    await project.saveSwatchesForStore(getState().serializeForFile().swatches)
    return true
  }
  await saveState.save(swatchesTarget, write, 'The project’s swatches were not saved')
  savingPorts.presenting.refreshSwatches()
}
