import type { FileServices } from './fileServices.ts'
import type { Router } from './ipc/router.ts'
import type { Launch } from './launch.ts'
import type { Shell, Win } from './shell/shell.ts'
import type { TeardownStep } from './shutdown.ts'
import type { ClosingWarning } from './windows/closing.ts'

/** What every area of the host is given. An area takes only the fields that it uses. */
export interface Host {
  shell: Shell
  router: Router
  launch: Launch
  userDataFolder: string
  files: FileServices
  /** The editor's window; null before it opens and after it closed. */
  mainWindow: () => Win | null
  /** Brings the editor forward, or opens it anew when there is none. */
  revealMainWindow: () => Promise<void>
  /** Called with every new main window, before its page runs. */
  onMainWindow: (listener: (win: Win) => void) => void
  /** Loads the editor's page anew, after it saved. */
  reloadMainWindow: () => Promise<void>
  /** Asked when a person closes the editor; the first sentence that it gets has to be confirmed. */
  warnBeforeClosing: (warning: ClosingWarning) => void
  /** The address of the program's page, with a route as its fragment. */
  pageAddress: (route?: string) => string
  /** Runs while the program ends, each step in its place and in a guard of its own. */
  atShutdown: (step: TeardownStep, close: () => unknown) => void
  isQuitting: () => boolean
  /** Ends the program as a person does who closes the editor, and may be asked. False: it goes on. */
  leave: () => Promise<boolean>
  /** Saves the editor's work, ends every service and then the process. Asks nobody. */
  quit: () => Promise<void>
}
