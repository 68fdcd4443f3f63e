import { ThemesPanelHost } from '../../themes/index.ts'

import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { lazy, Suspense, useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { CollabPanelHost } from '../collab/CollabPanelHost.tsx'
import { MissingFontsNotice } from '../fonts/MissingFontsNotice.tsx'
import { handleCommandKeys } from '../../ui/commands/registry.ts'
import { ErrorBoundary } from '../../ui/errors/ErrorBoundary.tsx'
import { listenForKeys, onKeys } from '../../ui/keys/keyRouter.ts'
import { ErosionNotice } from '../notices/ErosionNotice.tsx'
import { GlobalConfirmDialog } from '../../ui/notices/GlobalConfirmDialog.tsx'
import { NoticeStack } from '../../ui/notices/NoticeStack.tsx'
import { MissingPackContentNotice } from '../notices/MissingPackContentNotice.tsx'
import { RefuseEditDialog } from '../notices/RefuseEditDialog.tsx'
import { ShippedPackNotice } from '../notices/ShippedPackNotice.tsx'
import { ToastHost } from '../../ui/notices/ToastHost.tsx'
import { DraftDialogs } from '../drafts/DraftDialogs.tsx'
import { CommandPaletteHost } from '../palette/CommandPaletteHost.tsx'
import { BugReportOpener } from '../recording/BugReportOpener.tsx'
import { RecorderScreen } from '../recording/recorderScreen.tsx'
import { FileDialogs } from './FileDialogs.tsx'
import { FramePanels } from './FramePanels.tsx'
import { SlideNotesWindow } from './notes/SlideNotesWindow.tsx'
import { FullscreenSlidePreview } from './preview/FullscreenSlidePreview.tsx'
import { ProjectBanners } from '../../projects/cards/ProjectBanners.tsx'
import { SaveProgressCard } from './SaveProgressCard.tsx'
import { showScreen } from './screens.ts'
import { TextMenuHost } from './textMenu/TextMenuHost.tsx'
import { TopMenuBar } from './TopMenuBar.tsx'
import { useNativeMenuActions } from './useNativeMenuActions.ts'
import { lastEditorModeKey } from '../../hooks/editorStore/modeSlice.ts'
import { useProjectStart } from '../../projects/projectStart.ts'
import { readLocalText } from '../../services/app/localValues.ts'
import { onOutputKey } from '../../services/app/outputKeys.ts'
import { readPageSettings } from '../../../bridge/pageSettings.ts'

const DesignCheckPanel = lazy(async () => ({
  default: (await import('../notices/DesignCheckPanel.tsx')).DesignCheckPanel,
}))

const DesignReturnBar = lazy(async () => ({
  default: await (await import('../../control/index.ts')).loadDesignReturnBar(),
}))
function pressHere(key: KeyboardEventInit): void {
  if (useEditorStore.getState().editorMode !== 'control' || readPageSettings(location.search).isSecondEditor) return
  document.body.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }))
}

function useKeys(): void {
  useEffect(() => {
    const ends = [listenForKeys(), onKeys('commands', handleCommandKeys), onOutputKey(pressHere)]
    return () => ends.forEach((end) => end())
  }, [])
}

/** The start is on its way back to another screen than Home, which would only flash by. */
function useIsReturning(): boolean {
  const [lastMode] = useState(() => readLocalText(lastEditorModeKey) ?? 'home')
  return useProjectStart(({ phase, isModeChosen }) => phase !== 'finished' && !isModeChosen) && lastMode !== 'home'
}

const Waiting = () => (
  <Box sx={{ height: '100%', display: 'grid', placeItems: 'center' }}>
    <CircularProgress aria-label="Loading" size={28} />
  </Box>
)

/** The editor's window: its bar, the screen of the active mode, and what lies above both. */
export function MainWorkspace() {
  const mode = useEditorStore((state) => state.editorMode)
  const isPreviewOpen = useEditorStore((state) => state.fullscreenPreviewOpen)
  const isCheckOpen = useEditorStore((state) => state.checkDesignPanelOpen)
  const isFromConsole = useEditorStore((state) => state.ctrlReturnContext !== null)
  const isReturning = useIsReturning() && mode === 'home'
  useKeys()
  useNativeMenuActions()
  return (
    <Box sx={{ height: '100vh', display: 'flex', flexDirection: 'column', overflow: 'hidden' }}>
      <TopMenuBar />
      <ProjectBanners />
      <Suspense>{isFromConsole && <DesignReturnBar />}</Suspense>
      <Box sx={{ flex: 1, minHeight: 0, display: 'flex' }}>
        <ThemesPanelHost />
        <Box sx={{ flex: 1, minWidth: 0, position: 'relative' }}>
          {/* A screen that failed must not keep the others away. */}
          <ErrorBoundary key={mode} componentName={`the ${mode} screen`}>
            <Suspense fallback={<Waiting />}>{isReturning ? <Waiting /> : showScreen(mode)}</Suspense>
          </ErrorBoundary>
        </Box>
      </Box>
      {isPreviewOpen && <FullscreenSlidePreview />}
      <FileDialogs />
      <DraftDialogs />
      <FramePanels />
      <CommandPaletteHost />
      <SlideNotesWindow />
      <Suspense>{isCheckOpen && <DesignCheckPanel />}</Suspense>
      <CollabPanelHost />
      <SaveProgressCard />
      <MissingFontsNotice />
      <RefuseEditDialog />
      <BugReportOpener />
      <RecorderScreen />
      <TextMenuHost />
      <GlobalConfirmDialog />
      <NoticeStack>
        <ToastHost />
        <MissingPackContentNotice />
        <ShippedPackNotice />
        <ErosionNotice />
      </NoticeStack>
    </Box>
  )
}
