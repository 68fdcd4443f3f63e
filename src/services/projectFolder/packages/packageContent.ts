/** Pictures and exports are made again: a package can do without them. */
const isMadeAgain = (path: string) => /^(previews|exports)\//.test(path)

/** A package without one of its files would pass for whole. */
export function refuseUnread(unread: readonly string[]): void {
  const lost = unread.filter((path) => !isMadeAgain(path))
  if (lost.length) throw new Error(`These files can't be read right now: ${lost.join(', ')}`)
}
