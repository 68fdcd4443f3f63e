/** How long work may go on before the page gets its turn: half a frame leaves room for drawing. */
const sliceMs = 6

type Scheduler = { yield?: () => Promise<void> }
function nextTurn(): Promise<void> {
  const { scheduler } = globalThis as { scheduler?: Scheduler }
  if (scheduler?.yield) return scheduler.yield()
  // A timer would be slowed down in a page that is hidden, just when it may be about to close.
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** Long work calls the answer between its steps; it waits only when the page has waited long enough. */
export function createBreather(): () => Promise<void> | void {
  let since = performance.now()
  return () => {
    if (performance.now() - since < sliceMs) return undefined
    return nextTurn().then(() => {
      since = performance.now()
    })
  }
}
