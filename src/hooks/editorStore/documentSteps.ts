import type { EditOrigin } from '../../services/collabDocument/documentEdits.ts'
import { amendOrigin, storeSyncOrigin } from '../../services/collabDocument/origins.ts'
import type { VariantPlace } from '../../model/variantPlaces.ts'
import { getProjectedDocument, type DocumentHistory } from '../collabDocument/editorStoreBridge.ts'
import { currentPlace, samePlace } from './historyPlaces.ts'
import type { EditorGet } from './state.ts'

/**
 * What one press takes back. The document may have recorded it as several steps, as in a drag with a pause. Without a
 * place it belongs to a file mutation.
 */
interface Step {
  place: VariantPlace | null
  documentSteps: number
}
interface Steps {
  undo: Step[]
  redo: Step[]
}
type Direction = keyof Steps
const stepsByHistory = new WeakMap<DocumentHistory, Steps>()

function stepsOf(history: DocumentHistory): Steps {
  let steps = stepsByHistory.get(history)
  if (!steps) stepsByHistory.set(history, (steps = { undo: [], redo: [] }))
  return steps
}
const depthOf = (steps: readonly Step[]) => steps.reduce((sum, step) => sum + step.documentSteps, 0)

/** The document's own history takes the place of the store's while the active file is projected. */
export function documentHistory(get: EditorGet): DocumentHistory | null {
  const projected = getProjectedDocument()
  return projected && projected.fileId === get().activeFileId ? (projected.history ?? null) : null
}

/** Takes in what the document recorded since the last call, as one step or as part of the step before. */
export function noteDocumentSteps(
  get: EditorGet,
  place: VariantPlace | null = currentPlace(get()),
  options: { joinsLast?: boolean } = {},
): DocumentHistory | null {
  const history = documentHistory(get)
  if (!history || get().openFileMutation) return history
  const steps = stepsOf(history)
  while (depthOf(steps.undo) > history.undoDepth) steps.undo.pop()
  const documentSteps = history.undoDepth - depthOf(steps.undo)
  if (!documentSteps) return history
  history.markBoundary()
  steps.redo = []
  const last = steps.undo.at(-1)
  if (options.joinsLast && last?.place && samePlace(last.place, place)) last.documentSteps += documentSteps
  else {
    steps.undo.push({ place, documentSteps })
    get().noteLayerCommit()
  }
  return history
}

/** For changes that follow from the user's last edit, as a refit does: undone apart, they would block its undo. */
export function quietOrigin(get: EditorGet): EditOrigin {
  const history = documentHistory(get)
  if (!history) return storeSyncOrigin
  const { undo } = stepsOf(history)
  const place = history.undoDepth > depthOf(undo) ? currentPlace(get()) : (undo.at(-1)?.place ?? null)
  return place && samePlace(place, currentPlace(get())) ? amendOrigin : storeSyncOrigin
}

export function hasDocumentSteps(get: EditorGet, direction: Direction): boolean {
  const history = documentHistory(get)
  if (!history) return false
  const { undo, redo } = stepsOf(history)
  // An edit that no step holds yet ends what could be redone.
  return direction === 'undo' ? history.undoDepth > 0 : redo.length > 0 && history.undoDepth <= depthOf(undo)
}

/** Moves the newest step to the other side. */
function move(history: DocumentHistory, direction: Direction): void {
  const steps = stepsOf(history)
  const { place, documentSteps } = steps[direction].pop()!
  const isUndo = direction === 'undo'
  const below = depthOf(steps.undo)
  let taken = 0
  // Steps that no longer change anything vanish, so the depth is what counts.
  if (isUndo)
    for (let depth = Infinity; history.undoDepth > below && history.undoDepth < depth;) {
      depth = history.undoDepth
      if (history.undo()) taken++
    }
  else for (let step = 0; step < documentSteps; step++) history.redo()
  // Else the next edit, if it comes soon, would join the step below the one just taken back.
  history.markBoundary()
  const moved = isUndo ? taken : history.undoDepth - below
  if (moved > 0 || !place) steps[isUndo ? 'redo' : 'undo'].push({ place, documentSteps: moved })
}

/** One press on the document's history, at the place where the step was made. False when there is none. */
export function stepThroughDocument(
  get: EditorGet,
  direction: Direction,
  goTo: (place: VariantPlace) => boolean,
): boolean {
  const history = noteDocumentSteps(get)
  const place = history && stepsOf(history)[direction].at(-1)?.place
  if (!place || (!samePlace(place, currentPlace(get())) && !goTo(place))) return false
  move(history, direction)
  return true
}

export function holdMutationStep(get: EditorGet): void {
  const history = noteDocumentSteps(get)
  history?.markBoundary()
  history?.holdStep(true)
}

/** Ends the held step. What a mutation that is kept made in the document is taken back with it. */
export function releaseMutationStep(get: EditorGet, options: { keep: boolean }): void {
  const history = documentHistory(get)
  history?.holdStep(false)
  if (!history || !options.keep) return
  const steps = stepsOf(history)
  steps.undo.push({ place: null, documentSteps: Math.max(0, history.undoDepth - depthOf(steps.undo)) })
  steps.redo = []
}

/** The document's part of a mutation; there is none when it was made before this history began. */
export function stepMutationThroughDocument(get: EditorGet, direction: Direction): void {
  const history = documentHistory(get)
  const step = history && stepsOf(history)[direction].at(-1)
  if (step?.place === null) move(history!, direction)
}
