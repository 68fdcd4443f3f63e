import { mkdirSync } from 'node:fs'
import { recordMainProcessFailure } from './crashRecords.ts'
import { endProcess } from './endProcess.ts'
import { readEnvironmentFiles } from './environmentFiles.ts'
import { programFolder, readLaunch, type Launch } from './launch.ts'

const title = 'Hesk Editor'

function recordFailures(launch: () => Launch | null): void {
  let handlingMainCrash = false
  const record = (kind: 'uncaught-exception' | 'unhandled-rejection', thrown: unknown) => {
    console.error(`[host] ${kind}:`, thrown)
    const folder = launch()?.userDataFolder
    if (folder) recordMainProcessFailure(folder, kind, thrown, kind === 'uncaught-exception')
  }
  process.on('uncaughtException', (error) => {
    if (handlingMainCrash) return
    handlingMainCrash = true
    record('uncaught-exception', error)
    endProcess(1)
  })
  process.on('unhandledRejection', (reason) => record('unhandled-rejection', reason))
}

/** The terminal or launcher that reads our log may go first: the next line would end the program, in the middle of a show. */
function surviveLostReaders(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
}

/** What must stand before anything of the host runs, in this order. */
export function enterLoadPhase(): Launch {
  let launch: Launch | null = null
  recordFailures(() => launch)
  surviveLostReaders()
  readEnvironmentFiles(programFolder)
  process.title = title
  Object.defineProperty(process, 'title', { get: () => title, set: () => {} })
  launch = readLaunch()
  mkdirSync(launch.userDataFolder, { recursive: true })
  return launch
}
