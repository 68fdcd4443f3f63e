import { contentBase, contentSiteBase } from '../app/makerServices.ts'

export const packsBase = (): string => `${contentBase()}/vty-content`
/** Where a published pack's files lie. */
export const packAddress = (slug: string): string => `${packsBase()}/${encodeURIComponent(slug)}`
export const packFileAddress = (slug: string, relPath: string): string =>
  `${packAddress(slug)}/${relPath.split('/').map(encodeURIComponent).join('/')}`

/** The whole pack as one archive, or one of its formats. */
export const packDownloadUrl = (slug: string, { formats }: { formats?: string } = {}): string =>
  `${contentSiteBase()}/vty-download/${encodeURIComponent(slug)}${formats ? `?${new URLSearchParams({ formats })}` : ''}`

/** The path inside the pack that an address of its listing means; null for one that lies elsewhere. */
export function packRelativePath(slug: string, address: string): string | null {
  try {
    const folder = new URL(`${packAddress(slug)}/`)
    const { host, pathname } = new URL(address, folder)
    if (host !== folder.host || !pathname.startsWith(folder.pathname)) return null
    return decodeURIComponent(pathname.slice(folder.pathname.length)) || null
  } catch {
    return null
  }
}
