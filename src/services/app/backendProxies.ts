import { backendBase } from './makerServices.ts'

/** Outside services that the backend asks with a key of its own. */
export type BackendProxy = 'esv' | 'unsplash' | 'pexels'
const unconfigured = new Set<BackendProxy>()

// Nobody answers at the address that stands in for a backend.
export const isProxyAvailable = (proxy: BackendProxy): boolean =>
  !unconfigured.has(proxy) && !backendBase().endsWith('.example')

export const markProxyUnavailable = (proxy: BackendProxy): void => void unconfigured.add(proxy)
/** True when the answer says that the backend has no key for it: then it isn't asked again in this window. */
export async function noteUnconfigured(proxy: BackendProxy, response: Response): Promise<boolean> {
  const body = response.status === 503 ? ((await response.json().catch(() => null)) as { error?: string } | null) : null
  if (body?.error === 'not_configured') unconfigured.add(proxy)
  return unconfigured.has(proxy)
}
