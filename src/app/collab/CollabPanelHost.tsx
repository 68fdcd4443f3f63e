import { lazy, Suspense, useSyncExternalStore } from 'react'
import { collabPanel } from './collabPanel.ts'

const CollabDevPanel = lazy(() => import('./CollabDevPanel.tsx'))

export function CollabPanelHost() {
  const isOpen = useSyncExternalStore(collabPanel.subscribe, collabPanel.isOpen)
  return <Suspense fallback={null}>{isOpen && <CollabDevPanel />}</Suspense>
}
