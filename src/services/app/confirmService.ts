import { readLocal, writeLocal } from './localValues.ts'

export interface ConfirmOptions {
  title?: string
  body?: string
  confirmLabel?: string
  cancelLabel?: string
  confirmColor?: 'primary' | 'secondary' | 'error' | 'warning' | 'info' | 'success'
  /** For a question that may come up while the person types: the next space must not say yes. */
  isCancelFocused?: boolean
  /** Offers "Don't show this again", remembered under this key. */
  dontShowAgainKey?: string
  dontShowAgainLabel?: string
}
export interface ConfirmRequest {
  options: ConfirmOptions
  resolve(confirmed: boolean): void
}

const storageKey = 'hesk-editor-suppressed-confirmations'
const suppressedKeys = () => readLocal<string[]>(storageKey) ?? []
export const confirmSuppressions = {
  isSuppressed: (key: string): boolean => suppressedKeys().includes(key),
  setSuppressed: (key: string): boolean => writeLocal(storageKey, [...new Set([...suppressedKeys(), key])]),
}

let show: ((request: ConfirmRequest) => void) | null = null
let waiting: ConfirmRequest[] = []

/** Yes-or-no questions without a dialog of one's own. A question asked before the dialog is mounted waits for it. */
export const confirmService = {
  confirm(options: ConfirmOptions): Promise<boolean> {
    if (options.dontShowAgainKey && confirmSuppressions.isSuppressed(options.dontShowAgainKey)) {
      return Promise.resolve(true)
    }
    return new Promise((resolve) => {
      const request = { options, resolve }
      if (show) show(request)
      else waiting.push(request)
    })
  },
  subscribe(listener: (request: ConfirmRequest) => void): () => void {
    show = listener
    const asked = waiting
    waiting = []
    asked.forEach(listener)
    return () => {
      if (show === listener) show = null
    }
  },
}
