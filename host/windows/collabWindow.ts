import { desktopApi } from '../../bridge/contract.ts'
import { readPageSettings, writePageSettings } from '../../bridge/pageSettings.ts'
import type { Host } from '../host.ts'
import type { Win } from '../shell/shell.ts'
import { flushBeforeClosing, flushEditor } from '../shutdown.ts'
import { createClosingQuestion } from './closing.ts'
import { editorWindowOptions } from './mainWindow.ts'
import { keepOnOwnPages } from './navigation.ts'

/** Off every screen: a test's second editor must not cover the first. */
const outOfTheWay = { x: 5000, y: 5000 }

/** A second editor, at most one, to try co-editing from one machine. */
export function registerCollabWindow({ shell, router, launch, pageAddress, atShutdown, isQuitting }: Host): void {
  const question = createClosingQuestion(shell)
  let opening: Promise<Win> | null = null
  let current: Win | null = null

  const revealCollabWindow = async (win: Win) => {
    if (launch.isTest) await win.setBounds(outOfTheWay)
    else if ((await win.state()) === 'minimized') await win.restore()
    await win.show({ focus: !launch.isTest })
  }
  const open = async () => {
    const { origin, search } = new URL(pageAddress())
    const url = `${origin}/${writePageSettings({ ...readPageSettings(search), isSecondEditor: true })}`
    const win = await shell.open({ ...editorWindowOptions, url, title: 'Hesk Editor — Collab Test' })
    current = win
    keepOnOwnPages(win, shell)
    win.on('close', async () => {
      if (isQuitting()) return flushEditor(win).then(() => true)
      const unsaved = await flushBeforeClosing(win)
      return !unsaved || question.mayLose(win, unsaved)
    })
    await new Promise<void>((resolve, reject) => {
      win.on('loaded', () => resolve())
      win.on('closed', () => {
        opening = current = null
        reject(new Error('The window was closed before it had loaded.'))
      })
    })
    return win
  }
  const openAgainAfterFailure = (error: unknown) => {
    opening = null
    throw error
  }

  router.handle(desktopApi.collab.openWindow, async () => {
    opening ??= open().catch(openAgainAfterFailure)
    await revealCollabWindow(await opening)
    return { ok: true as const }
  })
  // Also one that never finished loading.
  atShutdown('window', () => current?.close())
}
