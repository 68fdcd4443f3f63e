/** While a remote guest is shown the program, sends it to them. Answers the end of it. */
export function startProgramFeedSender(): () => void {
  const programFeed = globalThis.desktopAPI?.guests?.programFeed
  if (!programFeed) return () => {}
  let isActive = false
  let stopSending: (() => void) | null = null

  async function setActive(wanted: boolean): Promise<void> {
    if (wanted === isActive) return
    isActive = wanted
    stopSending?.()
    stopSending = null
    if (!wanted) return
    // Brings the render engine, which the editor's start must not wait for.
    const { sendProgramFrames } = await import('./programFrames.ts')
    if (isActive && !stopSending) stopSending = sendProgramFrames()
  }
  const unsubscribe = programFeed.onSetActive((wanted) => void setActive(wanted))
  return () => {
    unsubscribe()
    void setActive(false)
  }
}
