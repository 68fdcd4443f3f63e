/** "live-session": the audience service is live. "export": a film is being made. */
export type BusyReason = 'live-session' | 'export'

const holds = new Set<{ reason: BusyReason }>()
const listeners = new Set<() => void>()
const tell = () => Array.from(listeners).forEach((listener) => listener())

/** Work that can wait does so until the answer is called. */
export function holdBusy(reason: BusyReason): () => void {
  const hold = { reason }
  holds.add(hold)
  tell()
  return () => {
    if (holds.delete(hold)) tell()
  }
}
export const isBusy = (): boolean => holds.size > 0
export const isBusyExcept = (reason: BusyReason): boolean => [...holds].some((hold) => hold.reason !== reason)
export const isBusyReasonActive = (reason: BusyReason): boolean => [...holds].some((hold) => hold.reason === reason)
export function onBusyChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
export const whenNotBusy = () =>
  new Promise<void>((resolve) => {
    if (!isBusy()) return resolve()
    const end = onBusyChange(() => {
      if (isBusy()) return
      end()
      resolve()
    })
  })
