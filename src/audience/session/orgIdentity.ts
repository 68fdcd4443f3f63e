import { churchNameOf } from '../../hooks/providers/takeawayProvider.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { rasterizeLogoToPng } from '../../previews/rasterize.ts'
import { getAuthState } from '../../services/account/accountSession.ts'
import { getValidBearerToken } from '../../services/account/index.ts'
import { getOrgBackend } from '../../services/account/orgBackend.ts'
import { swatchIdOfEntry } from '../../services/brands/brandKit.ts'
import {
  putOrgIdentity,
  putToPresignedUrl,
  requestOrgIdentityLogoUploadUrl,
  type ServiceAccess,
} from '../../services/orvane/client/index.ts'
import { hashOfBytes } from '../../services/orvane/delivery/uploader.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { baseUrl } from './access.ts'

const { getState } = useEditorStore

async function nameOfOrg(): Promise<string> {
  const [orgId, accountToken] = [getAuthState()?.org?.orgId, await getValidBearerToken()]
  const found = orgId && accountToken ? await (await getOrgBackend())?.getOrg(accountToken, orgId) : undefined
  return found?.ok ? found.value.org.name : churchNameOf(getState())
}

function lookOfBrand() {
  const { brandSnapshots, activeBrandId } = getState()
  const brand = brandSnapshots.find(({ brandId }) => brandId === activeBrandId)
  const { logos = {}, colors } = brand?.brandMeta?.kit ?? {}
  const valueOf = (entry: Parameters<typeof swatchIdOfEntry>[0]) =>
    brand?.swatches[swatchIdOfEntry(entry) ?? '']?.value as unknown
  const color = valueOf(colors?.primary)
  const logo = valueOf(logos.primary ?? Object.values(logos)[0]) as { assetHash?: string } | undefined
  return { brandPath: brand?.brandPath, logoHash: logo?.assetHash, ...(typeof color === 'string' && { color }) }
}

async function sendLogo(access: ServiceAccess, brandPath: string, logoHash: string): Promise<string | undefined> {
  const logo = await getAssetServiceForProjectPath(brandPath)?.getAssetBlob(logoHash)
  if (!logo) return undefined
  const png = await rasterizeLogoToPng(logo, logo.type)
  const hash = await hashOfBytes(await png.arrayBuffer())
  const { uploadUrl, publicUrl } = await requestOrgIdentityLogoUploadUrl(access, { hash, bytes: png.size })
  if (uploadUrl) await putToPresignedUrl(uploadUrl, png)
  return publicUrl
}

let sent = ''
/** Paired screens greet with the church's name, its logo and its colour. Without a brand the service keeps the look it has. */
export async function syncActiveOrgIdentity(): Promise<void> {
  // Without `refresh`: a refusal would lead to the next exchange, and that one here again.
  const access = { baseUrl: baseUrl(), token: getState().ovToken }
  const name = await nameOfOrg()
  const { brandPath, logoHash, ...look } = lookOfBrand()
  const identity = JSON.stringify([access.baseUrl, getState().ovTokenUser?.id, name, look, logoHash])
  if (!access.token || !name || identity === sent) return
  const logoUrl = brandPath && logoHash && (await sendLogo(access, brandPath, logoHash))
  await putOrgIdentity(access, { name, ...look, ...(logoUrl && { logoUrl }) })
  sent = identity
}
