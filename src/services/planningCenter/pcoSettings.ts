import { makerSettings } from '../app/makerServices.ts'

export const pcoApiBase = (): string => makerSettings.HESK_PCO_API_ADDRESS || 'https://api.planningcenteronline.com'

export const pcoSettings = {
  servicesSite: 'https://services.planningcenteronline.com',
  cookieDomains: ['planningcenteronline.com', 'login.planningcenteronline.com'],
  requestTimeoutMs: 30_000,
  songCatalogLifetimeMs: 10 * 60_000,
  closedCheckMs: 500,
  signInTimeoutMs: 300_000,
}

/** Ids also come from files that others wrote: none may reach another path. */
export const pathWithIds = (parts: TemplateStringsArray, ...ids: (string | number)[]): string =>
  String.raw({ raw: parts }, ...ids.map(encodeURIComponent))

export const planItemAddress = (planId: string, itemId?: string): string =>
  pcoSettings.servicesSite + (itemId ? pathWithIds`/plans/${planId}/items/${itemId}` : pathWithIds`/plans/${planId}`)
