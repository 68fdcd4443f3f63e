/** Windows keeps the other keys for its own task manager. */
export const PANIC_CLOSE_OUTPUTS_ACCELERATOR =
  process.platform === 'win32' ? 'Control+Shift+0' : 'CommandOrControl+Shift+Escape'

interface PanicNeeds {
  register: (keys: string, run: () => void) => Promise<boolean>
  unregister: (keys: string) => void
  onPanic: () => void
}

/** Held exactly while an output covers a display: nobody may be locked out of the editor. */
export function createPanicShortcut({ register, unregister, onPanic }: PanicNeeds) {
  let isRegistered = false
  let wanted = false
  let turn = Promise.resolve()

  const follow = async () => {
    if (wanted === isRegistered) return
    if (wanted) isRegistered = await register(PANIC_CLOSE_OUTPUTS_ACCELERATOR, onPanic).catch(() => false)
    else {
      unregister(PANIC_CLOSE_OUTPUTS_ACCELERATOR)
      isRegistered = false
    }
  }
  return {
    /** A key that was refused is asked for again next time. */
    sync(kioskWindowCount: number): Promise<void> {
      wanted = kioskWindowCount > 0
      return (turn = turn.then(follow))
    },
    isRegistered: () => isRegistered,
  }
}
