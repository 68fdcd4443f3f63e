const names = [
  'HESK_SITE_ADDRESS',
  'HESK_BACKEND_ADDRESS',
  'HESK_BIBLE_ADDRESS',
  'HESK_BUG_REPORT_ADDRESS',
  'HESK_COMPANION_ADDRESS',
  'HESK_CONTENT_ADDRESS',
  'HESK_PACK_ADDRESS',
  'HESK_WEB_EDITOR_ADDRESS',
  'HESK_SITE_DATA_ADDRESS',
  'HESK_SITE_ENVIRONMENT',
  'HESK_SITE_PREVIEW_ADDRESS',
  'HESK_AUDIENCE_ADDRESS',
  'HESK_AUDIENCE_JOIN_ADDRESS',
  'HESK_PCO_API_ADDRESS',
  'HESK_FACEBOOK_APP_ID',
  'GOOGLE_API_ADDRESS',
  'GOOGLE_CLIENT_ID',
  'GOOGLE_TOKEN_ADDRESS',
  'HESK_SLACK_CLIENT_ID',
  'DEVELOPER_DOCS_ADDRESS',
  'WEBSITE_ADDRESS',
  'ORGS_API_URL',
  'ORGS_COGNITO_CLIENT_ID',
  'ORGS_COGNITO_DOMAIN',
  'ORGS_COGNITO_REGION',
  'ORGS_COGNITO_USER_POOL_ID',
  'ORGS_MOCK',
  'ORGS_PROVIDERS',
  'ORGS_REDIRECT_URI',
] as const
/** What an installation or a test says about the maker's services. Pages get these and nothing else of the environment. */
export type MakerSettings = Partial<Record<(typeof names)[number], string>>

export const pickMakerSettings = (read: (name: string) => string | undefined): MakerSettings =>
  Object.fromEntries(names.flatMap((name) => (read(name) ? [[name, read(name)]] : [])))

const withoutSlash = (address: string) => address.replace(/\/+$/, '')

export function makerAddresses(settings: MakerSettings) {
  const site = withoutSlash(settings.HESK_SITE_ADDRESS || 'https://vantry.example')
  const content = withoutSlash(settings.HESK_CONTENT_ADDRESS || 'https://content.vantry.example')
  const bundles = withoutSlash(settings.HESK_PACK_ADDRESS || 'https://packs.vantry.example/zip')
  return {
    site,
    content,
    siteData: settings.HESK_SITE_DATA_ADDRESS || `${site}/site-data.json`,
    sitePreview: withoutSlash(settings.HESK_SITE_PREVIEW_ADDRESS || 'https://preview.vantry.example'),
    webEditor: withoutSlash(settings.HESK_WEB_EDITOR_ADDRESS || 'https://app.hesk.example'),
    /** The audience service, and the site at which phones join one of its sessions. */
    audience: withoutSlash(settings.HESK_AUDIENCE_ADDRESS || 'https://api.orvane.example'),
    audienceJoin: withoutSlash(settings.HESK_AUDIENCE_JOIN_ADDRESS || 'https://orvane.example'),
    backend: withoutSlash(settings.ORGS_API_URL || settings.HESK_BACKEND_ADDRESS || 'https://api.vantry.example'),
    /** Content may come from below these alone. Each ends in "/": else a longer host name would pass too. */
    contentPrefixes: [content, bundles, `${site}/vty-download`].map((address) => `${address}/`),
  }
}
