import type { Layer } from '../../layers/layer.ts'
import { sameContent } from '../../services/projectFolder/model/equality.ts'
import { refreshStyleOverridesFromLayers } from '../../services/projectFolder/model/styleOverrides.ts'
import { findVariantKey, placeKey } from '../../services/projectFolder/model/variantPlaces.ts'
import { getVariantLayers } from '../../services/projectFolder/model/variantLayers.ts'
import type { VariantPlace } from '../../services/projectFolder/model/variantPlaces.ts'
import { editorTuning } from './constants.ts'
import { documentHistory, noteDocumentSteps, stepThroughDocument } from './documentSteps.ts'
import { currentPlace, initialHistoryFields, samePlace, type HistoryFields } from './historyPlaces.ts'
import { activeThemeId, editorPorts, laterActions } from './ports.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { redoTypingStep, undoTypingStep } from './typingHistory.ts'
import { enterVariant } from './workingCopy.ts'
import { writeLayers } from './write.ts'

export interface HistoryActions {
  /** Records the current layers as a finished step. `force` keeps it from being merged into the step before. */
  pushHistory(force?: boolean): void
  /** Makes what changed without the user's doing, as a refit after fonts arrived, part of the present state. */
  amendHistory(): void
  /** Records edits that no step holds yet, so that an undo takes them back and nothing older. */
  finishOpenEdit(): void
  undo(): void
  redo(): void
}
export type HistorySlice = HistoryFields & HistoryActions

/** When the newest snapshot was recorded; 0 once a later step must not be merged into it. */
let recordedAt = 0

function recordSnapshot(set: EditorSet, get: EditorGet): void {
  get().noteLayerCommit()
  set((state) => {
    const kept = [...state.historyStack.slice(0, state.historyIndex + 1), state.layers]
    const historyStack = kept.slice(-editorTuning.historySnapshots)
    return {
      historyStack,
      historyIndex: historyStack.length - 1,
      historyPlace: currentPlace(state),
      historyAfter: state.historyAfter.filter((left) => left.fileId !== state.activeFileId),
      // Steps that can't be taken back any more bar the way to everything before them.
      ...(kept.length > historyStack.length && {
        historyBefore: state.historyBefore.filter((left) => left.fileId !== state.activeFileId),
      }),
    }
  })
}

const amendSnapshot = (set: EditorSet) =>
  set((state) => ({ historyStack: state.historyStack.with(state.historyIndex, state.layers) }))

function pushHistory(set: EditorSet, get: EditorGet, force: boolean): void {
  laterActions(get).commitHarvestLiterals?.()
  const now = Date.now()
  const merges = !force && get().historyIndex > 0 && now - recordedAt < editorTuning.historyMergeMs
  const history = noteDocumentSteps(get)
  if (history) {
    const { historyMergeMs } = editorTuning
    if (force || now - recordedAt >= historyMergeMs) history.markBoundary()
    if (!samePlace(get().historyPlace, currentPlace(get()))) set({ historyPlace: currentPlace(get()) })
    recordedAt = now
    get().triggerAutoSave?.()
    return
  }
  // The step before has asked for a save, which is still to come and takes this one with it.
  if (merges) return amendSnapshot(set)
  recordSnapshot(set, get)
  recordedAt = now
  get().triggerAutoSave?.()
}

/** Goes to a place without touching its steps. False when the place is gone. */
function goTo(set: EditorSet, get: EditorGet, place: VariantPlace): boolean {
  const slide = get().slides.find((candidate) => candidate.id === place.slideId)
  if (!slide || !findVariantKey(slide, placeKey(place))) return false
  get().saveCurrentLayersToVariant()
  enterVariant(set, get, place, { setAddress: true })
  return true
}

/** Back to the place that was edited before this one, or on to the next, with its steps. */
function reopenHistory(set: EditorSet, get: EditorGet, name: 'historyBefore' | 'historyAfter'): boolean {
  get().saveCurrentLayersToVariant()
  const state = get()
  const at = state[name].findLastIndex((left) => left.fileId === state.activeFileId)
  const left = state[name][at]
  if (!left) return false
  const slide = state.slides.find((candidate) => candidate.id === left.place.slideId)
  const present = slide && getVariantLayers(slide, findVariantKey(slide, placeKey(left.place)) ?? '')
  if (!present || !sameContent(present, left.snapshots[left.index])) {
    // The place was changed past this history: its steps, and all beyond them, would undo that change too.
    set({ [name]: state[name].filter((other) => other.fileId !== left.fileId) })
    return false
  }
  set({ [name]: state[name].toSpliced(at, 1) })
  if (!goTo(set, get, left.place)) return false
  set({ historyStack: left.snapshots, historyIndex: left.index })
  return true
}

function restoreSnapshot(set: EditorSet, get: EditorGet, index: number): void {
  const layers = get().historyStack[index]!
  const ids = new Set(layers.map((layer) => layer.id))
  writeLayers(
    set,
    get,
    { kind: 'list', layers },
    {
      historyIndex: index,
      selectedLayerIds: get().selectedLayerIds.filter((id) => ids.has(id)),
    },
  )
}

/** A projected slide is laid out anew from its words and these; they must say what the restored layers show. */
function refreshStyleOverrides(get: EditorGet): void {
  const state = get()
  const slide = state.slides.find((candidate) => candidate.id === state.activeSlideId)
  const variantKey = slide && findVariantKey(slide, placeKey(currentPlace(state)!))
  const projection = variantKey ? slide.variants[variantKey]!.projection : undefined
  if (!slide?.contentSource || !variantKey || projection?.origin !== 'projected') return
  const themeId =
    projection.themeId ?? state.files.find((file) => file.id === slide.fileId)?.themeId ?? activeThemeId(state)
  const styleOverrides = refreshStyleOverridesFromLayers(slide.styleOverrides, {
    variantKey,
    layers: state.layers,
    ...(themeId && { themeId }),
  })
  if (!styleOverrides || styleOverrides === slide.styleOverrides) return
  get().updateSlide(slide.id, { styleOverrides })
}

function afterRestore(set: EditorSet, get: EditorGet): void {
  recordedAt = 0
  const ids = new Set(get().layers.map((layer: Layer) => layer.id))
  if (get().selectedLayerIds.some((id) => !ids.has(id)))
    set((state) => ({ selectedLayerIds: state.selectedLayerIds.filter((id) => ids.has(id)) }))
  refreshStyleOverrides(get)
  get().markCurrentThumbnailDirty()
  get().triggerAutoSave?.()
}

function undo(set: EditorSet, get: EditorGet): void {
  if (undoTypingStep()) return
  if (get().editorMode === 'document' && editorPorts.documentEditor.undo()) return
  const history = noteDocumentSteps(get)
  if (!history) get().finishOpenEdit()
  if (get().fileMutationIsNext() && get().undoFileMutation()) return
  let taken = 0
  if (history) taken = stepThroughDocument(get, 'undo', (place) => goTo(set, get, place))
  else if (get().historyIndex > 0 || reopenHistory(set, get, 'historyBefore')) {
    restoreSnapshot(set, get, get().historyIndex - 1)
    taken = 1
  }
  if (!taken) {
    get().undoFileMutation()
    return
  }
  for (let step = 0; step < taken; step++) get().consumeLayerUndo()
  afterRestore(set, get)
}

function redo(set: EditorSet, get: EditorGet): void {
  if (redoTypingStep()) return
  if (get().editorMode === 'document' && editorPorts.documentEditor.redo()) return
  const history = noteDocumentSteps(get)
  if (!history) get().finishOpenEdit()
  if (get().redoFileMutation()) return
  if (history) {
    if (!stepThroughDocument(get, 'redo', (place) => goTo(set, get, place))) return
  } else {
    const { historyIndex, historyStack } = get()
    if (historyIndex >= historyStack.length - 1 && !reopenHistory(set, get, 'historyAfter')) return
    restoreSnapshot(set, get, get().historyIndex + 1)
  }
  get().restoreLayerUndo()
  afterRestore(set, get)
}

export const createHistorySlice: SliceCreator<HistorySlice> = (set, get) => ({
  ...initialHistoryFields(),
  pushHistory: (force = false) => pushHistory(set, get, force),
  amendHistory: () => amendSnapshot(set),
  finishOpenEdit: () => {
    const { layers, historyStack, historyIndex, historyPlace } = get()
    const recorded = historyStack[historyIndex]
    if (documentHistory(get)) return
    // Before the first step of a place nothing tells whether its first snapshot is that of these layers.
    if (!historyPlace || !recorded || layers === recorded || sameContent(layers, recorded)) return
    recordSnapshot(set, get)
    recordedAt = 0
  },
  undo: () => undo(set, get),
  redo: () => redo(set, get),
})
