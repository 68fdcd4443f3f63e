import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { storeSyncOrigin } from '../../services/collabDocument/origins.ts'
import { reorderSlidesInDoc, writeDocumentMetaToDoc } from '../collabDocument/slideSync.ts'
import { randomBase36 } from '../../model/ids.ts'
import { mergeChange } from '../../model/mergeChange.ts'
import { editorTuning } from './constants.ts'
import { mirrorSlides } from './documentMirror.ts'
import {
  holdMutationStep,
  noteDocumentSteps,
  releaseMutationStep,
  stepMutationThroughDocument,
} from './documentSteps.ts'
import {
  changedFileLists,
  fileListsOf,
  heldPlace,
  listedPlace,
  mirrorFileLists,
  pickLists,
  type FileLists,
} from './fileLists.ts'
import {
  compareSlides,
  estimateBytes,
  rebuildSlides,
  sideToRestore,
  playFieldNames,
  type FileMutationEntry,
  type PlayFields,
} from './fileMutation.ts'
import { currentPlace, leaveHistory } from './historyPlaces.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'
import { restoreSwatches, swatchesChangedSince } from './swatchEdits.ts'
import { enterVariant } from './workingCopy.ts'

interface OpenFileMutation {
  fileId: string
  label: string
  editsAtBegin: number
  /** The records themselves; they are never changed in place. */
  beforeRefs: StoreSlide[]
  playBefore: PlayFields
  listsBefore: FileLists
  swatchesBefore: EditorState['swatches']
  depth: number
}
export interface FileHistorySlice {
  fileUndoStack: FileMutationEntry[]
  fileRedoStack: FileMutationEntry[]
  openFileMutation: OpenFileMutation | null
  /** Layer steps that stand on each file and can still be undone or bar the way to what lies below them. */
  fileEditCounts: Record<string, number>
  /** Wrap a change of whole slides: begin, change, commit in a finally step. */
  beginFileMutation(fileId: string, label: string): void
  commitFileMutation(): void
  abandonFileMutation(): void
  undoFileMutation(): boolean
  redoFileMutation(): boolean
  noteLayerCommit(): void
  consumeLayerUndo(): void
  restoreLayerUndo(): void
  /** True when the next undo takes back a change of whole slides. */
  fileMutationIsNext(): boolean
  fileRedoIsNext(): boolean
  clearFileHistory(fileId: string): void
}

const slidesOf = (state: EditorState, fileId: string) => state.slides.filter((slide) => slide.fileId === fileId)
function playFieldsOf(state: EditorState, fileId: string, names: readonly string[] = playFieldNames): PlayFields {
  const file = state.files.find(({ id }) => id === fileId)
  return Object.fromEntries(names.map((name) => [name, file?.[name as keyof PlayFields]]))
}
/** The console and others change these without a step of their own: what they did since the mutation stays. */
const restoredPlay = (now: PlayFields, from: PlayFields | undefined, to: PlayFields): PlayFields =>
  Object.fromEntries(
    Object.entries(to).map(([name, value]) => {
      const key = name as keyof PlayFields
      return [key, mergeChange(now[key], from?.[key], value)]
    }),
  )
const countOf = (state: EditorState, fileId: string | null) => state.fileEditCounts[fileId ?? ''] ?? 0
const newest = (stack: FileMutationEntry[], fileId: string | null) => stack.findLast((entry) => entry.fileId === fileId)
const ordersOf = (slides: StoreSlide[], ids: string[]) =>
  Object.fromEntries(slides.filter((slide) => ids.includes(slide.id)).map((slide) => [slide.id, slide.order]))

/** The oldest entries go first, those to undo before those to redo. */
function withinBudget(undo: FileMutationEntry[], redo: FileMutationEntry[]) {
  const sizeOf = (entry: FileMutationEntry) => entry.bytes + (entry.afterBytes ?? 0)
  let bytes = [...undo, ...redo].reduce((sum, entry) => sum + sizeOf(entry), 0)
  const drop = (stack: FileMutationEntry[], keep: number) => {
    let first = 0
    while (bytes > editorTuning.fileHistoryBytes && first < stack.length - keep) bytes -= sizeOf(stack[first++]!)
    return stack.slice(first)
  }
  return { fileUndoStack: drop(undo, redo.length ? 0 : 1), fileRedoStack: drop(redo, 1) }
}

const withPlayFields = (state: EditorState, fileId: string, fields: PlayFields | undefined) =>
  state.files.map((file) => {
    if (file.id !== fileId) return file
    const entries = Object.entries({ ...file, ...fields }).filter(([, value]) => value !== undefined)
    return Object.fromEntries(entries) as unknown as StoreFile
  })

const changeCount = (state: EditorState, by: number): Partial<EditorState> => {
  const fileId = state.activeFileId
  if (!fileId) return {}
  const entry = newest(state.fileUndoStack, fileId)
  const commitsAfter = Math.max(0, (entry?.commitsAfter ?? 0) + by)
  return {
    fileEditCounts: { ...state.fileEditCounts, [fileId]: countOf(state, fileId) + by },
    ...(entry && { fileUndoStack: state.fileUndoStack.map((one) => (one === entry ? { ...one, commitsAfter } : one)) }),
  }
}

function begin(set: EditorSet, get: EditorGet, fileId: string, label: string): void {
  const open = get().openFileMutation
  if (open) {
    set({ openFileMutation: { ...open, depth: open.depth + 1 } })
    return
  }
  // The slides before the change must hold the newest edits, or undoing it would lose them.
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const left = leaveHistory(get)
  holdMutationStep(get)
  set((state) => ({
    ...left,
    historyStack: [state.layers],
    historyIndex: 0,
    openFileMutation: {
      fileId,
      label,
      editsAtBegin: countOf(state, fileId),
      beforeRefs: slidesOf(state, fileId),
      playBefore: playFieldsOf(state, fileId),
      listsBefore: fileListsOf(state),
      swatchesBefore: state.swatches,
      depth: 1,
    },
  }))
}

/** What the open mutation changed; null when that is nothing. */
function entryOf(state: EditorState, open: OpenFileMutation): FileMutationEntry | null {
  const { fileId, label, editsAtBegin, beforeRefs, playBefore, listsBefore } = open
  const { touched, renumberedBefore, isSame } = compareSlides(beforeRefs, slidesOf(state, fileId))
  const playNow = playFieldsOf(state, fileId)
  const changedPlay = playFieldNames.filter((name) => playNow[name] !== playBefore[name])
  // The lists are those of the open file.
  const changedLists = fileId === state.activeFileId ? changedFileLists(listsBefore, state) : {}
  const hasNewLists = Object.keys(changedLists).length > 0
  const otherSwatches = swatchesChangedSince(open.swatchesBefore, state.swatches)
  if (isSame && !changedPlay.length && !hasNewLists && !otherSwatches.length) return null
  const pickPlay = (fields: PlayFields) => Object.fromEntries(changedPlay.map((name) => [name, fields[name]]))
  const before = {
    touched,
    slidesBefore: beforeRefs.filter((slide) => touched.includes(slide.id)),
    orderBefore: beforeRefs.map((slide) => slide.id),
    renumberedBefore,
    ...(changedPlay.length && { playBefore: pickPlay(playBefore) }),
    ...(hasNewLists && { listsBefore: changedLists }),
    ...(otherSwatches.length && { otherSwatches }),
  }
  return {
    id: `fm-${Date.now().toString(36)}-${randomBase36(6)}`,
    fileId,
    label,
    at: Date.now(),
    ...before,
    slidesAfter: slidesOf(state, fileId).filter((slide) => touched.includes(slide.id)),
    ...(changedPlay.length && { playAfter: pickPlay(playNow) }),
    commitsAfter: 0,
    editsAtBegin,
    editsAtCommit: countOf(state, fileId),
    bytes: estimateBytes(before),
  }
}

function commit(set: EditorSet, get: EditorGet): void {
  const open = get().openFileMutation
  if (!open) return
  if (open.depth > 1) {
    set({ openFileMutation: { ...open, depth: open.depth - 1 } })
    return
  }
  const entry = entryOf(get(), open)
  // Among the steps of another file, it would bar the way to those before it.
  const isOfOpenFile = open.fileId === get().activeFileId
  releaseMutationStep(get, { keep: entry !== null && isOfOpenFile })
  set({ openFileMutation: null })
  if (!entry) {
    noteDocumentSteps(get)
    return
  }
  set((state) => ({
    ...withinBudget([...state.fileUndoStack, entry], []),
    // Steps made inside belong to the mutation and go with it.
    historyStack: [state.layers],
    historyIndex: 0,
    historyAfter: state.historyAfter.filter((left) => left.fileId !== open.fileId),
  }))
  if (!isOfOpenFile) noteDocumentSteps(get)
}

/** Brings document and working copy to the restored slides, before anything can save the old layers over them. */
function reload(set: EditorSet, get: EditorGet, entry: FileMutationEntry, previous: StoreSlide[]): void {
  mirrorSlides(get, entry.touched, previous, storeSyncOrigin)
  reorderSlidesInDoc(
    entry.fileId,
    slidesOf(get(), entry.fileId).map((slide) => slide.id),
  )
  if (entry.playBefore)
    writeDocumentMetaToDoc(entry.fileId, playFieldsOf(get(), entry.fileId, Object.keys(entry.playBefore)))
  if (entry.listsBefore) mirrorFileLists(get)
  const state = get()
  if (state.activeSlideId && !state.slides.some((slide) => slide.id === state.activeSlideId)) {
    const next = slidesOf(state, entry.fileId).toSorted((a, b) => a.order - b.order)[0]
    set({ activeSlideId: next?.id ?? null, ...(!next && { layers: [], selectedLayerIds: [] }) })
  }
  const current = currentPlace(get())
  const listed = current && entry.listsBefore ? listedPlace(get(), current) : current
  const place = listed && heldPlace(get(), listed)
  try {
    if (place) enterVariant(set, get, place, { setAddress: true })
  } catch (error) {
    console.warn('[fileHistory] loadVariantLayers failed:', error)
  }
  if (entry.otherSwatches) restoreSwatches(set, get, entry.fileId, entry.otherSwatches)
  get().triggerAutoSave?.()
}
const presentSwatches = ({ swatches }: EditorState, { otherSwatches }: FileMutationEntry) =>
  otherSwatches && { otherSwatches: otherSwatches.flatMap(({ id }) => swatches[id] ?? []) }

function undoMutation(set: EditorSet, get: EditorGet): boolean {
  noteDocumentSteps(get)
  const { activeFileId, openFileMutation } = get()
  const entry = newest(get().fileUndoStack, activeFileId)
  if (!entry || openFileMutation) return false
  const standing = countOf(get(), entry.fileId) - entry.editsAtCommit
  if (standing !== 0) {
    console.info(
      '[fileHistory] “%s” is not what this press reaches — %d un-reversed edit(s) stand on it',
      entry.label,
      standing,
    )
    return false
  }
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const state = get()
  const now = slidesOf(state, entry.fileId)
  const slidesBefore = sideToRestore(now, entry.slidesAfter, entry.slidesBefore)
  const playNow = entry.playBefore && playFieldsOf(state, entry.fileId, Object.keys(entry.playBefore))
  const playBefore = playNow && restoredPlay(playNow, entry.playAfter, entry.playBefore!)
  const after = {
    slidesAfter: now.filter((slide) => entry.touched.includes(slide.id)),
    orderAfter: now.map((slide) => slide.id),
    renumberedAfter: ordersOf(now, Object.keys(entry.renumberedBefore)),
    ...(playNow && { playBefore, playAfter: playNow }),
    ...(entry.listsBefore && { listsAfter: pickLists(state, entry.listsBefore) }),
    ...presentSwatches(state, entry),
  }
  stepMutationThroughDocument(get, 'undo')
  const { touched, orderBefore: order, renumberedBefore: orders } = entry
  set((latest) => ({
    slides: rebuildSlides(latest.slides, entry.fileId, { copies: slidesBefore, touched, order, orders }),
    ...(playBefore && { files: withPlayFields(latest, entry.fileId, playBefore) }),
    ...entry.listsBefore,
    ...withinBudget(
      latest.fileUndoStack.filter((one) => one.id !== entry.id),
      [...latest.fileRedoStack, { ...entry, ...after, slidesBefore, afterBytes: estimateBytes(after) }],
    ),
    fileEditCounts: { ...latest.fileEditCounts, [entry.fileId]: entry.editsAtBegin },
    isDirty: true,
  }))
  reload(set, get, entry, now)
  console.info('[fileHistory:undo]', entry.label, '—', entry.touched.length, 'slides restored')
  return true
}

function nextToRedo(state: EditorState): FileMutationEntry | undefined {
  const entry = newest(state.fileRedoStack, state.activeFileId)
  const isReached = !state.openFileMutation && countOf(state, state.activeFileId) === entry?.editsAtBegin
  return isReached ? entry : undefined
}

function redoMutation(set: EditorSet, get: EditorGet): boolean {
  noteDocumentSteps(get)
  const state = get()
  const entry = nextToRedo(state)
  if (!entry) return false
  if (state.activeSlideId) get().saveCurrentLayersToVariant()
  const now = slidesOf(get(), entry.fileId)
  stepMutationThroughDocument(get, 'redo')
  const { orderAfter, renumberedAfter, listsAfter, afterBytes: _bytes, ...before } = entry
  const playBefore = entry.playAfter && playFieldsOf(get(), entry.fileId, Object.keys(entry.playAfter))
  const playAfter = playBefore && restoredPlay(playBefore, entry.playBefore, entry.playAfter!)
  const slidesAfter = sideToRestore(now, entry.slidesBefore, entry.slidesAfter)
  const slidesBefore = now.filter((slide) => entry.touched.includes(slide.id))
  const side = { copies: slidesAfter, touched: entry.touched, order: orderAfter!, orders: renumberedAfter! }
  set((latest) => ({
    slides: rebuildSlides(latest.slides, entry.fileId, side),
    ...(playAfter && { files: withPlayFields(latest, entry.fileId, playAfter) }),
    ...listsAfter,
    ...withinBudget(
      [
        ...latest.fileUndoStack,
        {
          ...before,
          ...presentSwatches(state, entry),
          ...(playAfter && { playBefore, playAfter }),
          slidesBefore,
          slidesAfter,
          commitsAfter: 0,
        },
      ],
      latest.fileRedoStack.filter((one) => one.id !== entry.id),
    ),
    fileEditCounts: { ...latest.fileEditCounts, [entry.fileId]: entry.editsAtCommit },
    isDirty: true,
  }))
  reload(set, get, entry, now)
  console.info('[fileHistory:redo]', entry.label)
  return true
}

export const createFileHistorySlice: SliceCreator<FileHistorySlice> = (set, get) => ({
  fileUndoStack: [],
  fileRedoStack: [],
  openFileMutation: null,
  fileEditCounts: {},
  beginFileMutation: (fileId, label) => begin(set, get, fileId, label),
  commitFileMutation: () => commit(set, get),
  abandonFileMutation: () => {
    const open = get().openFileMutation
    if (!open) return
    if (open.depth > 1) set({ openFileMutation: { ...open, depth: open.depth - 1 } })
    else {
      releaseMutationStep(get, { keep: false })
      set({ openFileMutation: null })
      noteDocumentSteps(get)
    }
  },
  undoFileMutation: () => undoMutation(set, get),
  redoFileMutation: () => redoMutation(set, get),
  noteLayerCommit: () =>
    set((state) => ({ ...changeCount(state, 1), ...(state.fileRedoStack.length && { fileRedoStack: [] }) })),
  consumeLayerUndo: () => set((state) => changeCount(state, -1)),
  restoreLayerUndo: () => set((state) => changeCount(state, 1)),
  fileMutationIsNext: () => {
    const state = get()
    const entry = newest(state.fileUndoStack, state.activeFileId)
    return Boolean(entry) && countOf(state, state.activeFileId) === entry!.editsAtCommit
  },
  fileRedoIsNext: () => nextToRedo(get()) !== undefined,
  clearFileHistory: (fileId) =>
    set((state) => ({
      fileUndoStack: state.fileUndoStack.filter((entry) => entry.fileId !== fileId),
      fileRedoStack: state.fileRedoStack.filter((entry) => entry.fileId !== fileId),
      historyBefore: state.historyBefore.filter((left) => left.fileId !== fileId),
      historyAfter: state.historyAfter.filter((left) => left.fileId !== fileId),
    })),
})
