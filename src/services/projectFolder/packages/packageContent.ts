/** Pictures and exports are made again: a package can do without them. */
const isMadeAgain = (path: string) => /^(previews|exports)\//.test(path)

/** A package without one of its files would pass for whole. */
export function refuseUnread(unread: readonly string[]): void {
  const lost = unread.filter((path) => !isMadeAgain(path))
  if (lost.length) throw new Error(`These files can't be read right now: ${lost.join(', ')}`)
}

const packedTypes =
  /\.(jpe?g|png|gif|webp|avif|hei[cf]|mp4|m4v|mov|webm|mkv|mp3|m4a|aac|ogg|opus|woff2?|zip|heskproject)$/i
/** What is compressed by itself is only stored: hours of video would be squeezed again for nothing. */
export const levelFor = (name: string, level = 6): number => (packedTypes.test(name) ? 0 : level)
