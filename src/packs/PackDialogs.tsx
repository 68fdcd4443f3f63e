import { lazy, Suspense } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { usePublisher } from './video/publisherState.ts'

const SubmitModal = lazy(async () => ({ default: (await import('./submit/SubmitModal.tsx')).SubmitModal }))
const VideoPackPublisher = lazy(async () => ({
  default: (await import('./video/VideoPackPublisher.tsx')).VideoPackPublisher,
}))

/** They load when they are first asked for. */
export function PackDialogs() {
  const isSubmitting = useEditorStore((state) => state.submitModalOpen)
  const isPublishing = usePublisher((state) => state.isOpen)
  return (
    <Suspense>
      {isSubmitting && <SubmitModal />}
      {isPublishing && <VideoPackPublisher />}
    </Suspense>
  )
}
