import { lazy, Suspense } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

const EncodingIndicators = lazy(async () => ({
  default: await (await import('../../presenting/console/index.ts')).loadEncodingIndicators(),
}))

/** A recording or a stream is in sight in every mode. */
export function EncodingNotice() {
  const isEncoding = useEditorStore(
    (state) => state.ovcWorkspace?.destinations.some((one) => one.encoderStartedAtMs) ?? false,
  )
  if (!isEncoding) return null
  return (
    <Suspense fallback={null}>
      <EncodingIndicators />
    </Suspense>
  )
}
