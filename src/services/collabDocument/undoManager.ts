import * as Y from 'yjs'
import { slidesOf } from './manifest.ts'
import { amendOrigin, localEditOrigin } from './origins.ts'

/** Local changes closer together than this are one step. */
const undoCaptureMs = 500

function keepForUndo(item: Y.Item | null): void {
  for (let next = item; next && !next.keep; next = (next.parent as Y.AbstractType<unknown>)._item) next.keep = true
}

/**
 * A key that was deleted, then set, and whose setting was undone counts as set by somebody else once the redo is gone:
 * undoing the deletion would silently do nothing. So undone settings are remembered as made inside the step.
 */
class StepManager extends Y.UndoManager {
  private forgotten = Y.createDeleteSet()

  /** Takes a change into the newest step, as if the user had made it there. What can be redone stays. */
  amend(change: Y.Transaction): void {
    const step = this.undoStack.at(-1)
    if (!step) return
    const made = Y.createDeleteSet()
    for (const [client, end] of change.afterState) {
      const clock = change.beforeState.get(client) ?? 0
      if (end > clock) made.clients.set(client, [{ clock, len: end - clock }])
    }
    step.insertions = Y.mergeDeleteSets([step.insertions, made])
    step.deletions = Y.mergeDeleteSets([step.deletions, change.deleteSet])
    Y.iterateDeletedStructs(change, change.deleteSet, (item) => item instanceof Y.Item && keepForUndo(item))
  }
  override clear(undoStack = true, redoStack = true): void {
    if (redoStack) for (const step of this.redoStack) this.doc.transact((change) => this.forget(change, step.deletions))
    super.clear(undoStack, redoStack)
  }
  private forget(change: Y.Transaction, gone: ReturnType<typeof Y.createDeleteSet>): void {
    Y.iterateDeletedStructs(change, gone, (item) => {
      // Only these stand in the way of a value that the same key had before.
      if (!(item instanceof Y.Item) || item.parentSub === null || !item.left) return
      const { client, clock } = item.id
      const { clients } = this.forgotten
      clients.set(client, [...(clients.get(client) ?? []), { clock, len: item.length }])
    })
  }
  override undo() {
    const step = this.undoStack.at(-1)
    if (step) step.insertions = Y.mergeDeleteSets([step.insertions, this.forgotten])
    return super.undo()
  }
}

/** The local user's own edits of a document's slides: undoing never takes back what others did. */
export class CollabUndoManager {
  /** None for a document without slides. */
  static create(doc: Y.Doc): CollabUndoManager | null {
    const slides = slidesOf(doc)
    return slides ? new CollabUndoManager(slides) : null
  }
  private readonly manager: StepManager

  private constructor(slides: Y.Array<unknown>) {
    this.manager = new StepManager(slides, {
      trackedOrigins: new Set([localEditOrigin]),
      captureTimeout: undoCaptureMs,
    })
    slides.doc!.on('afterTransaction', this.onChange)
  }
  private onChange = (change: Y.Transaction): void => {
    if (change.origin === amendOrigin) this.manager.amend(change)
  }
  get undoDepth(): number {
    return this.manager.undoStack.length
  }
  undo = (): boolean => this.takeOne('undo')
  redo = (): boolean => this.takeOne('redo')
  canUndo = (): boolean => this.manager.canUndo()
  canRedo = (): boolean => this.manager.canRedo()
  clear = (): void => this.manager.clear()
  destroy = (): void => {
    this.manager.doc.off('afterTransaction', this.onChange)
    this.manager.destroy()
  }
  markBoundary = (): void => this.manager.stopCapturing()
  /** The library trips over entries of slides that others have deleted for good meanwhile. */
  private step(direction: 'undo' | 'redo'): boolean {
    try {
      return this.manager[direction]() !== null
    } catch (error) {
      console.warn(`[collabDocument] ${direction} reached only a part of the step:`, error)
      return true
    }
  }
  /** Exactly one step: past one that no longer changes anything, the manager would go on to the next by itself. */
  private takeOne(direction: 'undo' | 'redo'): boolean {
    const left = () => this.manager[`${direction}Stack`].length
    const wanted = left() - 1
    const isChanged = this.step(direction)
    if (left() >= wanted) return isChanged
    if (isChanged) this.manager[direction === 'undo' ? 'redo' : 'undo']()
    return false
  }
  /** While held, every change joins one step, however long it takes. */
  holdStep(hold: boolean): void {
    this.manager.stopCapturing()
    ;(this.manager as unknown as { captureTimeout: number }).captureTimeout = hold ? Infinity : undoCaptureMs
  }
}
