import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { lazy, Suspense, useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { CollabPanelHost } from '../collab/CollabPanelHost.tsx'
import { MissingFontsNotice } from '../fonts/MissingFontsNotice.tsx'
import { handleCommandKeys } from '../commands/registry.ts'
import { ErrorBoundary } from '../errors/ErrorBoundary.tsx'
import { listenForKeys, onKeys } from '../keys/keyRouter.ts'
import { ErosionNotice } from '../notices/ErosionNotice.tsx'
import { GlobalConfirmDialog } from '../notices/GlobalConfirmDialog.tsx'
import { MissingPackContentNotice } from '../notices/MissingPackContentNotice.tsx'
import { RefuseEditDialog } from '../notices/RefuseEditDialog.tsx'
import { ShippedPackNotice } from '../notices/ShippedPackNotice.tsx'
import { ToastHost } from '../notices/ToastHost.tsx'
import { DraftDialogs } from '../drafts/DraftDialogs.tsx'
import { CommandPaletteHost } from '../palette/CommandPaletteHost.tsx'
import { BugReportOpener } from '../recording/BugReportOpener.tsx'
import { RecorderScreen } from '../recording/recorderScreen.tsx'
import { FileDialogs } from './FileDialogs.tsx'
import { FramePanels } from './FramePanels.tsx'
import { SlideNotesWindow } from './notes/SlideNotesWindow.tsx'
import { FullscreenSlidePreview } from './preview/FullscreenSlidePreview.tsx'
import { ProjectBanners } from './projects/ProjectBanners.tsx'
import { SaveProgressCard } from './SaveProgressCard.tsx'
import { showScreen } from './screens.ts'
import { TopMenuBar } from './TopMenuBar.tsx'
import { useNativeMenuActions } from './useNativeMenuActions.ts'

const DesignCheckPanel = lazy(async () => ({
  default: (await import('../notices/DesignCheckPanel.tsx')).DesignCheckPanel,
}))

function useKeys(): void {
  useEffect(() => {
    const ends = [listenForKeys(), onKeys('commands', handleCommandKeys)]
    return () => ends.forEach((end) => end())
  }, [])
}

const Waiting = () => (
  <Box sx={{ height: '100%', display: 'grid', placeItems: 'center' }}>
    <CircularProgress aria-label="Loading" size={28} />
  </Box>
)

/** The editor's window: its bar, the screen of the active mode, and what lies above both. */
export function EditorFrame() {
  const mode = useEditorStore((state) => state.editorMode)
  const isPreviewOpen = useEditorStore((state) => state.fullscreenPreviewOpen)
  const isCheckOpen = useEditorStore((state) => state.checkDesignPanelOpen)
  useKeys()
  useNativeMenuActions()
  return (
    <Box sx={{ height: '100vh', display: 'flex', flexDirection: 'column', overflow: 'hidden' }}>
      <TopMenuBar />
      <ProjectBanners />
      <Box sx={{ flex: 1, minHeight: 0, position: 'relative' }}>
        {/* A screen that failed must not keep the others away. */}
        <ErrorBoundary key={mode} componentName={`the ${mode} screen`}>
          <Suspense fallback={<Waiting />}>{showScreen(mode)}</Suspense>
        </ErrorBoundary>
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
      <MissingPackContentNotice />
      <MissingFontsNotice />
      <ShippedPackNotice />
      <ErosionNotice />
      <RefuseEditDialog />
      <BugReportOpener />
      <RecorderScreen />
      <GlobalConfirmDialog />
      <ToastHost />
    </Box>
  )
}
