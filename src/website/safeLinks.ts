/** On the site itself. Browsers read "//host" and "/\host" as another site, also with a tab or line break between. */
export const isSitePath = (href: string): boolean => /^\/(?![/\\])\S*$/.test(href)

/** What a page may link to; other addresses can run scripts or open programs. */
export const isSafeLink = (href: unknown): href is string =>
  typeof href === 'string' && (isSitePath(href) || /^(https?:\/\/|mailto:)\S+$/i.test(href))
