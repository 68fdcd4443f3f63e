export type ToastSeverity = 'success' | 'error' | 'warning' | 'info'
export interface ToastAction {
  label: string
  onClick: () => void
}
export interface ToastMessage {
  message: string
  severity: ToastSeverity
  /** Milliseconds until the note hides itself. */
  duration: number
  action?: ToastAction
}

const listeners = new Set<(note: ToastMessage) => void>()
const post = (severity: ToastSeverity, message: string, duration: number, action?: ToastAction) => {
  const note = { message, severity, duration, ...(action && { action }) }
  for (const listener of Array.from(listeners)) listener(note)
}
const plain =
  (severity: ToastSeverity, duration: number) =>
  (message: string, shownFor = duration): void =>
    post(severity, message, shownFor)
const withAction =
  (severity: ToastSeverity, duration: number) =>
  (message: string, action: ToastAction, shownFor = duration): void =>
    post(severity, message, shownFor, action)

/** Notes for the user. Nothing is kept: a note posted while nobody listens is lost. */
export const toastService = {
  subscribe(listener: (note: ToastMessage) => void): () => void {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  success: plain('success', 4000),
  info: plain('info', 4000),
  warning: plain('warning', 5000),
  error: plain('error', 6000),
  successWithAction: withAction('success', 8000),
  warningWithAction: withAction('warning', 7000),
  errorWithAction: withAction('error', 8000),
}
