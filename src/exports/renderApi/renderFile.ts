import type { HeskFile } from '../../model/records.ts'
import { isZip, openArchive } from '../../services/projectFolder/packages/archive.ts'

export type FileContent = Partial<HeskFile>
const files = () => globalThis.desktopAPI!.fs

/** The path behind a file reference of a request; fails with the sentence for whoever sent it. */
export async function validateRenderFile(reference: string): Promise<string> {
  if (reference.startsWith('library://'))
    throw new Error('library:// references are not resolvable yet — pass an absolute path to the .hesk file.')
  const local = reference.startsWith('file://') ? decodeURIComponent(reference.slice('file://'.length)) : reference
  const path = local.replaceAll('\\', '/')
  if (path.split('/').includes('..')) throw new Error('file must not contain ".." path segments.')
  if (!path.startsWith('/')) throw new Error('file must be an absolute path (or a file:// URL).')
  if (!path.endsWith('.hesk')) throw new Error('file must point at a .hesk file.')
  if (!(await files().exists(path))) throw new Error(`No such file: ${path}`)
  return path
}

function parse<T>(bytes: Uint8Array, failure: string): T {
  try {
    return JSON.parse(new TextDecoder().decode(bytes)) as T
  } catch {
    throw new Error(failure)
  }
}

export async function readPackagedContent(bytes: Uint8Array, name: string): Promise<FileContent> {
  const archive = await openArchive(bytes)
  const manifestBytes = await archive.read('project.hesk')
  if (!manifestBytes) throw new Error(`${name} is a ZIP .hesk with no project.hesk inside.`)
  type Manifest = { files?: { filename?: unknown }[] } | null
  const manifest = parse<Manifest>(manifestBytes, `${name}'s project.hesk is not valid JSON.`)
  const filename = manifest?.files?.[0]?.filename
  if (typeof filename !== 'string' || !filename) throw new Error(`${name} names no content file.`)
  const content = await archive.read(`files/${filename}`)
  if (!content) throw new Error(`${name} is missing files/${filename}.`)
  return parse(content, `${name}'s files/${filename} is not valid JSON.`)
}

export async function readHeskFileForRender(path: string): Promise<FileContent> {
  const bytes = await files().readFile(path)
  if (!bytes) throw new Error(`No such file: ${path}`)
  const name = path.slice(path.lastIndexOf('/') + 1)
  return isZip(bytes) ? readPackagedContent(bytes, name) : parse(bytes, `${name} is not valid JSON.`)
}

/** The folder of the project that holds a file; null for a loose one. */
export async function findProjectOf(path: string): Promise<string | null> {
  for (let folder = path; folder.includes('/');) {
    folder = folder.slice(0, folder.lastIndexOf('/'))
    // Above the allowed folders nothing can be asked for.
    if (
      folder &&
      (await files()
        .exists(`${folder}/project.hesk`)
        .catch(() => false))
    )
      return folder
  }
  return null
}
