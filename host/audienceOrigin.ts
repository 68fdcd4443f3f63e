import type { OriginFor } from './shell/outsideRelay.ts'

export const isOrvaneCentrifugoRequest = (address: string, prefix: string | undefined): boolean =>
  Boolean(prefix) && address.startsWith(prefix!)

/** The audience service's realtime server admits only its own web site's origin, and pages here have a local one. */
export const audienceOrigin =
  (variables: NodeJS.ProcessEnv): OriginFor =>
  (address) =>
    isOrvaneCentrifugoRequest(address, variables.ORVANE_CENTRIFUGO_WS_PREFIX)
      ? variables.ORVANE_ALLOWED_ORIGIN || undefined
      : undefined
