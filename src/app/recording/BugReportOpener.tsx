import { lazy, Suspense, useEffect, useState } from 'react'
import { takeReportRequest } from '../../ui/errors/reportRequest.ts'
import type { BugReportRequest } from './BugReportDialog.tsx'

const BugReportDialog = lazy(async () => ({ default: (await import('./BugReportDialog.tsx')).BugReportDialog }))

const pictureWithinMs = 2000

/** Before the dialog lies over what it should show. A window that doesn't draw must not keep the report away. */
const takePicture = () =>
  Promise.race([
    globalThis.desktopAPI?.recording.capturePage().catch(() => null),
    new Promise<null>((resolve) => setTimeout(() => resolve(null), pictureWithinMs)),
  ])

/** Opens the bug report for whoever asks, and after a crash whose user wanted to report it. */
export function BugReportOpener() {
  const [request, setRequest] = useState<BugReportRequest | null>(null)
  useEffect(() => {
    const open = async (detail: Partial<BugReportRequest> | null) => {
      const picture = await takePicture()
      const { recordingFilename = null, recording = null, decklinkDestinationId = null } = detail ?? {}
      setRequest({
        recordingFilename,
        recording,
        decklinkDestinationId,
        screenshot: picture ? `data:image/png;base64,${picture}` : null,
      })
    }
    const listener = (event: Event) => void open((event as CustomEvent<Partial<BugReportRequest> | null>).detail)
    window.addEventListener('hesk:open-bug-report', listener)
    if (takeReportRequest()) void open(null)
    return () => window.removeEventListener('hesk:open-bug-report', listener)
  }, [])
  return (
    <Suspense fallback={null}>
      {request && <BugReportDialog request={request} onClose={() => setRequest(null)} />}
    </Suspense>
  )
}
