import { readPageSettings } from '../../../../bridge/pageSettings.ts'
import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { toastService } from '../../../services/app/toastService.ts'
import {
  changeDestination,
  findDestination,
  listDestinations,
  ovcReapplyArmedIntent,
  ovcSetDestinationError,
  ovcSetDestinationStatus,
} from './destinations.ts'
import { startAutoAdvance } from '../air/autoAdvance.ts'
import { screenHealthClear, screenHealthNoteActivity, screenHealthStartTicking } from '../health/healthRecords.ts'
import { printStageTimings, recordStageTiming } from '../health/stageTiming.ts'
import { runControlCommand } from './controlCommands.ts'
import { watchLostDisplay } from './lostDisplays.ts'
import { startProgramFeedSender } from '../program/programFeed.ts'
import { startWorkspace } from './workspace.ts'

const labelOf = (id: string) => findDestination(id)?.label ?? 'An output'
const mark = (id: string, marks: Partial<OutputDestination>) =>
  changeDestination(id, (destination) => ({ ...destination, ...marks }))

/** What happens to output windows without the console's doing. */
function followOutputs(): void {
  const outputs = globalThis.desktopAPI?.orvanePopout
  outputs?.onPopoutClosed(({ destinationId: id }) => {
    screenHealthClear(id)
    // Closed by hand: the next start must not open it again.
    if (findDestination(id)) ovcSetDestinationStatus(id, 'not-armed', { armedIntent: false })
  })
  outputs?.onOutputRecovery(({ destinationId: id, phase }) => {
    if (phase === 'recovered') screenHealthNoteActivity(id)
    if (phase !== 'failed') return mark(id, { recovering: phase === 'lost' })
    ovcSetDestinationError(id, 'Its window keeps failing. Turn it on again to open a new one.')
    toastService.error(`"${labelOf(id)}" keeps failing and was left off.`)
  })
  outputs?.onOutputStats(({ destinationId }) => screenHealthNoteActivity(destinationId))
  outputs?.onOutputTrace(recordStageTiming)
  outputs?.onOutputDisplayState(({ destinationId: id, displayName, covering, disconnected, refusedEditorDisplay }) => {
    mark(id, { displayCoverage: { displayName, covering } })
    if (refusedEditorDisplay)
      toastService.warning(`"${labelOf(id)}" would cover the editor. Its picture opened in a window instead.`)
    if (!disconnected) return
    toastService.warning(`"${labelOf(id)}" was lost. Its picture goes on in a window.`)
    watchLostDisplay(id)
  })
}

async function start(): Promise<void> {
  await startWorkspace()
  // The main editor's outputs would go over to one that shows nothing.
  if (readPageSettings(globalThis.location?.search).isSecondEditor) return
  followOutputs()
  startProgramFeedSender()
  startAutoAdvance()
  screenHealthStartTicking()
  globalThis.desktopAPI?.controlApi?.onCommand((command) => {
    runControlCommand(command).catch((error: unknown) => console.error('[controlApi] A command failed:', error))
  })
  Object.assign(globalThis, { printStageTimings })
  await ovcReapplyArmedIntent()
  // The projector is often plugged in after the program has started.
  for (const { id, displayCoverage } of listDestinations())
    if (displayCoverage?.covering === false) watchLostDisplay(id)
}
let starting: Promise<void> | null = null
/** Once: reads the outputs, and turns on again what was on. */
export const startOutputs = (): Promise<void> => (starting ??= start())
