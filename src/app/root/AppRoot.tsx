import { lazy, useEffect } from 'react'
import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { ShareDialogHost, startAccount } from '../../account/index.ts'
import { BrandKitHost } from '../../brands/index.ts'
import { MainWorkspace } from '../frame/MainWorkspace.tsx'
import { filePorts } from '../../projects/files/filePorts.ts'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { projectStarted } from '../../projects/projectStart.ts'
import { startWantedServers } from '../settings/localServers.ts'
import { ContentGridHost } from '../../editor/contentGrid/index.ts'
import { QuickCreateHost } from '../../editor/quickCreate/index.ts'
import { joinDocumentExports } from '../../documents/index.ts'
import { showAssets } from '../../editor/index.ts'
import { ExportDialogs } from '../../exports/index.ts'
import { DeckImportDialogs } from '../../interchange/decks/index.ts'
import { ProPresenterDialogs } from '../../interchange/proPresenter/dialogs/index.ts'
import { PsdImportHost } from '../../interchange/psd/index.ts'
import { AudienceDialogs, startAudience } from '../../audience/index.ts'
import { PlaylistDialogs } from '../../playlists/index.ts'
import { PackDialogs } from '../../packs/index.ts'
import { followWorkspace } from '../../services/projectFolder/library/libraryReady.ts'
import { MediaDialogHost } from '../../media/index.ts'
import { ThemeDialogs } from '../../themes/index.ts'
import { gatherCommands } from '../commands/gatherCommands.ts'
import { prepareWindow, signInsLoaded } from '../startup/prepareWindow.ts'
import { fillSlots } from './fillSlots.ts'
import { Gates } from './Gates.tsx'
import {
  DroppedFilesHost,
  ImportProjectDialog,
  NewProjectDialog,
  OpenProjectDialog,
  receiveArrivals,
} from '../../home/index.ts'
import { tellHowLastSessionEnded } from './startNotices.ts'
import { useFlushBeforeQuit } from './useFlushBeforeQuit.ts'
import { followFileTitles } from '../../hooks/projectFolder/fileTitles.ts'
import { onPanelRequest } from '../../ui/requests/panelRequests.ts'

filePorts.join({ NewProjectDialog, OpenProjectDialog, ImportProjectDialog })
joinDocumentExports()
framePorts.join({
  OutputsPanel: lazy(async () => ({
    default: await (await import('../../presenting/console/index.ts')).loadOutputsPanel(),
  })),
})
fillSlots()
gatherCommands()
void startAccount(Promise.all([prepareWindow(), signInsLoaded()]))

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
  const { startOutputs } = await import('../../presenting/console/index.ts')
  const { startShowControl } = await import('../../control/index.ts')
  await Promise.all([startOutputs().finally(startAudience), startShowControl()])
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
  useEffect(followFileTitles, [])
  useAdminReport()
  useEffect(() => onPanelRequest('assets', showAssets), [])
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
      <MainWorkspace />
      <ExportDialogs />
      <ProPresenterDialogs />
      <DroppedFilesHost />
      <PsdImportHost />
      <DeckImportDialogs />
      <ThemeDialogs />
      <BrandKitHost />
      <PackDialogs />
      <ShareDialogHost />
      <MediaDialogHost />
      <ContentGridHost />
      <QuickCreateHost />
      <PlaylistDialogs />
      <AudienceDialogs />
    </Gates>
  )
}
