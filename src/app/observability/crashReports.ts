import type { ErrorEvent } from '@sentry/browser'
import { getAnonymousId, getUsageConsent } from './usageConsent.ts'

export interface CrashReportingOptions {
  /** None: nothing is reported. */
  crashReporterAddress?: string
  app: string
  version: string
  environment?: string
  channel: string
}
type Client = typeof import('@sentry/browser')

let isSetUp = false
let isOff = false
let client: Client | null = null
let waiting: { error: Error; context?: Record<string, unknown> }[] = []

const addressPattern = /\b[a-z][a-z-]*:\/\/[^\s"')]+/gi
const pathPattern = /(?:[a-z]:)?(?:[\\/][^\\/\s"':)]+){2,}/gi
const quotedPattern = /"[^"\n]*"|“[^”\n]*”/g
/** Names of files, words of slides and addresses with tokens all arrive inside messages. */
const withoutContent = (text: string): string =>
  text.replace(quotedPattern, '"…"').replace(addressPattern, '<address>').replace(pathPattern, '<path>')

/** Keeps the kind of error, where in the program it happened, and the editor's mode and counts. */
export function scrubEvent(event: ErrorEvent): ErrorEvent | null {
  if (getUsageConsent() === 'no') return null
  const { message, exception, contexts, tags, release, environment, timestamp, event_id, level, platform } = event
  const { userAction, editorState, componentStack } = (contexts?.app ?? {}) as Record<string, unknown>
  const values = exception?.values?.map((value) => ({ ...value, value: withoutContent(value.value ?? '') }))
  return {
    type: undefined,
    ...(message && { message: withoutContent(message) }),
    ...(values && { exception: { values } }),
    contexts: {
      app: {
        editorState,
        componentStack,
        ...(typeof userAction === 'string' && { userAction: withoutContent(userAction) }),
      },
    },
    release,
    environment,
    timestamp,
    event_id,
    level,
    platform,
    tags: { ...tags, anonymous: 'true', consent: getUsageConsent() },
    user: { id: getAnonymousId() },
  }
}

export async function initCrashReporting(options: CrashReportingOptions): Promise<void> {
  if (isSetUp) return
  isSetUp = true
  if (!options.crashReporterAddress) {
    isOff = true
    waiting = []
    console.warn('[observability] No crash reporter address: crash reporting is disabled.')
    return
  }
  const loaded = await import('@sentry/browser')
  loaded.init({
    dsn: options.crashReporterAddress,
    release: `${options.app}@${options.version}`,
    environment: options.environment ?? options.channel,
    sampleRate: 1,
    beforeSend: scrubEvent,
    // The error log reports these already, with the editor's state.
    integrations: (defaults) => defaults.filter(({ name }) => name !== 'GlobalHandlers' && name !== 'Breadcrumbs'),
  })
  client = loaded
  for (const { error, context } of waiting.splice(0)) captureCrashException(error, context)
}

/** Never throws: it runs while something else has already failed. */
export function captureCrashException(error: Error, context?: Record<string, unknown>): void {
  try {
    if (client) client.captureException(error, context ? { contexts: { app: context } } : undefined)
    else if (!isOff) waiting = [...waiting, { error, ...(context && { context }) }].slice(-10)
  } catch {
    // The error stands in the local log in any case.
  }
}
