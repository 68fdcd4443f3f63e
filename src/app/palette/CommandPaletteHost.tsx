import { lazy, Suspense } from 'react'
import { usePaletteState } from './paletteState.ts'

const CommandPalette = lazy(async () => ({ default: (await import('./CommandPalette.tsx')).CommandPalette }))

/** Over every screen; loaded when it is first asked for. */
export function CommandPaletteHost() {
  const isOpen = usePaletteState((state) => state.isOpen)
  return <Suspense fallback={null}>{isOpen && <CommandPalette />}</Suspense>
}
