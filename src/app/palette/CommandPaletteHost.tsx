import { lazy, Suspense } from 'react'
import { usePaletteState } from './paletteState.ts'

const CommandPalette = lazy(async () => ({ default: (await import('./CommandPalette.tsx')).CommandPalette }))

const NameNewPresentation = lazy(async () => ({
  default: (await import('./NameNewPresentation.tsx')).NameNewPresentation,
}))

/** Over every screen; loaded when it is first asked for. */
export function CommandPaletteHost() {
  const isOpen = usePaletteState((state) => state.isOpen)
  const naming = usePaletteState((state) => state.naming)
  return (
    <Suspense fallback={null}>
      {isOpen && <CommandPalette />}
      {naming && <NameNewPresentation {...naming} />}
    </Suspense>
  )
}
