let chain: Promise<unknown> = Promise.resolve()
let generation = 0

/** All making of slides from documents runs here, one task after the other. Undefined for a task that was skipped. */
export function enqueueHighlightSlideTask<T>(task: () => Promise<T> | T): Promise<T | undefined> {
  const queuedIn = generation
  const turn = chain.then(() => (queuedIn === generation ? task() : undefined))
  chain = turn.catch(() => {})
  return turn
}
/** Tasks that have not begun are skipped. */
export function bumpHighlightTaskGeneration(): void {
  generation++
}
export const highlightTasksDone = (): Promise<unknown> => chain
