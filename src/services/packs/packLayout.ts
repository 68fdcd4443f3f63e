import { sha256Hex } from '../../model/digest.ts'
import { toSafeName, toSlug } from '../projectFolder/fileNames.ts'
import { splitFilePath } from '../projectFolder/project/projectLayout.ts'

// The content site and the catalogue rely on every name here.

export const makePackSlug = (name: string, id: string): string => `${toSlug(name).slice(0, 40)}-${id.slice(0, 8)}`
export const sanitizePackFileName = (name: string): string => name.replace(/\s+/g, '_').replace(/[^\w.-]/g, '')

export type DeliverableKind = 'imagesZipTitle' | 'imagesZipNoText' | 'probundle' | 'pptx' | 'psd' | 'pdf'
export interface DeliverableSpec {
  kind: DeliverableKind
  required: boolean
  label: string
}
const labels: Record<DeliverableKind, string> = {
  imagesZipTitle: 'Title-version image ZIP',
  imagesZipNoText: 'No-text image ZIP',
  probundle: 'ProPresenter bundle',
  pptx: 'PowerPoint deck',
  psd: 'Photoshop PSDs',
  pdf: 'PDF',
}
const kindsOfFiles = new Map<string, DeliverableKind[]>([
  ['design', ['imagesZipTitle', 'imagesZipNoText', 'psd']],
  ['presentation', ['probundle', 'pptx']],
  ['document', ['pptx', 'pdf']],
  ['print', ['imagesZipTitle', 'psd']],
])
/** The finished files that a project's file of this kind ships with. */
export const deliverablesForFileKind = (fileKind: string): DeliverableSpec[] =>
  (kindsOfFiles.get(fileKind) ?? []).map((kind) => ({ kind, required: kind !== 'pdf', label: labels[kind] }))

/**
 * What the finished files of each of a pack's files are called after, by its path. That is its own name, but where none
 * of its letters remains in a path ("Пасха") or another file before it has that path already ("Week 2/Slides").
 */
export function packOutputNames(files: readonly { filename: string; type?: string }[]): Map<string, string> {
  const taken = new Set<string>()
  const named = files.map(({ filename, type = 'design' }) => {
    const { stem } = splitFilePath(filename)
    const slug = sanitizePackFileName(stem)
    const paths = deliverablesForFileKind(type).map(({ kind }) => `${kind} ${slug.toLowerCase()}`)
    const isOwn = /[a-z\d]/i.test(slug) && !paths.some((path) => taken.has(path))
    for (const path of paths) taken.add(path)
    return [filename, isOwn ? stem : `${slug}-${sha256Hex(new TextEncoder().encode(filename)).slice(0, 8)}`] as const
  })
  return new Map(named)
}

/** For "psd" it is the folder that holds one archive for each format. */
export function deliverablePathForKind(kind: DeliverableKind, fileName: string): string {
  const name = sanitizePackFileName(fileName)
  if (kind === 'psd') return 'psd'
  if (kind === 'imagesZipTitle') return `final/${name}/images-title.zip`
  return kind === 'imagesZipNoText' ? `final/${name}/images-notext.zip` : `final/${name}/${name}.${kind}`
}

export const packPsdZipPath = (fileName: string, formatId: string): string =>
  `psd/${sanitizePackFileName(fileName)}_${formatId}.zip`
/** Where those archives lay in older versions. */
export const finalPsdFolder = (fileName: string): string => `final/${sanitizePackFileName(fileName)}/psd`

/** The project's slides for ProPresenter. */
export const bundlePathOf = (name: string): string => `propresenter/${toSafeName(name, 'Presentation')}.probundle`

/** With the project's format ids, also one that holds "_" is read back whole. */
export function parsePsdZipName(name: string, formatIds: readonly string[] = []) {
  const known = formatIds.find((id) => id.includes('_') && name.endsWith(`_${id}.zip`))
  if (known) return { fileSlug: name.slice(0, -`_${known}.zip`.length), formatId: known }
  const [, fileSlug, formatId] = /^(.+)_([^_]+)\.zip$/i.exec(name) ?? []
  return fileSlug && formatId ? { fileSlug, formatId } : null
}

const finishedFile = /^final\/(?:([^/]+)\/)?(?:images-(?:title|notext)\.zip|\1\.(?:probundle|pptx|pdf))$/
/** Finished files from before the project or a file was renamed or deleted: they stay on the disk, and nobody wants them published. */
export function isFormerOutput(
  path: string,
  { name, files }: { name: string; files: Parameters<typeof packOutputNames>[0] },
  formatIds: readonly string[],
): boolean {
  if (formatIds.some((id) => path.startsWith('propresenter/') && path.endsWith(`_${id}.probundle`)))
    return !formatIds.some((id) => path === bundlePathOf(`${name}_${id}`))
  // Older versions gave names without a Latin letter no name at all.
  if (formatIds.some((id) => path === packPsdZipPath('', id))) return true
  const [final, archive] = [finishedFile.exec(path), /^psd\/([^/]+)$/.exec(path)?.[1]]
  const psd = archive ? parsePsdZipName(archive, formatIds) : null
  if (!final && !(psd && formatIds.includes(psd.formatId))) return false
  const slug = final ? final[1] : psd?.fileSlug
  return !Array.from(packOutputNames(files).values(), sanitizePackFileName).includes(slug ?? '')
}
