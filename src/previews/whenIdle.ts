/** Once the window has nothing else to do, or the time is up. */
export const whenIdle = (timeoutMs = 1000): Promise<void> =>
  new Promise((resolve) => {
    if ('requestIdleCallback' in globalThis) requestIdleCallback(() => resolve(), { timeout: timeoutMs })
    else setTimeout(resolve)
  })
