import { readPageSettings } from '../../../../bridge/pageSettings.ts'
import type { OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import {
  changeDestination,
  findDestination,
  ovcReapplyArmedIntent,
  ovcSetDestinationError,
  ovcSetDestinationStatus,
} from './destinations.ts'
import { startAutoAdvance } from '../air/autoAdvance.ts'
import { listListeners } from '../air/posting.ts'
import { repostToDestination } from '../air/repost.ts'
import { findTransportTarget } from '../air/videoTransport.ts'
import { screenHealthClear, screenHealthNoteActivity, screenHealthStartTicking } from '../health/healthRecords.ts'
import { printStageTimings, recordStageTiming } from '../health/stageTiming.ts'
import { runControlCommand } from './controlCommands.ts'
import { followThemeIds } from './healThemeIds.ts'
import { followMissingDisplays, watchLostDisplay } from './lostDisplays.ts'
import { printPresentationLoadTraces } from '../deck/loadTrace.ts'
import { startProgramFeedSender } from '../program/programFeed.ts'
import { followLiveInputs } from '../air/followLiveInputs.ts'
import { startEditorSound } from '../sound/editorSound.ts'
import { stopOutput } from './senders.ts'
import { startWorkspace } from './workspace.ts'
import { followMacros, startProviders } from '../air/startProviders.ts'
import { joinTimeline } from '../../timeline/joinTimeline.ts'
import { followOverlayLibrary } from '../overlays/overlayLibrary.ts'

const labelOf = (id: string) => findDestination(id)?.label ?? 'Output'
const mark = (id: string, marks: Partial<OutputDestination>) =>
  changeDestination(id, (destination) => ({ ...destination, ...marks }))

/** Its page has begun the clips anew; the console's own copies tell where they were. */
function takeUpClips(id: string): void {
  const output = findDestination(id)
  const hasClip = findTransportTarget(useEditorStore.getState().ctrlActiveRenderState) !== null
  if (hasClip && output && listListeners([output]).length) void repostToDestination(id)
}

/** What happens to output windows without the console's doing. */
function followOutputs(): void {
  const outputs = globalThis.desktopAPI?.orvanePopout
  outputs?.onPopoutClosed(({ destinationId: id }) => {
    screenHealthClear(id)
    // Closed by hand: the next start must not open it again.
    if (findDestination(id)) ovcSetDestinationStatus(id, 'not-armed', { armedIntent: false })
  })
  outputs?.onOutputRecovery(({ destinationId: id, phase, reason }) => {
    if (phase === 'recovered') screenHealthNoteActivity(id)
    if (phase === 'lost') toastService.warning(`${labelOf(id)} lost — recovering…`)
    if (phase === 'recovered') toastService.success(`${labelOf(id)} is back online`)
    if (phase === 'recovered') takeUpClips(id)
    if (phase !== 'failed') return mark(id, { recovering: phase === 'lost' })
    // A stream would send its last picture to the public for ever, while the editor shows it as off.
    // A display keeps its black window: behind it lies the desktop.
    const failed = findDestination(id)
    if (failed && !['popout', 'native-display'].includes(failed.kind))
      stopOutput(failed).catch((error: unknown) => console.error('[ovc] It could not be stopped:', error))
    ovcSetDestinationError(id, `Output renderer crashed (${reason || 'unknown'}) — re-arm to retry`)
    toastService.error(`${labelOf(id)} crashed and needs to be re-armed`)
  })
  outputs?.onEncoderStopped(({ destinationId: id, reason }) => {
    screenHealthClear(id)
    ovcSetDestinationError(id, reason)
    toastService.error(`"${labelOf(id)}" has stopped: ${reason}`)
  })
  outputs?.onOutputStats(({ destinationId, fps }) => {
    // A card reports also while it takes no picture, as when it was unplugged.
    if (fps > 0) screenHealthNoteActivity(destinationId)
  })
  outputs?.onOutputTrace(recordStageTiming)
  outputs?.onOutputDisplayState(({ destinationId: id, displayName, covering, disconnected, refusedEditorDisplay }) => {
    mark(id, { displayCoverage: { displayName, covering } })
    // One without a name comes as "the second display".
    const display = displayName.replace(/^the /, 'The ')
    if (refusedEditorDisplay)
      toastService.warning(
        `${display} is the screen you're working on — opened a window instead of covering it. Pick that display again in the output's settings to cover it on purpose.`,
      )
    if (!disconnected) return
    toastService.warning(`${display} disconnected — that output is now a window.`)
    watchLostDisplay(id)
  })
  followMissingDisplays()
}

async function start(): Promise<void> {
  startProviders()
  followMacros()
  joinTimeline()
  followLiveInputs()
  followOverlayLibrary()
  await startWorkspace()
  followThemeIds()
  // The main editor's outputs would go over to one that shows nothing.
  const drivesOutputs = !readPageSettings(globalThis.location?.search).isSecondEditor
  await startEditorSound({ drivesOutputs })
  if (!drivesOutputs) return
  followOutputs()
  startProgramFeedSender()
  startAutoAdvance()
  screenHealthStartTicking()
  globalThis.desktopAPI?.controlApi?.onCommand((command) => {
    runControlCommand(command).catch((error: unknown) => console.error('[controlApi] A command failed:', error))
  })
  Object.assign(globalThis, { printStageTimings, printPresentationLoadTraces })
  await ovcReapplyArmedIntent()
}
let starting: Promise<void> | null = null
/** Once: reads the outputs, and turns on again what was on. */
export const startOutputs = (): Promise<void> => (starting ??= start())
