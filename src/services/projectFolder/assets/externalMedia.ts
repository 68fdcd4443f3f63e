import type { MediaSource } from '../../../fills/fill.ts'
import { toastService } from '../../app/toastService.ts'
import { decodeName } from './assetSources.ts'

const warned = new Set<string>()
let isUserTold = false

export const swatchIdOf = (media: MediaSource): string | undefined => {
  const ref = media.assetRef as { swatchId?: unknown } | undefined
  return typeof ref?.swatchId === 'string' && ref.swatchId ? ref.swatchId : undefined
}

/** Says, once, that a source stays in a file though its medium lies outside the project. */
export function warnExternalMedia(source: string, media: MediaSource): void {
  if (warned.has(source)) return
  warned.add(source)
  const name = decodeName(source.split('/').pop() ?? '').slice(0, 80)
  const keys = `assetHash ${media.assetHash || 'none'}, swatchId ${swatchIdOf(media) ?? 'none'}`
  console.warn(`[assetResolver] keeping the source of "${name}" (${keys}): its media lives outside this project`)
  if (isUserTold) return
  isUserTold = true
  toastService.warning(
    `"${name}" is stored outside this project — it still plays, but copy it in before sharing this project.`,
  )
}
