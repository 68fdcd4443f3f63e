import type { Shell, Win } from '../shell/shell.ts'
import { giveUpUnsaved, type Unsaved } from '../shutdown.ts'

/** In words for the person what would end with the editor, such as a slide on air; null when nothing would. */
export type ClosingWarning = () => string | null

/** Asks before a person ends more than the editor. Without a warning nobody is asked. */
export function createClosingQuestion({ dialogs }: Pick<Shell, 'dialogs'>) {
  const warnings: ClosingWarning[] = []
  const ask = async (
    message: string,
    detail: string,
    buttons: [keep: string, close: string],
    isNeedless?: Promise<void>,
  ) =>
    (await dialogs.ask({
      title: 'Hesk Editor',
      message,
      detail,
      buttons,
      defaultButton: 0,
      cancelButton: 0,
      ...(isNeedless && { answered: isNeedless.then(() => 1) }),
    })) === 1
  return {
    add: (warning: ClosingWarning): void => void warnings.push(warning),
    async mayClose(): Promise<boolean> {
      const message = warnings.flatMap((warning) => warning() ?? []).join('\n')
      const detail = 'Closing the editor ends the whole program, with everything that it shows.'
      return !message || ask(message, detail, ['Keep running', 'Close all'])
    },
    /** The question goes by itself, and the window with it, once everything is written after all. */
    async mayLose(win: Win, { text, written }: Unsaved): Promise<boolean> {
      const buttons: [string, string] = ['Keep open', 'Close and lose changes']
      const isClosing = await ask(text, 'Closing now loses these changes.', buttons, written)
      if (isClosing) await giveUpUnsaved(win)
      return isClosing
    },
  }
}
