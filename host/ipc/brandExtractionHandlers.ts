import { desktopApi } from '../../bridge/contract.ts'
import { emptyResult, extractBrandFromWebsite } from '../brand/extractBrand.ts'
import type { Host } from '../host.ts'
import type { FetchAddress } from '../net/readBody.ts'

export function registerBrandExtractionHandlers(
  { router }: Pick<Host, 'router'>,
  options: { fetchAddress?: FetchAddress } = {},
): void {
  router.handle(desktopApi.brand.extractFromWebsite, (_from, url: unknown) => {
    if (typeof url === 'string' && url.trim()) return extractBrandFromWebsite(url, options.fetchAddress)
    return emptyResult(typeof url === 'string' ? url : '', 'Enter a website address first.')
  })
}
