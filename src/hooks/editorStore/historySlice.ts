import type { Layer } from '../../layers/layer.ts'
import { refreshStyleOverridesFromLayers } from '../../model/styleOverrides.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import type { VariantPlace } from '../../model/variantPlaces.ts'
import { editorTuning } from './constants.ts'
import { documentHistory, hasDocumentSteps, noteDocumentSteps, stepThroughDocument } from './documentSteps.ts'
import { currentPlace, initialHistoryFields, looksSame, type HistoryFields } from './historyPlaces.ts'
import { activeThemeId, editorPorts, refitView } from './ports.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { getTypingHistory, redoTypingStep, undoTypingStep } from './typingHistory.ts'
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
  /** Whether the next press finds something: cheap enough for a menu, not for every drawn frame. */
  canUndo(): boolean
  canRedo(): boolean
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
  get().recordProjectedStyleEdits()
  const now = Date.now()
  const joinsLast = !force && now - recordedAt < editorTuning.historyMergeMs
  if (noteDocumentSteps(get, currentPlace(get()), { joinsLast })) {
    // When the store goes on alone, its history begins at the last step, not at the state that was loaded.
    set((state) => ({ historyStack: [state.layers], historyIndex: 0, historyPlace: currentPlace(state) }))
    recordedAt = now
    get().triggerAutoSave?.()
    return
  }
  // The step before has asked for a save, which is still to come and takes this one with it.
  if (joinsLast && get().historyIndex > 0) return amendSnapshot(set)
  // A step without a change would only cost what can still be redone.
  if (!looksSame(get().layers, get().historyStack[get().historyIndex]!)) {
    recordSnapshot(set, get)
    recordedAt = now
  }
  get().triggerAutoSave?.()
}

/** Goes to a place without touching its steps. False when the place is gone. */
function goTo(set: EditorSet, get: EditorGet, place: VariantPlace): boolean {
  const slide = get().slides.find((candidate) => candidate.id === place.slideId)
  if (!slide || !findVariantKey(slide, placeKey(place))) return false
  get().saveCurrentLayersToVariant()
  const { activeFormatId } = get()
  enterVariant(set, get, place, { setAddress: true })
  if (activeFormatId !== get().activeFormatId) refitView(get)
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
  if (!present || !looksSame(present, left.snapshots[left.index]!)) {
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

type Direction = 'undo' | 'redo'

/** One recorded step of layers, at the place where it was made. Answers whether there was one, and whether it shows. */
function stepLayers(set: EditorSet, get: EditorGet, direction: Direction): 'none' | 'idle' | 'changed' {
  let before = get().layers
  const goToPlace = (place: VariantPlace) => {
    const isThere = goTo(set, get, place)
    before = get().layers
    return isThere
  }
  let isTaken = false
  if (documentHistory(get)) isTaken = stepThroughDocument(get, direction, goToPlace)
  else {
    const next = () => get().historyIndex + (direction === 'undo' ? -1 : 1)
    const isHere = next() >= 0 && next() < get().historyStack.length
    if (isHere || reopenHistory(set, get, direction === 'undo' ? 'historyBefore' : 'historyAfter')) {
      before = get().layers
      restoreSnapshot(set, get, next())
      isTaken = true
    }
  }
  if (!isTaken) return 'none'
  if (direction === 'undo') get().consumeLayerUndo()
  else get().restoreLayerUndo()
  return looksSame(before, get().layers) ? 'idle' : 'changed'
}

function takeStep(set: EditorSet, get: EditorGet, direction: Direction): void {
  const isUndo = direction === 'undo'
  if (isUndo ? undoTypingStep() : redoTypingStep()) return
  if (get().editorMode === 'document' && editorPorts.documentEditor[direction]()) return
  noteDocumentSteps(get)
  get().finishOpenEdit()
  // A recorded step that changed nothing would make the press look dead, so it takes the next one along.
  for (let result = 'idle'; result === 'idle';) {
    if (isUndo ? get().fileMutationIsNext() && get().undoFileMutation() : get().redoFileMutation()) return
    result = stepLayers(set, get, direction)
    if (result === 'none' && isUndo) get().undoFileMutation()
    if (result === 'changed') afterRestore(set, get)
  }
}

function canStep(get: EditorGet, direction: Direction): boolean {
  const isUndo = direction === 'undo'
  const state = get()
  const typing = getTypingHistory()
  if (typing && (isUndo ? typing.index > 0 : typing.index < typing.stack.length - 1)) return true
  if (state.editorMode === 'document' && editorPorts.documentEditor[isUndo ? 'canUndo' : 'canRedo']()) return true
  if (isUndo ? state.fileMutationIsNext() : state.fileRedoIsNext()) return true
  if (documentHistory(get)) return hasDocumentSteps(get, direction)
  const { historyStack, historyIndex, historyPlace, layers, activeFileId } = state
  const isOpenEdit = historyPlace !== null && !looksSame(layers, historyStack[historyIndex]!)
  if (isOpenEdit) return isUndo
  const left = isUndo ? state.historyBefore : state.historyAfter
  const isHere = isUndo ? historyIndex > 0 : historyIndex < historyStack.length - 1
  return isHere || left.some(({ fileId }) => fileId === activeFileId)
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
    if (!historyPlace || !recorded || looksSame(layers, recorded)) return
    recordSnapshot(set, get)
    recordedAt = 0
  },
  undo: () => takeStep(set, get, 'undo'),
  redo: () => takeStep(set, get, 'redo'),
  canUndo: () => canStep(get, 'undo'),
  canRedo: () => canStep(get, 'redo'),
})
