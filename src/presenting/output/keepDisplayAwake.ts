const requestLock = async () => navigator.wakeLock.request('screen')

/**
 * A slide may stand for longer than the computer waits before it darkens its displays or goes to sleep. Answers the end
 * of it.
 */
export function keepDisplayAwake(): () => void {
  let held: Promise<WakeLockSentinel | null> | null = null
  const hold = () => {
    // The browser lets go of it whenever the window is hidden. Where it is refused, the system's own settings hold.
    if (document.visibilityState === 'visible') held = requestLock().catch(() => null)
  }
  document.addEventListener('visibilitychange', hold)
  hold()
  return () => {
    document.removeEventListener('visibilitychange', hold)
    void held?.then((lock) => lock?.release())
  }
}
