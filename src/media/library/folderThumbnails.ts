import { pathOfHostMediaUrl } from '../../services/projectFolder/assets/assetSources.ts'
import { grabVideoThumbnail, makeThumbnail, mediaPictures } from '../../services/projectFolder/assets/mediaPictures.ts'
import { withWorkFolder } from '../../services/transcode/workFolder.ts'

const mostKept = 600
const known = new Map<string, Promise<string | null>>()
let turn: Promise<string | null> = Promise.resolve(null)

/** For a clip that no page can play. */
const drawnByHost = (url: string): Promise<Blob | null> =>
  withWorkFolder('thumbnails', async (folder) => {
    const { ffmpeg, fs } = globalThis.desktopAPI!
    const draw = (seconds: number) => ffmpeg.thumbnail(pathOfHostMediaUrl(url), `${folder}/frame.jpg`, seconds)
    await draw(1).catch(() => draw(0))
    const bytes = await fs.readFile(`${folder}/frame.jpg`)
    return bytes && new Blob([new Uint8Array(bytes)], { type: 'image/jpeg' })
  })

async function make(url: string, kind: 'image' | 'video'): Promise<string | null> {
  const size = mediaPictures.thumbnailSize
  if (kind === 'image') {
    const small = await makeThumbnail(await (await fetch(url)).blob(), size)
    return small ? URL.createObjectURL(small) : url
  }
  const frame = (await grabVideoThumbnail(url, size)) ?? (await drawnByHost(url))
  return frame && URL.createObjectURL(frame)
}

/**
 * Kept in memory, since nothing is written into the user's own folders. One after the other: a screenful of camera
 * pictures or clips, all opened at once, would take the memory and the decoders that the show needs. `version` is any
 * number that changes with the file.
 */
export function folderThumbnail(url: string, kind: 'image' | 'video', version: number): Promise<string | null> {
  const key = `${version} ${url}`
  const picture = known.get(key) ?? (turn = turn.then(() => make(url, kind)).catch(() => null))
  known.delete(key)
  known.set(key, picture)
  for (const [oldKey, old] of Array.from(known).slice(0, -mostKept)) {
    known.delete(oldKey)
    void old.then((oldUrl) => oldUrl?.startsWith('blob:') && URL.revokeObjectURL(oldUrl))
  }
  return picture
}
