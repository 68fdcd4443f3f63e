import { lazy, Suspense } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

const ContentGrid = lazy(async () => ({ default: (await import('./ContentGrid.tsx')).ContentGrid }))

export function ContentGridHost() {
  const fileId = useEditorStore((state) => (state.contentGridOpen ? state.contentGridPresentationId : null))
  return <Suspense fallback={null}>{fileId && <ContentGrid fileId={fileId} />}</Suspense>
}
