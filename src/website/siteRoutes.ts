/** The pages that every site has beside those of its designer. */
export const ownRoutes = { search: '/search', favourites: '/favourites', account: '/account' }

/** Where a route's page is stored. */
export function pageKeyOf(route: string): string {
  return `p/${route.replace(/^\/|\/$/g, '').toLowerCase() || 'index'}.html`
}

/** Why no page can have this route; null when one can. It becomes a path on the disk and in the site's storage. */
export function routeProblem(route: string): string | null {
  if (!/^\/([\w-]+\/)*[\w-]*$/.test(route))
    return 'A route starts with "/" and holds letters, digits, "-", "_" and "/".'
  const isTaken = Object.values(ownRoutes).some((own) => pageKeyOf(own) === pageKeyOf(route))
  return isTaken ? `${route} is one of the site's own pages.` : null
}
