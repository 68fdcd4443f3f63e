import { originOf, requestLimitMs, type Address, type Named } from '../../presentationSystems/records.ts'

/** A path whose inserted values can't leave their segment. */
export const path = (texts: TemplateStringsArray, ...values: (string | number)[]): string =>
  String.raw(texts, ...values.map(encodeURIComponent))

export const requestProPresenter = (address: Address, route: string, timeoutMs = requestLimitMs): Promise<Response> =>
  fetch(originOf(address) + route, { signal: AbortSignal.timeout(timeoutMs) })

/** Null for an answer without a body, as that of a trigger. */
export async function askProPresenter<Answer>(address: Address, route: string, timeoutMs?: number) {
  const response = await requestProPresenter(address, route, timeoutMs)
  if (!response.ok) throw new Error(`ProPresenter API error: ${response.status}`)
  const text = await response.text()
  return text ? (JSON.parse(text) as Answer) : null
}

/** A local address that the caller releases, or null. */
export async function fetchProPresenterPicture(address: Address, route: string): Promise<string | null> {
  try {
    const response = await requestProPresenter(address, route)
    return response.ok ? URL.createObjectURL(await response.blob()) : null
  } catch {
    return null
  }
}

export const slideThumbnailRoute = (uuid: string, index: number, quality = 400): string =>
  path`/v1/presentation/${uuid}/thumbnail/${index}?quality=${quality}`

/** Versions of ProPresenter differ in whether identifier and name stand in a record of their own. */
export interface Identified {
  id?: string | { uuid?: string; name?: string }
  uuid?: string
  name?: string
}
export function namedOf({ id, uuid, name }: Identified, unnamed = ''): Named {
  if (id && typeof id === 'object') return { id: id.uuid ?? '', name: id.name ?? unnamed }
  return { id: uuid ?? id ?? '', name: name ?? unnamed }
}

export interface PresentationAnswer extends Identified {
  groups?: (Identified & { slides?: unknown[] })[]
  presentation_path?: string
}
export async function getProPresenterPresentation(address: Address, uuid: string): Promise<PresentationAnswer | null> {
  type Answer = PresentationAnswer & { presentation?: PresentationAnswer }
  const answer = await askProPresenter<Answer>(address, path`/v1/presentation/${uuid}`)
  return answer?.presentation ?? answer
}

export const getProPresenterPresentationPath = async (host: string, port: number, uuid: string) =>
  (await getProPresenterPresentation({ host, port }, uuid))?.presentation_path ?? null
