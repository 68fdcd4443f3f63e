/** For searching: "senor" finds "Señor", also where a Mac has written the sign as a character of its own. */
export const foldForSearch = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/**
 * What two spellings of a song's title share: "Amazing Grace (My Chains Are Gone) [Live]" and "amazing grace". Empty
 * when nothing else is left.
 */
export const normalizeSongTitle = (title: string): string =>
  title
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/\([^)]*\)|\[[^\]]*\]/g, ' ')
    .replace(/['’]/g, '')
    .replace(/&/g, ' and ')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()

/** "Forever - Live" and "12 Forever (in G)" are "Forever"; "Forever Reign" is another song. */
export function isSongTitled(name: string, title: string): boolean {
  const wanted = normalizeSongTitle(title)
  // Else any name that ends with a bracket would do.
  if (!wanted) return name.trim() === title.trim()
  const parts = name.replace(/^[\d.]+\s+/, '').split(/[-–—|:/()[\]_]/)
  return [name, ...parts].some((part) => normalizeSongTitle(part) === wanted)
}
