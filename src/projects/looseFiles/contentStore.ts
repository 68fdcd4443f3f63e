import type { ServiceAccess } from '../../services/orvane/client/request.ts'
import { resolveOrgAssets } from '../../services/orvane/client/sessionCalls.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'

/** A medium that the organisation has uploaded, which is named after its digest. Null for every other name. */
export async function readFromContentStore(access: ServiceAccess, name: string): Promise<Uint8Array | null> {
  const [, sha256, ext] = /^([\da-f]{64})\.([a-z\d]+)$/.exec(name.toLowerCase()) ?? []
  if (!sha256 || !ext) return null
  const [found] = await resolveOrgAssets(access, [
    { sha256, ext, contentType: getMimeTypeFromFilename(name), byteSize: 0 },
  ])
  const answer = found?.status === 'present' && found.publicUrl ? await fetch(found.publicUrl) : null
  return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : null
}
