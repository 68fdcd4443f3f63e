import { lazy, Suspense } from 'react'
import { useQuickCreate } from './quickCreateState.ts'

const OpenQuickCreate = lazy(async () => ({ default: (await import('./OpenQuickCreate.tsx')).OpenQuickCreate }))

export function QuickCreateHost() {
  const { opening } = useQuickCreate()
  return <Suspense fallback={null}>{opening && <OpenQuickCreate {...opening} />}</Suspense>
}
