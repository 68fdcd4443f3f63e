import { isRecord } from '../../model/equality.ts'
import { fromBase64 } from '../projectFolder/storage/dataUrl.ts'

/** An answer that is no JSON record counts as an empty one. */
export async function readRecord(response: Response): Promise<Record<string, unknown>> {
  const body: unknown = await response.json().catch(() => null)
  return isRecord(body) ? body : {}
}
/** The first of the values that is a text with something in it. */
export const firstText = (...values: unknown[]): string | undefined =>
  values.find((value): value is string => typeof value === 'string' && value !== '')

export const bearerHeader = (token: string | null | undefined): Record<string, string> =>
  token ? { Authorization: `Bearer ${token}` } : {}

export const postJson = (body: unknown, token?: string | null): RequestInit => ({
  method: 'POST',
  headers: { 'Content-Type': 'application/json', ...bearerHeader(token) },
  body: JSON.stringify(body),
})

/** A service that hangs must not leave a form busy for ever. */
export const accountTimeLimit = (): AbortSignal => AbortSignal.timeout(20_000)

/** The middle part of a token, unchecked: good for showing a name, never for granting a right. */
export function readClaims(token: string): Record<string, unknown> {
  try {
    const bytes = fromBase64((token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/'))
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return isRecord(claims) ? claims : {}
  } catch {
    return {}
  }
}
