/** A clip that is being made ready for the screens. */
export interface RenditionWork {
  assetHash: string
  name: string
  percent: number
  /** Only the index moves: the clip plays as it is, and nobody waits. */
  isRemux: boolean
}
type Listener = (work: RenditionWork, end?: { problem: string | null }) => void

/** By the file that is being made: two projects may hold the same clip. */
const works = new Map<string, RenditionWork>()
const listeners = new Set<Listener>()

/** Undefined while no job of that medium waits, runs or is being stored. */
export const getRenditionProgress = (assetHash: string): number | undefined =>
  [...works.values()].find((work) => work.assetHash === assetHash)?.percent

export function subscribeRenditionProgress(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
export function setRenditionProgress(outputPath: string, work: RenditionWork): void {
  works.set(outputPath, work)
  for (const listener of Array.from(listeners)) listener(work)
}
/** `problem` is a sentence for the user. */
export function endRenditionProgress(outputPath: string, problem: string | null): void {
  const work = works.get(outputPath)
  works.delete(outputPath)
  if (work) for (const listener of Array.from(listeners)) listener(work, { problem })
}
