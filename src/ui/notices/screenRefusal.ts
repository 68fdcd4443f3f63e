export interface ScreenRefusal {
  /** What helps: a new start, or the system's settings. */
  kind: 'stale' | 'denied'
  title: string
  body: string
}

/** The host begins its message with a code where the system keeps screens and windows from being captured. */
export function explainScreenRefusal(message: string): ScreenRefusal | null {
  if (message.includes('PERMISSION_STALE'))
    return {
      kind: 'stale',
      title: 'Almost there',
      body: 'Screen recording was allowed, and takes effect when Hesk Editor starts again.',
    }
  if (message.includes('PERMISSION'))
    return {
      kind: 'denied',
      title: 'Screen recording is not allowed',
      body: 'Allow it for Hesk Editor in the system settings, then try again.',
    }
  return null
}
