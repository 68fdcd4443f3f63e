import { spawn } from 'node:child_process'
import { findProgram } from '../../scripts/findPrograms.mjs'

const title = 'Hesk Editor'
/** The desktop's own dialogs, best first. Each closes by itself when the person has read it. */
const dialogs: Record<string, (text: string) => string[]> = {
  zenity: (text) => ['--error', '--no-markup', `--title=${title}`, `--text=${text}`],
  kdialog: (text) => ['--title', title, '--error', text],
  xmessage: (text) => ['-center', '-title', title, text],
}

/**
 * Says why the program can't start, where no window of its own can: whoever pressed its icon sees no terminal. The
 * dialog outlives the program, which must not keep the next start waiting.
 */
export function showLastWords(text: string): void {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform !== 'linux' || !(DISPLAY || WAYLAND_DISPLAY)) return
  for (const [name, valuesFor] of Object.entries(dialogs)) {
    const program = findProgram([name])
    if (!program) continue
    const dialog = spawn(program, valuesFor(text), { detached: true, stdio: 'ignore' })
    // The terminal has the same words.
    dialog.on('error', () => {})
    return dialog.unref()
  }
}
