import { lazy, Suspense, useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'

const SocialShareDialog = lazy(async () => ({ default: (await import('./SocialShareDialog.tsx')).SocialShareDialog }))

async function tellHowConnectingEnded(): Promise<void> {
  const result = (await import('../../services/sharing/connectPlatform.ts')).readConnectionResult()
  if (result?.success) toastService.success(`Connected to ${result.platform}.`)
  else if (result) toastService.error(result.error)
}

export function ShareDialogHost() {
  const isOpen = useEditorStore((state) => state.shareModalOpen)
  useEffect(() => {
    if (!hasHost() && location.search) void tellHowConnectingEnded()
  }, [])
  return <Suspense>{isOpen && <SocialShareDialog />}</Suspense>
}
