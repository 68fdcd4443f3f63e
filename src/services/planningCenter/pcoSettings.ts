const built = (import.meta.env ?? {}) as Record<string, string | undefined>

/** Addresses of a deployment. Tests point them at a server of their own. */
export const pcoSettings = {
  apiHost: built['VITE_PCO_API_ADDRESS'] || 'https://api.planningcenteronline.com',
  servicesSite: 'https://services.planningcenteronline.com',
  /** Holds the sign-in of pages that run without the host. */
  backend: built['VITE_BACKEND_ADDRESS'] || 'https://api.vantry.example',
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
