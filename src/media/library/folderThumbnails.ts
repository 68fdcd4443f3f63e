import { grabVideoThumbnail, makeThumbnail, mediaPictures } from '../../services/projectFolder/assets/mediaPictures.ts'

const mostKept = 600
const known = new Map<string, Promise<string | null>>()
let turn: Promise<unknown> = Promise.resolve()

async function make(url: string, kind: 'image' | 'video'): Promise<string | null> {
  const size = mediaPictures.thumbnailSize
  const small =
    kind === 'video' ? await grabVideoThumbnail(url, size) : await makeThumbnail(await (await fetch(url)).blob(), size)
  if (small) return URL.createObjectURL(small)
  return kind === 'image' ? url : null
}

/**
 * Kept in memory, since nothing is written into the user's own folders. One after the other: a screenful of camera
 * pictures or clips, all opened at once, would take the memory and the decoders that the show needs.
 */
export function folderThumbnail(url: string, kind: 'image' | 'video', mtime: number): Promise<string | null> {
  const key = `${mtime} ${url}`
  const picture =
    known.get(key) ?? ((turn = turn.then(() => make(url, kind)).catch(() => null)) as Promise<string | null>)
  known.delete(key)
  known.set(key, picture)
  for (const [oldKey, old] of Array.from(known).slice(0, -mostKept)) {
    known.delete(oldKey)
    void old.then((oldUrl) => oldUrl?.startsWith('blob:') && URL.revokeObjectURL(oldUrl))
  }
  return picture
}
