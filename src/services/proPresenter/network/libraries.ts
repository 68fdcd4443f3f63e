import type { Address, Named } from '../../presentationSystems/records.ts'
import {
  askProPresenter,
  getProPresenterPresentationPath,
  namedOf,
  path,
  requestProPresenter,
  type Identified,
} from './requests.ts'

export interface ProPresenterLibraryPresentation {
  uuid: string
  name: string
  libraryId: string
  libraryName: string
}
export const ppLibraryItemKey = ({ libraryId, uuid }: ProPresenterLibraryPresentation): string => `${libraryId}:${uuid}`

export const listProPresenterLibraries = async (host: string, port: number): Promise<Named[]> =>
  ((await askProPresenter<Identified[]>({ host, port }, '/v1/libraries')) ?? []).map((library) => namedOf(library))

async function listLibraryPresentations(host: string, port: number, libraryId: string) {
  type Item = Identified & { presentation_path?: string; path?: string }
  const response = await requestProPresenter({ host, port }, path`/v1/library/${libraryId}`)
  if (!response.ok) throw new Error(`Failed to fetch library presentations: ${response.status}`)
  const answer = (await response.json()) as Item[] | { items?: Item[] } | null
  const items = Array.isArray(answer) ? answer : answer?.items
  return (Array.isArray(items) ? items : []).map((item) => ({
    ...namedOf(item, 'Presentation'),
    path: item.presentation_path ?? item.path,
  }))
}

/** Every presentation of every library; a library that can't be listed is left out. */
export async function listProPresenterLibraryPresentations(host: string, port: number) {
  const all: ProPresenterLibraryPresentation[] = []
  for (const { id: libraryId, name: libraryName } of await listProPresenterLibraries(host, port)) {
    try {
      for (const { id, name } of await listLibraryPresentations(host, port, libraryId))
        all.push({ uuid: id, name, libraryId, libraryName })
    } catch (error) {
      console.warn(`[ppLibrary] Failed to list library ${libraryId}:`, error)
    }
  }
  return all
}

export const triggerLibraryPresentation = (address: Address, libraryId: string, uuid: string): Promise<unknown> =>
  askProPresenter(address, path`/v1/library/${libraryId}/${uuid}/trigger`)

export function commonLibraryFolder(presentations: readonly { path?: string | null }[]): string | null {
  const folders = presentations.flatMap((one) => (one.path ? [one.path.split(/[\\/]/).slice(0, -1)] : []))
  const [first = []] = folders
  const differing = first.findIndex((piece, at) => folders.some((folder) => folder[at] !== piece))
  const common = differing < 0 ? first : first.slice(0, differing)
  return common.length > 1 ? common.join('/') : null
}

export async function findLibraryFolder(host: string, port: number, libraryId: string): Promise<string | null> {
  const presentations = await listLibraryPresentations(host, port, libraryId)
  const listed = commonLibraryFolder(presentations)
  if (listed || !presentations[0]) return listed
  // Most versions tell the path only with the presentation itself.
  return commonLibraryFolder([{ path: await getProPresenterPresentationPath(host, port, presentations[0].id) }])
}
