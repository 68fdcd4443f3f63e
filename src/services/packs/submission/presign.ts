import { backendBase } from '../../account/index.ts'
import { postJson } from '../../account/jsonAnswers.ts'

interface Wanted {
  packName: string
  files: { path: string; contentType: string; cacheControl?: string }[]
}

/** Asks the backend for an address to store each file at. Whoever asks words its refusals. */
export const requestUploadAddresses = (
  wanted: Wanted,
  { token, apiBase = backendBase(), signal = null }: { token: string; apiBase?: string; signal?: AbortSignal | null },
): Promise<Response> => fetch(`${apiBase}/api/submissions/presign`, { ...postJson(wanted, token), signal })
