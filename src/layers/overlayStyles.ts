import type { SwatchRef } from '../fills/swatchRef.ts'

export interface OverlayStop {
  color: string
  colorRef?: SwatchRef
  /** 0 to 100. */
  location: number
}

/** Of a layer's gradient overlay; from black to white until it has colours of its own. */
export function overlayStopsOf(effects: Readonly<Record<string, unknown>>): OverlayStop[] {
  const stored = effects['gradientOverlayColors']
  if (Array.isArray(stored) && stored.length) return stored as OverlayStop[]
  return [
    { color: '#000000', location: 0 },
    { color: '#ffffff', location: 100 },
  ]
}
