import { getProPresenterPresentation, namedOf, type PresentationAnswer } from './network/requests.ts'
import { namesOfArrangements } from './reading/cueOrder.ts'
import type { Presentation } from './schema/presentation.ts'

export interface FoundProPresenterFile {
  uuid: string
  name: string
  path: string
  libraryName: string
}

const loadCodec = async () => (await import('./schema/presentation.ts')).Presentation

export async function readPresentationFile(path: string): Promise<Presentation> {
  const [codec, bytes] = await Promise.all([loadCodec(), globalThis.desktopAPI!.proPresenter.readFile(path)])
  return codec.decode(bytes)
}

const linkedMark = ' (Linked)'

/** A copy with an identity of its own that plays to the announcements layer, beside the operator's presentation. */
export async function createLinkedProFile(sourcePath: string) {
  const files = globalThis.desktopAPI?.proPresenter
  if (!files) {
    console.warn('[controlMetadata] A linked copy needs the desktop app')
    return null
  }
  try {
    const bytes = await files.readFile(sourcePath)
    const source = (await loadCodec()).decode(bytes)
    const { Presentation_ContentDestination } = await import('./schema/enumerations.ts')
    const uuid = crypto.randomUUID().toUpperCase()
    const name = source.name.endsWith(linkedMark) ? source.name : source.name + linkedMark
    const base = sourcePath.replace(/( \(Linked\))?\.pro$/i, '') + linkedMark
    const path = (await files.pathExists(`${base}.pro`)) ? `${base} ${uuid.slice(0, 8)}.pro` : `${base}.pro`
    const contentDestination = Presentation_ContentDestination.CONTENT_DESTINATION_ANNOUNCEMENTS
    const { encodeOver } = await import('./schema/encodeOver.ts')
    await files.writeFile(path, encodeOver(bytes, { ...source, uuid: { string: uuid }, name, contentDestination }))
    console.log(`[controlMetadata] Linked "${source.name}" (${sourcePath}) as "${name}", ${uuid}, at ${path}`)
    return { path, uuid, name }
  } catch (error) {
    console.error('[controlMetadata] Failed to create linked .pro file:', error)
    return null
  }
}

export async function deleteLinkedProFile(path: string): Promise<boolean> {
  const files = globalThis.desktopAPI?.proPresenter
  if (!files) {
    console.warn('[controlMetadata] Deleting a linked copy needs the desktop app')
    return false
  }
  try {
    await files.deleteFile(path)
    console.log('[controlMetadata] Deleted linked copy')
    return true
  } catch (error) {
    console.error('[controlMetadata] Failed to delete linked .pro file:', error)
    return false
  }
}

function startOfArrangement(file: Presentation, groups: NonNullable<PresentationAnswer['groups']>, name: string) {
  const arrangement = name
    ? file.arrangements[namesOfArrangements(file).indexOf(name)]
    : file.arrangements.find(({ uuid }) => uuid?.string === file.selectedArrangement?.string)
  const firstId = arrangement?.groupIdentifiers[0]?.string
  if (!firstId) return 0
  const firstName = file.cueGroups.find(({ group }) => group?.uuid?.string === firstId)?.group?.name
  const isNameEnough = Boolean(firstName) && groups.filter((group) => group.name === firstName).length === 1
  const at = groups.findIndex((group) => namedOf(group).id === firstId || (isNameEnough && group.name === firstName))
  return groups.slice(0, Math.max(at, 0)).reduce((index, { slides }) => index + (slides?.length ?? 0), 0)
}

/** The slide at which the named arrangement begins, or else the selected one; 0 when that can't be told. */
export async function resolveArrangementStartIndex(
  host: string,
  port: number,
  uuid: string,
  arrangementName?: string | null,
): Promise<number> {
  try {
    const { groups, presentation_path: path } = (await getProPresenterPresentation({ host, port }, uuid)) ?? {}
    if (!groups || !path || !globalThis.desktopAPI?.proPresenter) return 0
    return startOfArrangement(await readPresentationFile(path), groups, arrangementName?.trim() ?? '')
  } catch (error) {
    console.warn('[controlMetadata] Failed to find where the arrangement starts:', error)
    return 0
  }
}

/** By path. A file is read again only when it has changed. */
const knownFiles = new Map<string, { stamp: string; uuid: string | undefined }>()

/** "Hymn 9" before "Hymn 10", and "abide" before "Zion". */
const byNumberAndName = new Intl.Collator(undefined, { numeric: true })

/** The presentations in the libraries on this computer, without their identifiers, which take reading. */
export async function listLibraryFiles() {
  const host = globalThis.desktopAPI
  const libraries = (await host?.proPresenter?.detectLibraries().catch(() => null)) ?? []
  const lists = await Promise.all(
    libraries.map(async (library) =>
      (await host!.fs.readdir(library.path).catch(() => []))
        .filter((entry) => !entry.isDirectory && /\.pro$/i.test(entry.name))
        .map(({ name, mtime, size }) => ({
          // Macs write "ü" as two letters in the names of files, and a person types one.
          name: name.slice(0, -'.pro'.length).normalize('NFC'),
          path: `${library.path}/${name}`,
          libraryName: library.name,
          stamp: `${mtime}:${size}`,
        }))
        .toSorted((a, b) => byNumberAndName.compare(a.name, b.name)),
    ),
  )
  return lists.flat()
}

async function uuidOfFile(path: string, stamp: string): Promise<string | undefined> {
  const known = knownFiles.get(path)
  if (known?.stamp === stamp) return known.uuid
  const { PresentationIdentity } = await import('./schema/presentation.ts')
  const uuid = PresentationIdentity.decode(await globalThis.desktopAPI!.proPresenter.readFile(path)).uuid?.string
  knownFiles.set(path, { stamp, uuid })
  return uuid
}

export async function readProPresenterUuid(path: string): Promise<string | undefined> {
  try {
    const { mtime, size } = (await globalThis.desktopAPI!.fs.stat(path))!
    return await uuidOfFile(path, `${mtime}:${size}`)
  } catch {
    return undefined
  }
}

/** `likelyName` is tried first: a library can hold thousands of files that nobody has read yet. */
export async function findProPresenterFileByUuid(
  uuid: string,
  likelyName?: string,
): Promise<FoundProPresenterFile | null> {
  const files = await listLibraryFiles()
  for (const { stamp, ...file } of [...files.filter(({ name }) => name === likelyName), ...files]) {
    const found = await uuidOfFile(file.path, stamp).catch(() => undefined)
    if (found && found === uuid) return { uuid, ...file }
  }
  return null
}
