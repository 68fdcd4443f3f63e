import type { Editor } from '@tiptap/core'
import type { RunSlashCommand, Surface } from '../../services/document/editor/slashCommands.ts'
import type { StoreSlide } from '../../model/records.ts'

/** One open document in its editor, tied to the store. */
export interface EditorSession {
  readonly documentId: string
  readonly surface: Surface
  readonly editor: Editor
  runCommand: RunSlashCommand
  /** Brings what was just typed into the store. */
  flush(): void
  /** False when the editor has no step to take; then the slides' own history is asked. */
  step(direction: 'undo' | 'redo'): boolean
  canStep(direction: 'undo' | 'redo'): boolean
  /** Puts the cursor where the slide came from. */
  revealSource(slide: StoreSlide): void
  readSource(): string
  /** Takes effect after a pause in typing, or with the next flush. */
  writeSource(text: string): void
  destroy(): void
}

/** Work that waits for a pause; only the last that was asked for is done. */
export function createPause(delayMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting: (() => void) | null = null
  const flush = () => {
    const work = waiting
    clearTimeout(timer)
    waiting = null
    work?.()
  }
  return {
    flush,
    isWaiting: () => waiting !== null,
    restart(work: () => void, ownDelayMs = delayMs) {
      clearTimeout(timer)
      waiting = work
      timer = setTimeout(flush, ownDelayMs)
    },
  }
}

export const editorAttributes = (label: string) => ({
  class: 'document-editor-content',
  role: 'textbox',
  'aria-multiline': 'true',
  'aria-label': label,
})
