import { lazy, Suspense } from 'react'
import { useMediaDialogs } from './mediaDialogs.ts'

const OpenMediaDialogs = lazy(async () => ({ default: (await import('./OpenMediaDialogs.tsx')).OpenMediaDialogs }))

/** They load when one is first asked for. */
export function MediaDialogHost() {
  const isOpen = useMediaDialogs(({ contents, cleanup }) => contents || cleanup)
  return <Suspense fallback={null}>{isOpen && <OpenMediaDialogs />}</Suspense>
}
