import { lazy, useEffect } from 'react'
import { readPageSettings } from '../../bridge/pageSettings.ts'
import { ShareDialogHost, startAccount } from '../account/index.ts'
import { EditorFrame, filePorts, framePorts, projectStarted, startWantedServers } from '../app/index.ts'
import { ContentGridHost } from '../editor/contentGrid/index.ts'
import { QuickCreateHost } from '../editor/quickCreate/index.ts'
import { joinDocumentExports } from '../documents/index.ts'
import { ExportDialogs } from '../exports/index.ts'
import { DeckImportDialogs } from '../interchange/decks/index.ts'
import { ProPresenterDialogs } from '../interchange/proPresenter/dialogs/index.ts'
import { PsdImportHost } from '../interchange/psd/index.ts'
import { PlaylistDialogs } from '../playlists/index.ts'
import { PackDialogs } from '../packs/index.ts'
import { followWorkspace } from '../services/projectFolder/library/libraryReady.ts'
import { MediaDialogHost } from '../media/index.ts'
import { ThemeDialogs } from '../themes/index.ts'
import { Gates } from './Gates.tsx'
import { NewProjectDialog } from './NewProjectDialog.tsx'
import { receiveArrivals } from './openArrived.ts'
import { tellHowLastSessionEnded } from './startNotices.ts'
import { useFlushBeforeQuit } from './useFlushBeforeQuit.ts'

const ImportProjectDialog = lazy(async () => ({
  default: (await import('./ImportProjectDialog.tsx')).ImportProjectDialog,
}))
// The first is not loaded on demand: whoever types at once would lose the first letters.
filePorts.join({ NewProjectDialog, ImportProjectDialog })
joinDocumentExports()
framePorts.join({
  OutputsPanel: lazy(async () => ({
    default: await (await import('../presenting/console/index.ts')).loadOutputsPanel(),
  })),
})
void startAccount()

/** The host offers what only administrators may do. */
function useAdminReport(): void {
  const { isAdmin } = framePorts.use().account
  useEffect(() => globalThis.desktopAPI?.setAdminState(isAdmin), [isAdmin])
}

/** A project on a drive that doesn't answer must not keep the room dark. */
const projectWithinMs = 5000

/** Outputs that were on come back, whatever screen the editor begins with. */
async function turnOutputsOn(): Promise<void> {
  await Promise.race([projectStarted(), new Promise((resolve) => setTimeout(resolve, projectWithinMs))])
  const { startOutputs } = await import('../presenting/console/index.ts')
  await startOutputs()
}

/** Lists of songs, files and media answer from it. It reads every project, so the first slide comes before it. */
function useLibrary(): void {
  useEffect(() => {
    let [end, isGone] = [() => {}, false]
    const start = () => {
      if (!isGone) end = followWorkspace()
    }
    void projectStarted().then(() => requestIdleCallback(start, { timeout: 5000 }))
    return () => {
      isGone = true
      end()
    }
  }, [])
}

/** The first screen of the editor's window. */
export function AppRoot() {
  useFlushBeforeQuit()
  useLibrary()
  useAdminReport()
  useEffect(() => {
    turnOutputsOn().catch((error: unknown) => console.error('[ovc] The outputs could not be started:', error))
  }, [])
  useEffect(() => {
    startWantedServers().catch((error: unknown) => console.warn('[controlApi] It could not be started:', error))
  }, [])
  useEffect(() => {
    // The files that arrive and the last session's notes are for the main editor.
    if (readPageSettings(location.search).isSecondEditor) return
    void tellHowLastSessionEnded()
    return receiveArrivals()
  }, [])
  return (
    <Gates>
      <EditorFrame />
      <ExportDialogs />
      <ProPresenterDialogs />
      <PsdImportHost />
      <DeckImportDialogs />
      <ThemeDialogs />
      <PackDialogs />
      <ShareDialogHost />
      <MediaDialogHost />
      <ContentGridHost />
      <QuickCreateHost />
      <PlaylistDialogs />
    </Gates>
  )
}
