import type { VideoProbe } from '../../../../bridge/areas/media.ts'
import { getMimeTypeFromFilename } from '../../projectFolder/assets/mediaTypes.ts'
import { freeName, toSlug } from '../../projectFolder/fileNames.ts'
import { twoDigits } from '../downloadsManifest.ts'
import { sanitizePackFileName } from '../packLayout.ts'

export type VideoVariant = 'HD' | '4K'
/** One clip that is chosen for a pack. */
export interface VideoEntry {
  /** Empty for a clip of an earlier run, of which only the outputs are known. */
  sourcePath: string
  filename: string
  /** Names its outputs. */
  index: number
  probe: Pick<VideoProbe, 'width' | 'height' | 'duration' | 'size' | 'codec' | 'hasAudio'>
  /** Null: below HD. */
  variant: VideoVariant | null
  needsTranscode: boolean
}
export interface PackFileEntry {
  relativePath: string
  absolutePath: string
  mimeType: string
}
export const coverFileName = 'cover.hesk'
export const withoutExtension = (filename: string): string => filename.replace(/\.[^.]*$/, '')

export function classifyVideoVariant({ width, height }: Pick<VideoProbe, 'width' | 'height'>): VideoVariant | null {
  const reaches = (long: number, short: number) => Math.max(width, height) >= long || Math.min(width, height) >= short
  return reaches(3840, 2160) ? '4K' : reaches(1920, 1080) ? 'HD' : null
}

const needsVideoTranscode = ({ codec, pixFmt }: VideoProbe): boolean => codec !== 'h264' || pixFmt !== 'yuv420p'

/** A new clip takes the index above the highest. Only what every player takes ships as it is. */
export function createVideoEntry(sourcePath: string, probe: VideoProbe, others: readonly VideoEntry[]): VideoEntry {
  const variant = classifyVideoVariant(probe)
  const isPlayedEverywhere = !needsVideoTranscode(probe) && /\.(mp4|m4v)$/i.test(sourcePath)
  return {
    sourcePath,
    filename: sourcePath.split(/[\\/]/).at(-1)!,
    index: Math.max(-1, ...others.map(({ index }) => index)) + 1,
    probe,
    variant,
    needsTranscode: !isPlayedEverywhere || (variant === 'HD' && probe.width * probe.height > 1920 * 1080),
  }
}

/** The number comes first: pictures that begin with a project's name are taken for exports of its slides, and tidied away. */
export function clipOutputs(packName: string, index: number) {
  const name = `${twoDigits(index + 1)}_${sanitizePackFileName(packName) || 'Clip'}`
  return {
    thumb: `previews/thumbs/${name}.webp`,
    preview: `previews/videos/${name}.webm`,
    still: `exports/Stills/${name}.jpg`,
    hd: `exports/HD/${name}_HD.mp4`,
    fourK: `exports/4K/${name}_4K.mp4`,
  }
}

/** Below `files/`, one for each clip, also where their names give the same slug. */
export function clipFileNames(clips: readonly VideoEntry[]): string[] {
  const taken = [coverFileName]
  for (const { filename } of clips) taken.push(freeName(`${toSlug(withoutExtension(filename)) || 'clip'}.hesk`, taken))
  return taken.slice(1)
}

export const packFileEntry = (folder: string, relativePath: string): PackFileEntry => ({
  relativePath,
  absolutePath: `${folder}/${relativePath}`,
  mimeType: getMimeTypeFromFilename(relativePath),
})

/** What a complete video pack holds. */
export function listVideoPackFiles(packName: string, clips: readonly VideoEntry[], folder: string): PackFileEntry[] {
  const fileNames = clipFileNames(clips)
  const isAll4K = clips.every(({ variant }) => variant === '4K')
  const ofClips = clips.flatMap(({ index, variant }, position) => {
    const { thumb, preview, still, hd, fourK } = clipOutputs(packName, index)
    const renditions = variant !== '4K' ? [hd] : isAll4K ? [fourK, hd] : [hd, fourK]
    return [thumb, preview, still, ...renditions, `files/${fileNames[position]}`]
  })
  return ['project.hesk', 'downloads.json', 'previews/manifest.json', ...ofClips].map((relativePath) =>
    packFileEntry(folder, relativePath),
  )
}
