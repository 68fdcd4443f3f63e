import { makerAddresses, pickMakerSettings, type MakerSettings } from '../../../bridge/makerServices.ts'

const built = (import.meta.env ?? {}) as Record<string, string | undefined>

/** What the build says, under what the host's environment says. Tests point it at a server of their own. */
export const makerSettings: MakerSettings = pickMakerSettings((name) => built[`VITE_${name}`])

/** Once at the start of a window, before any of the maker's services is asked. */
export async function loadMakerSettings(): Promise<void> {
  Object.assign(makerSettings, await globalThis.desktopAPI?.getMakerSettings?.())
}

/** Paths that begin with "/api/" go behind it. */
export const backendBase = (): string => makerAddresses(makerSettings).backend
export const contentSiteBase = (): string => makerAddresses(makerSettings).site
/** Where published packs, the catalogue's copy and the published site lie. */
export const contentBase = (): string => makerAddresses(makerSettings).content
export const webEditorBase = (): string => makerAddresses(makerSettings).webEditor
export const audienceBase = (): string => makerAddresses(makerSettings).audience
export const audienceJoinSite = (): string => makerAddresses(makerSettings).audienceJoin
export const siteDataAddress = (): string => makerAddresses(makerSettings).siteData
export const siteEnvironment = (): string => makerSettings.HESK_SITE_ENVIRONMENT || 'production'
export const sitePreviewAddress = (buildId: string): string =>
  `${makerAddresses(makerSettings).sitePreview}/${encodeURIComponent(buildId)}/`
