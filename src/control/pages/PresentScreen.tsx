import Box from '@mui/material/Box'
import { lazy, Suspense, useEffect, type ComponentType } from 'react'
import { ownControlPage } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { followRunsheet } from '../../playlists/index.ts'
import { awaitDeck, loadControlScreen, startWorkspace } from '../../presenting/console/index.ts'
import { ErrorBoundary } from '../../ui/errors/ErrorBoundary.tsx'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { pressButtonByKey } from '../buttons/buttonKeys.ts'
import { ShowControlStrip } from './ShowControlStrip.tsx'

const OwnPage = lazy(async () => ({ default: (await import('./OwnPage.tsx')).OwnPage }))

function PresentScreen({ Console }: { Console: ComponentType }) {
  const page = useEditorStore(ownControlPage)
  useEffect(() => onKeys('mode', pressButtonByKey), [])
  return (
    <Box sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
      <Box sx={{ flex: 1, minHeight: 0 }}>
        {/* It goes on behind other pages: their buttons step through the presentation that it holds. */}
        <Box hidden={page !== undefined} sx={{ height: '100%' }}>
          <Console />
        </Box>
        <ErrorBoundary key={page?.id} componentName="this page">
          <Suspense>{page && <OwnPage page={page} />}</Suspense>
        </ErrorBoundary>
      </Box>
      <ErrorBoundary componentName="the pages and timers">
        <ShowControlStrip />
      </ErrorBoundary>
    </Box>
  )
}

/** A press that comes before it has ended waits for the presentation. */
async function takeUpPlaylist(): Promise<void> {
  await startWorkspace()
  if (useEditorStore.getState().ovcWorkspace?.activePlaylistRef) await followRunsheet()
}

/** The console or a control page, above the strip that leads from one to the other. */
export async function loadPresentScreen(): Promise<ComponentType> {
  const Console = await loadControlScreen()
  void awaitDeck(takeUpPlaylist())
  return () => <PresentScreen Console={Console} />
}
