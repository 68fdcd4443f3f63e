import type { Shell } from '../shell/shell.ts'

/** In words for the person what would end with the editor, such as a slide on air; null when nothing would. */
export type ClosingWarning = () => string | null

/** Asks before a person ends more than the editor. Without a warning nobody is asked. */
export function createClosingQuestion({ dialogs }: Pick<Shell, 'dialogs'>) {
  const warnings: ClosingWarning[] = []
  const ask = async (message: string, detail: string, buttons: [keep: string, close: string]) =>
    (await dialogs.ask({ title: 'Hesk Editor', message, detail, buttons, defaultButton: 0, cancelButton: 0 })) === 1
  return {
    add: (warning: ClosingWarning): void => void warnings.push(warning),
    async mayClose(): Promise<boolean> {
      const message = warnings.map((warning) => warning()).find(Boolean)
      const detail = 'Closing the editor ends the whole program, with everything that it shows.'
      return !message || ask(message, detail, ['Keep running', 'Close all'])
    },
    mayLose: (unsaved: string): Promise<boolean> =>
      ask(unsaved, 'Closing now loses these changes.', ['Keep open', 'Close and lose changes']),
  }
}
