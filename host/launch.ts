import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

/** How this run was started. Fixed before anything else happens. */
export interface Launch {
  /** All state of the host and its browser. Two programs never share one. */
  userDataFolder: string
  /** The folder that holds `package.json`. */
  programFolder: string
  pagesFolder: string
  /** Files, addresses and switches that the program was given. */
  givenArguments: string[]
  workingFolder: string
  /** Pages' console messages go to the host's log. */
  isDev: boolean
  /** A test drives the program. */
  isTest: boolean
  /** Windows of a test run stay out of the way unless this is set. */
  showsWindows: boolean
  screens?: string
  outputResolution: number
}

const userDataSwitch = '--user-data-dir='

function defaultUserDataFolder(variables: NodeJS.ProcessEnv): string {
  const home = homedir()
  if (process.platform === 'darwin') return join(home, 'Library/Application Support/hesk-editor')
  if (process.platform === 'win32') return join(variables.APPDATA ?? join(home, 'AppData/Roaming'), 'hesk-editor')
  return join(variables.XDG_CONFIG_HOME || join(home, '.config'), 'hesk-editor')
}

const isProgramFolder = (folder: string) => existsSync(join(folder, 'package.json')) || dirname(folder) === folder
const findProgramFolder = (folder: string): string =>
  isProgramFolder(folder) ? folder : findProgramFolder(dirname(folder))
/** The host runs from the build as well as from its source. */
export const programFolder = findProgramFolder(dirname(fileURLToPath(import.meta.url)))

export function readLaunch(argv = process.argv.slice(2), variables = process.env): Launch {
  const chosen = argv.find((argument) => argument.startsWith(userDataSwitch))?.slice(userDataSwitch.length)
  const isTest = variables.HESK_RUN_MODE === 'test'
  return {
    userDataFolder: chosen ? resolve(chosen) : defaultUserDataFolder(variables),
    programFolder,
    pagesFolder: join(programFolder, '.build/pages'),
    givenArguments: argv.filter((argument) => !argument.startsWith(userDataSwitch)),
    workingFolder: process.cwd(),
    isDev: variables.HESK_DEV === '1',
    isTest,
    showsWindows: !isTest || variables.HESK_E2E_SHOW === '1',
    screens: variables.HESK_SCREENS || undefined,
    outputResolution: Number(variables.HESK_OUTPUT_RESOLUTION) || 1,
  }
}
