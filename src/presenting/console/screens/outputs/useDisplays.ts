import { useEffect, useState } from 'react'
import type { OutputDisplayInfo } from '../../../../../bridge/areas/outputs.ts'
import type { DestinationSeed } from '../../outputs/destinationKinds.ts'

/** A projector is often plugged in while a list is open. */
const lookAgainMs = 2000

/** Null until they are known. */
export function useDisplays(): OutputDisplayInfo[] | null {
  const [displays, setDisplays] = useState<OutputDisplayInfo[] | null>(null)
  useEffect(() => {
    const look = () =>
      void globalThis.desktopAPI?.orvanePopout
        .listDisplays()
        .then(setDisplays)
        .catch((error: unknown) => console.error('[ovc] The displays could not be listed:', error))
    look()
    const timer = setInterval(look, lookAgainMs)
    return () => clearInterval(timer)
  }, [])
  return displays
}

export const seedOfDisplay = ({ id, label, size, hasEditorWindow }: OutputDisplayInfo): DestinationSeed => ({
  label,
  opts: { displayId: id, displayLabel: label, nativeSize: size, allowEditorDisplay: hasEditorWindow },
})
