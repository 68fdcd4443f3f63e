import { generateUuid } from '../../../model/ids.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { buildProjectManifest, CURRENT_SCHEMA_VERSION } from '../../projectFolder/project/projectLayout.ts'
import {
  buildDownloadsManifest,
  listFormats,
  twoDigits,
  type DownloadsManifest,
  type FormatDefinition,
} from '../downloadsManifest.ts'
import { packDownloadUrl, packFileAddress } from '../packAddresses.ts'
import { clipFileNames, clipOutputs, withoutExtension, type VideoEntry } from './videoPackLayout.ts'

export interface VideoPack {
  packName: string
  slug: string
  clips: readonly VideoEntry[]
  /** Of an output on the disk, in bytes; 0 when unknown. */
  sizeOf: (relPath: string) => number
}

const variantFormats: FormatDefinition[] = [
  { id: 'HD', label: 'HD', width: 1920, height: 1080 },
  { id: '4K', label: '4K', width: 3840, height: 2160 },
  { id: 'Stills', label: 'Stills', width: 0, height: 0 },
]

function exportFilesOf({ packName, clips, sizeOf }: VideoPack) {
  return clips.flatMap(({ index, variant }) => {
    const { hd, fourK, still } = clipOutputs(packName, index)
    const paths = { HD: hd, ...(variant === '4K' && { '4K': fourK }), Stills: still }
    return Object.entries(paths).map(([format, path]) => ({
      path,
      format,
      slideNumber: index,
      isNoText: false,
      size: sizeOf(path),
    }))
  })
}
const formatsOf = (pack: VideoPack) =>
  variantFormats.filter(({ id }) => id !== '4K' || pack.clips.some(({ variant }) => variant === '4K'))

export function buildVideoPackManifest(pack: VideoPack): ProjectManifest {
  const { packName, slug, clips } = pack
  const files = clipFileNames(clips).map((filename, order) => ({ filename, type: 'clip' as const, order }))
  const exported = exportFilesOf(pack)
  const variantOf = ({ id, width, height }: FormatDefinition) => {
    const totalSize = exported.filter(({ format }) => format === id).reduce((sum, { size }) => sum + size, 0)
    return [id, { resolution: `${width}x${height}`, totalSize }] as const
  }
  const settings = {
    availableLanguages: [{ code: 'en', label: 'English', name: 'English', nativeName: 'English' }],
    availableFormats: [{ id: 'widescreen', label: 'Widescreen', width: 1920, height: 1080, ratio: '16:9' }],
    autoSave: { enabled: false, intervalMs: 30_000 },
  }
  return {
    ...buildProjectManifest(packName, { pack: true, files, settings, schemaVersion: CURRENT_SCHEMA_VERSION }),
    slug,
    contentHints: ['motions'],
    exportVariants: Object.fromEntries(formatsOf(pack).map(variantOf)),
    featuredImages: { primary: clips[0] && clipOutputs(packName, clips[0].index).thumb },
  }
}

/** What a clip's own file says about it; the paths count from the pack's folder. */
export interface ClipMeta {
  kind: 'motion' | 'still'
  renditions: Record<string, { path: string; size: number; resolution: string }>
  stills?: string[]
  durationMs?: number
  preview?: { video?: string; thumb?: string }
}
/** Downloaders compare the sizes with their own copies, to tell whether those are whole. */
export function buildClipFile({ packName, sizeOf }: VideoPack, { filename, index, variant, probe }: VideoEntry) {
  const { hd, fourK, still, preview, thumb } = clipOutputs(packName, index)
  const now = new Date().toISOString()
  const rendition = (path: string, resolution: string) => ({ path, size: sizeOf(path), resolution })
  const clipMeta: ClipMeta = {
    kind: 'motion',
    renditions: {
      hd: rendition(hd, '1920x1080'),
      ...(variant === '4K' && { '4k': rendition(fourK, `${probe.width}x${probe.height}`) }),
    },
    stills: [still],
    ...(probe.duration > 0 && { durationMs: Math.round(probe.duration * 1000) }),
    preview: { video: preview, thumb },
  }
  return {
    heskVersion: 1,
    id: generateUuid(),
    type: 'clip',
    name: withoutExtension(filename),
    createdAt: now,
    updatedAt: now,
    clipMeta,
  }
}

export const buildVideoPackDownloads = (pack: VideoPack) =>
  buildDownloadsManifest({
    slug: pack.slug,
    projectName: pack.packName,
    exportFiles: exportFilesOf(pack),
    formatDefinitions: formatsOf(pack),
  })

/** `previews/manifest.json`, by whose type a pack of clips is known. */
interface MotionsManifest {
  type: 'motions'
  pack_name: string
  slug: string
  total_videos: number
  /** Below `previews/`. */
  thumbs: string[]
  videos: string[]
}
export function buildMotionsManifest({ packName, slug, clips }: VideoPack): MotionsManifest {
  const named = (kind: 'thumb' | 'preview') =>
    clips.map(({ index }) => clipOutputs(packName, index)[kind].slice('previews/'.length))
  return {
    type: 'motions',
    pack_name: packName,
    slug,
    total_videos: clips.length,
    thumbs: named('thumb'),
    videos: named('preview'),
  }
}

const buildVariantBundles = (slug: string, formats: readonly Pick<FormatDefinition, 'id'>[]) =>
  Object.fromEntries(
    formats.map(({ id }) => [
      id.toLowerCase(),
      { url: packDownloadUrl(slug, { formats: id.toLowerCase() }), size: 0, label: `Download All ${id}` },
    ]),
  )

/** `downloads.json` as it is published: by the files that really go up, under the name that the pack gets there. */
export function buildPublishedDownloads(
  projectName: string,
  slug: string,
  files: readonly { path: string; size: number }[],
): DownloadsManifest {
  const folderOf = (path: string) => /^exports\/([^/]+)\//.exec(path)?.[1]
  const formats = [...new Set(files.flatMap(({ path }) => folderOf(path) ?? []))].map((id) => {
    const { width = 0, height = 0 } = variantFormats.find((format) => format.id === id) ?? {}
    return { id, label: width ? `${id} (${width}×${height})` : id, width, height }
  })
  const entryOf = ({ path, size }: (typeof files)[number], position: number) => {
    const label = withoutExtension(path.split('/').at(-1)!).replace(/[-_]/g, ' ')
    const slideNumber = position + 1
    return [
      `file_${twoDigits(slideNumber)}`,
      { url: packFileAddress(slug, path), size, label, slideNumber, isNoText: false },
    ] as const
  }
  return {
    version: 'v2',
    projectName,
    formats: listFormats(formats),
    languages: ['en'],
    downloads: Object.fromEntries(
      formats.map(({ id }) => [
        id.toLowerCase(),
        Object.fromEntries(files.filter(({ path }) => folderOf(path) === id).map(entryOf)),
      ]),
    ),
    bundles: buildVariantBundles(slug, formats),
  }
}

/** `.pack-manifest.json`: the clips of the last run. */
export interface PackClipManifest {
  version: 1
  packName: string
  clips: (Pick<VideoEntry, 'index' | 'filename' | 'variant'> & { width: number; height: number })[]
}
export const buildPackClipManifest = (packName: string, clips: readonly VideoEntry[]): PackClipManifest => ({
  version: 1,
  packName,
  clips: clips.map(({ index, filename, variant, probe: { width, height } }) => ({
    index,
    filename,
    variant,
    width,
    height,
  })),
})
export const clipsFromPackManifest = ({ clips }: PackClipManifest): VideoEntry[] =>
  clips.map(({ index, filename, variant, width, height }) => ({
    sourcePath: '',
    filename,
    index,
    variant,
    needsTranscode: false,
    probe: { width, height, duration: 0, size: 0, codec: '', hasAudio: false },
  }))
