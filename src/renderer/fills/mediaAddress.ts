import type { MediaPlacement, MediaSource } from '../../fills/fill.ts'
import type { BuildContext } from '../engine/types.ts'
import { rendererPorts } from '../ports.ts'

type Resolving = Pick<BuildContext, 'resolver' | 'resolveScope' | 'sourceProjectPath'>

const address = /^(data:|blob:|hesk-asset:|https?:)/

/** Where a fill's picture or video is loaded from. A reference wins over the address stored beside it. */
export async function resolveFillMediaUrl(ctx: Resolving, media: MediaSource): Promise<string | null> {
  const { assetRef, assetHash, src } = media
  // A file of another project is looked for on the disk, further down.
  const value =
    assetRef && !('library' in assetRef) ? rendererPorts.values.resolve(assetRef, ctx.resolver, ctx.resolveScope) : null
  if (typeof value === 'string' && address.test(value)) return value
  const isLoadable = !!src && address.test(src)
  const reference = value ?? assetRef ?? (isLoadable || !(src || assetHash) ? null : { src, assetHash })
  const { slidePictures } = rendererPorts
  const url = reference ? await slidePictures.resolveMediaRef(reference, ctx.sourceProjectPath).catch(() => null) : null
  return url ?? (src || null)
}

/** A smaller picture does where it is fitted into its box; a placement in its own pixels would be off. */
export async function proxyAddress(
  ctx: Pick<BuildContext, 'fullResolution'>,
  url: string,
  { transform, position }: MediaPlacement,
): Promise<string> {
  const isFitted = !transform && !(position && Math.max(Math.abs(position.x), Math.abs(position.y)) > 1)
  if (ctx.fullResolution || !isFitted) return url
  return (await rendererPorts.slidePictures.proxyUrl(url).catch(() => null)) ?? url
}
