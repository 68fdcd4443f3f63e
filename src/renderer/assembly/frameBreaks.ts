const BUDGET_MS = 6
/** Hidden windows may get no animation frames at all. */
const LONGEST_WAIT_MS = 50

/** The next frame, or a moment later where none comes. */
export function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, LONGEST_WAIT_MS)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      resolve()
    })
  })
}

/** Lets the page draw a frame whenever a slice of work has been done. */
export function createFrameBreaks(budgetMs = BUDGET_MS): { whenDue(): Promise<void> } {
  let since = performance.now()
  return {
    async whenDue() {
      if (performance.now() - since < budgetMs) return
      await nextFrame()
      since = performance.now()
    },
  }
}
