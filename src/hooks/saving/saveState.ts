import { errorLogger } from '../../services/app/errorLogger.ts'
import { toastService } from '../../services/app/toastService.ts'
import { clearUnsavedSession, recordUnsavedSession } from '../../services/app/unsavedSession.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getEditorStore } from '../collabDocument/editorStoreBridge.ts'
import { beginFileLoad } from './loadedFiles.ts'

export type SaveStatus = 'idle' | 'saving' | 'saved' | 'error'
export interface SaveFields {
  saveStatus: SaveStatus
  lastSavedAt: number | null
  saveError: string | null
  lastAutoSaveError: { message: string; at: number } | null
  autoSaveEnabled: boolean
}
export const initialSaveFields = (): SaveFields => ({
  saveStatus: 'idle',
  lastSavedAt: null,
  saveError: null,
  lastAutoSaveError: null,
  autoSaveEnabled: true,
})

/** What is saved on its own: a file by its id, or the state of the project itself. */
export type SaveTarget = string
export const projectTarget: SaveTarget = '(project)'
export const swatchesTarget: SaveTarget = '(swatches)'
export const legacyTarget: SaveTarget = '(legacy project)'
/** What is edited here and saved by another window. */
export const sharedProjectTarget: SaveTarget = '(shared project)'

/** For each target with unsaved changes, the number of its newest one. */
const marks = new Map<SaveTarget, number>()
const failures = new Map<SaveTarget, { message: string; at: number }>()
let changes = 0
let running = 0
/** Rises when a project closes. */
let resets = 0
let quiet = 0

/** The store's fields follow from the marks: one file's success never hides another's failure. */
function publish(more: Partial<SaveFields> = {}): void {
  const store = getEditorStore()
  const state = store.getState()
  const isDirty = marks.size > 0
  const failure = [...failures.values()].at(-1) ?? null
  const settled: SaveStatus = failure ? 'error' : isDirty ? 'idle' : state.saveStatus === 'idle' ? 'idle' : 'saved'
  const next = {
    isDirty,
    saveStatus: running ? 'saving' : settled,
    saveError: failure?.message ?? null,
    lastAutoSaveError: failure,
    ...more,
  } as const
  const keys = Object.keys(next) as (keyof typeof next)[]
  if (keys.some((key) => state[key] !== next[key])) store.setState(next)
  // Once: it is tried again and again, and the top bar goes on showing it.
  if (failure && !state.lastAutoSaveError)
    toastService.error(`Your changes are not saved. ${failure.message.replace(/\.?$/, '.')}`, 10_000)
  if (state.isDirty && !isDirty) forgetSession()
}

const sessionPath = (): string =>
  getProjectFileService().projectPath ?? getEditorStore().getState().currentProjectId ?? ''

/** As the next start would find it: the project may be renamed or closed before its changes are settled. */
let recordedPath = ''
function recordSession(): void {
  recordedPath = sessionPath()
  recordUnsavedSession({ timestamp: Date.now(), projectPath: recordedPath, lastUpdateLayerHash: '' })
}
const forgetSession = () => clearUnsavedSession(recordedPath)

function markDirty(target: SaveTarget): void {
  if (quiet) return
  if (!marks.size) recordSession()
  marks.set(target, ++changes)
  if (!getEditorStore().getState().isDirty) publish()
}

/**
 * Runs one write of a target. Its mark goes only when the write succeeded and nothing changed meanwhile. `write`
 * answers false when it was refused, with `refusal` as the reason that the user is told.
 */
async function save(target: SaveTarget, write: () => Promise<boolean>, refusal: string): Promise<boolean> {
  const mark = marks.get(target)
  const began = resets
  running++
  publish()
  try {
    const isWritten = await write()
    // What became of a closed project's save says nothing about the one that is open now.
    if (began !== resets) return isWritten
    if (isWritten) {
      if (marks.get(target) === mark) marks.delete(target)
      failures.delete(target)
    } else failures.set(target, { message: refusal, at: Date.now() })
    running--
    publish(isWritten ? { lastSavedAt: Date.now(), ...(!marks.size && !failures.size && { saveStatus: 'saved' }) } : {})
    return isWritten
  } catch (error) {
    if (began === resets) {
      running--
      fail(target, error)
    }
    throw error
  }
}

/** What the system says, in words that tell a person what to do. */
const plainReasons: [code: RegExp, reason: string][] = [
  [/\b(ENOSPC|EDQUOT)\b/, 'The disk is full'],
  [/\b(EACCES|EPERM|EROFS)\b/, 'The folder can only be read'],
  [/\bEBUSY\b/, 'Another program is using the file'],
]

function fail(target: SaveTarget, error: unknown): void {
  const told = error instanceof Error ? error.message : String(error)
  const message = plainReasons.find(([code]) => code.test(told))?.[1] ?? told
  failures.set(target, { message, at: Date.now() })
  publish()
}

/** Forgets a target whose content is gone or is read again. */
function forget(target: SaveTarget): void {
  marks.delete(target)
  failures.delete(target)
  beginFileLoad(target)
  publish()
}

/**
 * Runs a change of the store that brings in what is saved already, such as a file that was just read. It must not wait
 * for anything: edits made meanwhile would go unnoticed.
 */
function withoutMarks<T>(change: () => T): T {
  quiet++
  try {
    return change()
  } finally {
    quiet--
    publish()
  }
}

/** Until the answer is called nothing counts as unsaved: what the store holds is saved by another window. */
function pause(): () => void {
  quiet++
  const stopWatching = getEditorStore().subscribe((state) => {
    if (state.isDirty) getEditorStore().setState({ isDirty: false })
  })
  return () => {
    stopWatching()
    quiet--
  }
}

/**
 * Who alone says what is unsaved. Everything else only marks targets, or saves them through here; the store's
 * `isDirty` and `saveStatus` follow.
 */
export const saveState = {
  markDirty,
  save,
  fail,
  forget,
  withoutMarks,
  pause,
  /** Another number with every unsaved change. */
  markOf: (target: SaveTarget): number | undefined => marks.get(target),
  isDirty: (target: SaveTarget): boolean => marks.has(target),
  dirtyTargets: (): SaveTarget[] => [...marks.keys()],
  hasFailed: (target: SaveTarget): boolean => failures.has(target),
  /** Rises with every mark. */
  changeCount: (): number => changes,
  isQuiet: (): boolean => quiet > 0,
  /** The person closes and knows what is lost: the next start has nothing to tell. */
  giveUp: forgetSession,
  /** When a project closes: nothing of it may be written into the next one. */
  reset(): void {
    marks.clear()
    failures.clear()
    running = 0
    resets++
    publish({ saveStatus: 'idle' })
  },
}

export function recordAutoSaveError(target: SaveTarget, error: unknown, context: string): void {
  saveState.fail(target, error)
  try {
    errorLogger.log(error instanceof Error ? error : new Error(String(error)), undefined, context)
  } catch {
    // The failure itself is on the screen already.
  }
}
