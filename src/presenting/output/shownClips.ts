import type { SlideRenderState } from '../../layers/renderState.ts'
import { collectVideoFills, type VideoFillEntry } from '../../renderer/engine/mediaContinuity.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'

const fillsBySurface = new Map<string, VideoFillEntry[]>()
const listeners = new Set<() => void>()

/** What one of this window's outputs shows from now on. */
export function noteShown(surface: string, state: SlideRenderState | null): void {
  fillsBySurface.set(surface, collectVideoFills([...(state?.layers ?? []), ...(state?.overlayLayers ?? [])]))
  for (const listener of listeners) listener()
}
export function onShownChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
export const shownSurfaces = (): string[] => Array.from(fillsBySurface.keys())

/** Those that have loaded. */
export const clipsOf = (surface: string): { fillId: string; element: HTMLVideoElement }[] =>
  (fillsBySurface.get(surface) ?? []).flatMap(({ fill }) => {
    const element = videoManager.peekVideo(videoManager.resolveResidentFillId(fill) ?? '')
    return element?.src ? [{ fillId: fill.id, element }] : []
  })
