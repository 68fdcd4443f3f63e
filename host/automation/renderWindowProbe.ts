import type { RenderedFrame } from '../orvane/windowFrames.ts'
import { sampleFrame, type FrameBox, type FrameSample } from './frameSamples.ts'

export interface ProbedWindow {
  address: string
  /** Answers the function that detaches it. */
  addSink: (receive: (frame: RenderedFrame) => void) => () => void
}

/** Counts and samples, for a test's driver, the frames that windows draw for outputs. */
export function createRenderWindowProbe(windows: () => ProbedWindow[], keptSamples = 40_000) {
  const detachers = new Map<string, () => void>()
  const counts = new Map<string, number>()
  const samples = new Map<string, FrameSample[]>()

  const detach = (sinkId: string) => {
    detachers.get(sinkId)?.()
    detachers.delete(sinkId)
  }
  const attach = (sinkId: string, addressPart: string, receive: (frame: RenderedFrame) => void): boolean => {
    const found = windows().find(({ address }) => address.includes(addressPart))
    if (!found) return false
    // Else the first sink of this id could never be detached.
    detach(sinkId)
    detachers.set(sinkId, found.addSink(receive))
    return true
  }
  return {
    attachCountingSink(sinkId: string, addressPart: string): boolean {
      const isThere = attach(sinkId, addressPart, () => counts.set(sinkId, counts.get(sinkId)! + 1))
      if (isThere) counts.set(sinkId, 0)
      return isThere
    },
    readCount: (sinkId: string): number => counts.get(sinkId) ?? -1,
    attachSamplingSink(sinkId: string, addressPart: string, box: FrameBox, strip: FrameBox | null = null): boolean {
      const list: FrameSample[] = []
      const isThere = attach(sinkId, addressPart, (frame) => {
        list.push(sampleFrame(frame, box, strip))
        if (list.length > keptSamples) list.shift()
      })
      if (isThere) samples.set(sinkId, list)
      return isThere
    },
    readSamples: (sinkId: string): FrameSample[] => samples.get(sinkId) ?? [],
    clearSamples: (sinkId: string): void => void samples.get(sinkId)?.splice(0),
    detach,
    renderWindowCount: (): number => windows().length,
  }
}
