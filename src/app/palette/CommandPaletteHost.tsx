import { createElement, lazy, Suspense, useEffect, useState, type ComponentType } from 'react'
import { projectStarted } from '../../projects/projectStart.ts'
import { useCommandPalette } from '../../ui/palette/paletteState.ts'

const NameNewPresentation = lazy(async () => ({
  default: (await import('./NameNewPresentation.tsx')).NameNewPresentation,
}))
const whenQuiet = () => new Promise((resolve) => requestIdleCallback(resolve, { timeout: 3000 }))

/** Held ready: a palette that comes a moment after its keys leaves the first letters to the canvas. */
function usePalette(isWanted: boolean): ComponentType | null {
  const [Palette, setPalette] = useState<ComponentType | null>(null)
  useEffect(() => {
    const ready = isWanted ? Promise.resolve() : projectStarted().then(whenQuiet)
    void ready.then(() => import('./CommandPalette.tsx')).then(({ CommandPalette }) => setPalette(() => CommandPalette))
  }, [isWanted])
  return Palette
}

/** Over every screen. */
export function CommandPaletteHost() {
  const isOpen = useCommandPalette((state) => state.isOpen)
  const naming = useCommandPalette((state) => state.naming)
  const Palette = usePalette(isOpen)
  return (
    <>
      {isOpen && Palette && createElement(Palette)}
      <Suspense fallback={null}>{naming && <NameNewPresentation {...naming} />}</Suspense>
    </>
  )
}
