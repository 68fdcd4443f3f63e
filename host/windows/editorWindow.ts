import type { Launch } from '../launch.ts'
import type { Shell, Win } from '../shell/shell.ts'
import { flushBeforeClosing, flushEditor } from '../shutdown.ts'
import { createClosingQuestion } from './closing.ts'
import { openMainWindow } from './mainWindow.ts'

interface EditorWindowNeeds {
  shell: Shell
  launch: Launch
  address: string
  isQuitting: () => boolean
  quit: () => Promise<void>
}

/** The one main window: opened again when there is none, and never closed or loaded anew before its page has saved. */
export function createEditorWindow({ shell, launch, address, isQuitting, quit }: EditorWindowNeeds) {
  const question = createClosingQuestion(shell)
  const listeners: ((win: Win) => void)[] = []
  let current: Win | null = null
  let opening: Promise<void> | null = null
  let closing: Promise<boolean> | null = null
  let isGoing = false

  const mayClose = async (win: Win) => {
    if (!(await question.mayClose())) return false
    let isLeft = false
    isGoing = true
    try {
      const unsaved = await flushBeforeClosing(win)
      isLeft = !unsaved || (await question.mayLose(win, unsaved))
    } finally {
      // Also when the question could not be shown: the editor stays, and later starts must find it.
      isGoing = isLeft
    }
    return isLeft
  }
  const openWindow = async () => {
    const win = await openMainWindow({ shell, launch, address, isQuitting })
    // A second press on the close button while the first is being answered asks nothing more.
    win.on('close', () => (closing ??= mayClose(win).finally(() => (closing = null))))
    win.on('closed', () => {
      current = null
      // Without the editor nothing could be reached any more, though hidden windows may still live.
      void quit()
    })
    current = win
    for (const listener of listeners) listener(win)
  }

  return {
    current: () => current,
    isGoing: () => isGoing,
    onOpen: (listener: (win: Win) => void): void => void listeners.push(listener),
    warnBeforeClosing: question.add,
    open: (): Promise<void> => (opening ??= openWindow().finally(() => (opening = null))),
    async bringForward(): Promise<void> {
      if (!current || !launch.showsWindows) return
      if ((await current.state()) === 'minimized') await current.restore()
      await current.show({ focus: true })
    },
    async reload(): Promise<void> {
      const win = current
      await flushEditor(win)
      if (win && !win.destroyed) await win.reload()
    },
  }
}
