import { lazy, Suspense } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useMediaDialogs } from './mediaDialogs.ts'

const OpenMediaDialogs = lazy(async () => ({ default: (await import('./OpenMediaDialogs.tsx')).OpenMediaDialogs }))

const MediaPanel = lazy(async () => ({ default: (await import('./MediaPanel.tsx')).MediaPanel }))

/** They load when one is first asked for. */
export function MediaDialogHost() {
  const isOpen = useMediaDialogs(({ contents, cleanup }) => contents || cleanup)
  const isAsking = useEditorStore((state) => state.mediaPanelOpen)
  return (
    <Suspense fallback={null}>
      {isOpen && <OpenMediaDialogs />}
      {isAsking && <MediaPanel />}
    </Suspense>
  )
}
