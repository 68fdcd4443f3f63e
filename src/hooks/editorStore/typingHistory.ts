import { editorTuning } from './constants.ts'

export type TypingKind = 'type' | 'delete' | (string & {})
interface TypingHistory {
  stack: unknown[]
  index: number
  chunkOpen: boolean
  lastKind: TypingKind | null
  lastAt: number
  chunkChars: number
  apply(snapshot: unknown): void
}
let typing: TypingHistory | null = null

/** From now on undo and redo go to the text being edited first; `apply` puts one of its states back. */
export function openTypingHistory<T>(first: T, apply: (snapshot: T) => void): void {
  typing = {
    stack: [first],
    index: 0,
    chunkOpen: false,
    lastKind: null,
    lastAt: 0,
    chunkChars: 0,
    apply: apply as (snapshot: unknown) => void,
  }
}
export function closeTypingHistory(): void {
  typing = null
}
export const getTypingHistory = (): Readonly<Omit<TypingHistory, 'apply'>> | null => typing

export function recordTypingSnapshot(
  snapshot: unknown,
  kind: TypingKind,
  options: { now?: number; closeChunk?: boolean } = {},
): void {
  if (!typing) return
  const now = options.now ?? Date.now()
  const mayMerge = kind === 'type' || kind === 'delete'
  const merges =
    mayMerge &&
    typing.chunkOpen &&
    kind === typing.lastKind &&
    now - typing.lastAt < editorTuning.typingChunkMs &&
    typing.chunkChars < editorTuning.typingChunkCharacters
  typing.stack.length = typing.index + 1
  if (merges) {
    typing.stack[typing.index] = snapshot
    typing.chunkChars++
  } else {
    typing.stack.push(snapshot)
    typing.chunkChars = 1
    if (typing.stack.length > editorTuning.typingSnapshots) typing.stack.shift()
    typing.index = typing.stack.length - 1
  }
  typing.lastKind = kind
  typing.lastAt = now
  typing.chunkOpen = mayMerge && !options.closeChunk
}

function moveBy(distance: 1 | -1): boolean {
  if (!typing || !(typing.index + distance in typing.stack)) return false
  typing.index += distance
  // What is typed next must not replace the state that was just put back.
  typing.chunkOpen = false
  typing.apply(typing.stack[typing.index])
  return true
}
/** True when a step was taken back. */
export const undoTypingStep = (): boolean => moveBy(-1)
export const redoTypingStep = (): boolean => moveBy(1)
