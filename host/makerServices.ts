type Variables = Record<string, string | undefined>

/** Where the maker's own services are. An installation or a test names others in its environment. */
export function findMakerServices(variables: Variables = process.env, isDev = variables.HESK_DEV === '1') {
  const developed = variables.VITE_DEV_SERVER_URL || 'http://localhost:3000'
  const site = variables.HESK_SITE_ADDRESS || 'https://vantry.example'
  const withoutSlash = (address: string) => address.replace(/\/+$/, '')
  return {
    site: withoutSlash(site),
    backend: withoutSlash(variables.HESK_BACKEND_ADDRESS || (isDev ? developed : 'https://api.vantry.example')),
    /** Content may come from below these alone. Each ends in "/": else a longer host name would pass too. */
    contentPrefixes: [
      variables.HESK_CONTENT_ADDRESS || 'https://content.vantry.example',
      variables.HESK_PACK_ADDRESS || 'https://packs.vantry.example/zip',
      `${withoutSlash(site)}/vty-download`,
    ].map((address) => `${withoutSlash(address)}/`),
  }
}
