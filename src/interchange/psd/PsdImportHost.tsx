import { lazy, Suspense } from 'react'
import { usePsdRequest } from './psdRequest.ts'

const PsdImportDialogs = lazy(async () => ({ default: (await import('./PsdImportDialogs.tsx')).PsdImportDialogs }))

export function PsdImportHost() {
  const { files } = usePsdRequest()
  if (!files.length) return null
  return (
    <Suspense fallback={null}>
      <PsdImportDialogs files={files} onClose={() => usePsdRequest.setState({ files: [] })} />
    </Suspense>
  )
}
