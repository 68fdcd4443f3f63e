import { foldName } from '../projectFolder/fileNames.ts'
import type { Address } from '../presentationSystems/records.ts'
import { findProPresenterFileByUuid, listLibraryFiles } from './libraryFiles.ts'
import { listProPresenterLibraryPresentations } from './network/libraries.ts'
import { getProPresenterPresentationPath } from './network/requests.ts'

/** Listed by ProPresenter it has `uuid` and `libraryId`; listed from the disk, `path`. */
export interface ProPresenterEntry {
  name: string
  libraryName: string
  uuid?: string
  libraryId?: string
  path?: string
}

/** A search asks at every pause in the typing. */
const listingLastsMs = 10_000
let listing: { source: string; at: number; entries: Promise<ProPresenterEntry[]> } | undefined

/** From ProPresenter when it is connected and answers, else from the library folders on this computer. */
export function listProPresenterEntries(address: Address | null): Promise<ProPresenterEntry[]> {
  const source = address ? `rest:${address.host}:${address.port}` : 'fs'
  if (listing?.source === source && Date.now() - listing.at < listingLastsMs) return listing.entries
  const entries = address
    ? listProPresenterLibraryPresentations(address.host, address.port).catch(listLibraryFiles)
    : listLibraryFiles()
  listing = { source, at: Date.now(), entries }
  return entries
}

export const matchingEntries = (entries: readonly ProPresenterEntry[], query: string): ProPresenterEntry[] =>
  entries.filter(({ name }) => foldName(name).includes(foldName(query.trim())))

export async function pathOfEntry({ path, uuid }: ProPresenterEntry, address: Address | null): Promise<string | null> {
  if (path || !uuid) return path ?? null
  const told = address && (await getProPresenterPresentationPath(address.host, address.port, uuid).catch(() => null))
  // A ProPresenter on another computer tells its own paths; this one may have a copy of the library.
  if (told && (await globalThis.desktopAPI?.proPresenter?.pathExists(told))) return told
  return (await findProPresenterFileByUuid(uuid))?.path ?? told
}
