import { getMimeTypeFromFilename } from '../assets/mediaTypes.ts'
import { isJunkName } from '../junkNames.ts'
import { isRecord } from '../../../model/equality.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { lastSegment } from './folderPaths.ts'
import type { LibraryOrigin, LibraryProjectEntry } from './libraryEntries.ts'
import type { ScanBudget, ScanFs } from './scan.ts'

export interface MediaFs extends Omit<ScanFs, 'stat'> {
  stat(path: string): Promise<{ mtimeMs: number; size: number; isDirectory: boolean }>
}
export interface MediaOptions {
  kind?: string
  budget?: ScanBudget
}
export interface MediaItem {
  id: string
  projectId: string
  filePath: string
  kind: string
  filename: string
  size: number
  /** Milliseconds since the epoch. */
  modifiedAt: number
  origin: LibraryOrigin
  projectPath: string
  sharedLabel?: string
}
export interface ClipRendition {
  relPath: string
  size: number
  resolution?: string
  /** Whether it has been downloaded. */
  local: boolean
}
export interface PackClip extends Omit<MediaItem, 'origin' | 'projectPath' | 'sharedLabel'> {
  packSlug: string
  renditions: { hd?: ClipRendition; '4k'?: ClipRendition }
  durationMs?: number
  previewThumb?: string
  previewVideo?: string
}

const mediaKinds = ['image', 'video', 'audio']
const mediaKindOf = (name: string) => mediaKinds.find((kind) => getMimeTypeFromFilename(name).startsWith(`${kind}/`))
const textOrNothing = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

async function readRendition(folder: string, stored: unknown, fs: MediaFs): Promise<ClipRendition | undefined> {
  const relPath = isRecord(stored) ? textOrNothing(stored.path) : undefined
  // A pack comes from outside: its paths must not lead out of its folder.
  if (!isRecord(stored) || !relPath || relPath.split(/[\\/]/).includes('..')) return undefined
  const resolution = textOrNothing(stored.resolution)
  const [size, found] = [Number(stored.size) || 0, await fs.stat(`${folder}/${relPath}`).catch(() => null)]
  // One of another size is older than the pack, or a part of it.
  const local = found !== null && (!size || found.size === size)
  return { relPath, size, ...(resolution && { resolution }), local }
}

async function readPackClip(name: string, project: LibraryProjectEntry, fs: MediaFs, wantedKind?: string) {
  const { folderPath, id: projectId } = project
  const file = parseRecord<Record<string, unknown>>(await fs.readFile(`${folderPath}/files/${name}`).catch(() => null))
  const clip = file?.type === 'clip' && isRecord(file.clipMeta) ? file.clipMeta : null
  const kind = clip?.kind === 'still' ? 'image' : 'motion'
  if (!file || !clip || (wantedKind && wantedKind !== kind)) return []
  const stored = isRecord(clip.renditions) ? clip.renditions : {}
  const [hd, large] = await Promise.all([stored.hd, stored['4k']].map((each) => readRendition(folderPath, each, fs)))
  const shown = hd ?? large
  const preview = isRecord(clip.preview) ? clip.preview : {}
  const [previewThumb, previewVideo] = [textOrNothing(preview.thumb), textOrNothing(preview.video)]
  const item: PackClip = {
    id: `${projectId}/files/${name}`,
    projectId,
    filePath: shown ? `${folderPath}/${shown.relPath}` : `${folderPath}/files/${name}`,
    kind,
    filename: textOrNothing(file.name) ?? name.slice(0, -'.hesk'.length),
    size: shown?.size ?? 0,
    modifiedAt: Date.parse(String(file.updatedAt)) || 0,
    packSlug: lastSegment(folderPath),
    renditions: { ...(hd && { hd }), ...(large && { '4k': large }) },
    ...(Number(clip.durationMs) > 0 && { durationMs: Number(clip.durationMs) }),
    ...(previewThumb && { previewThumb }),
    ...(previewVideo && { previewVideo }),
  }
  return [item]
}

export async function listPackClips(
  project: LibraryProjectEntry,
  fs: MediaFs,
  { kind }: MediaOptions = {},
): Promise<PackClip[]> {
  const names = await fs.readdir(`${project.folderPath}/files`).catch(() => [])
  const clips: PackClip[] = []
  for (const name of names.filter((each) => each.endsWith('.hesk')))
    clips.push(...(await readPackClip(name, project, fs, kind)))
  return clips
}

async function listFolderMedia(project: LibraryProjectEntry, fs: MediaFs, wantedKind?: string) {
  const folder = `${project.folderPath}/media`
  const names = await fs.readdir(folder).catch(() => [])
  const items = await Promise.all(
    names.map(async (filename) => {
      const kind = mediaKindOf(filename)
      if (!kind || isJunkName(filename) || (wantedKind && wantedKind !== kind)) return []
      const filePath = `${folder}/${filename}`
      const found = await fs.stat(filePath).catch(() => null)
      if (!found || found.isDirectory) return []
      const { size, mtimeMs: modifiedAt } = found
      const { id: projectId } = project
      return [{ id: `${projectId}/media/${filename}`, projectId, filePath, kind, filename, size, modifiedAt }]
    }),
  )
  return items.flat()
}

export async function listMedia(
  projects: readonly LibraryProjectEntry[],
  fs: MediaFs,
  options: MediaOptions,
): Promise<MediaItem[]> {
  const items: MediaItem[] = []
  for (const project of projects) {
    if (project.available === false) continue
    await options.budget?.tick()
    const { origin, folderPath: projectPath, sharedLabel } = project
    const place = { origin, projectPath, ...(sharedLabel && { sharedLabel }) }
    const found = project.pack
      ? await listPackClips(project, fs, options)
      : await listFolderMedia(project, fs, options.kind)
    items.push(...found.map((item) => ({ ...item, ...place })))
  }
  return items
}
