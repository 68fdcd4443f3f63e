import type { VariantPlace } from '../../services/projectFolder/model/variantPlaces.ts'
import { getProjectedDocument, type DocumentHistory } from '../collabDocument/editorStoreBridge.ts'
import { currentPlace, samePlace } from './historyPlaces.ts'
import type { EditorGet } from './state.ts'

/** Where each step of the document's history was made; null for those that belong to a file mutation. */
interface Steps {
  undo: (VariantPlace | null)[]
  redo: (VariantPlace | null)[]
}
const stepsByHistory = new WeakMap<DocumentHistory, Steps>()

function stepsOf(history: DocumentHistory): Steps {
  let steps = stepsByHistory.get(history)
  if (!steps) stepsByHistory.set(history, (steps = { undo: [], redo: [] }))
  return steps
}

/** The document's own history takes the place of the store's while the active file is projected. */
export function documentHistory(get: EditorGet): DocumentHistory | null {
  const projected = getProjectedDocument()
  return projected && projected.fileId === get().activeFileId ? (projected.history ?? null) : null
}

/** Counts the steps that the document recorded since the last call, and remembers the place they were made at. */
export function noteDocumentSteps(
  get: EditorGet,
  place: VariantPlace | null = currentPlace(get()),
): DocumentHistory | null {
  const history = documentHistory(get)
  if (!history || get().openFileMutation) return history
  const steps = stepsOf(history)
  if (steps.undo.length > history.undoDepth) steps.undo.length = history.undoDepth
  while (steps.undo.length < history.undoDepth) {
    steps.undo.push(place)
    steps.redo = []
    get().noteLayerCommit()
  }
  return history
}

/** One press on the document's history, at the place where the step was made. Answers how many steps it took. */
export function stepThroughDocument(
  get: EditorGet,
  direction: 'undo' | 'redo',
  goTo: (place: VariantPlace) => boolean,
): number {
  const history = noteDocumentSteps(get)
  if (!history) return 0
  const steps = stepsOf(history)
  const place = steps[direction].at(-1)
  if (!place) return 0
  if (!samePlace(place, currentPlace(get())) && !goTo(place)) return 0
  if (!history[direction]()) return 0
  // Else the next edit, if it comes soon, would join the step below the one just taken back.
  history.markBoundary()
  steps[direction].pop()
  steps[direction === 'undo' ? 'redo' : 'undo'].push(place)
  if (direction === 'redo') return 1
  const idle = Math.max(0, steps.undo.length - history.undoDepth)
  steps.undo.length -= idle
  return 1 + idle
}

export function holdMutationStep(get: EditorGet): void {
  const history = noteDocumentSteps(get)
  history?.markBoundary()
  history?.holdStep(true)
}

/** Ends the held step. Answers how many document steps the mutation made, for its undo to take back. */
export function releaseMutationStep(get: EditorGet, options: { keep: boolean }): number {
  const history = documentHistory(get)
  history?.holdStep(false)
  if (!history || !options.keep) return 0
  const steps = stepsOf(history)
  const made = Math.max(0, history.undoDepth - steps.undo.length)
  steps.undo.push(...Array.from({ length: made }, () => null))
  if (made) steps.redo = []
  return made
}

export function stepMutationThroughDocument(get: EditorGet, direction: 'undo' | 'redo', count: number): void {
  const history = documentHistory(get)
  if (!history) return
  const steps = stepsOf(history)
  for (let step = 0; step < count && steps[direction].at(-1) === null; step++) {
    history[direction]()
    history.markBoundary()
    steps[direction].pop()
    steps[direction === 'undo' ? 'redo' : 'undo'].push(null)
  }
}
