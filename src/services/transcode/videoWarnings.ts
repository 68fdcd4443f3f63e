import type { Layer } from '../../layers/layer.ts'
import { visitMediaSpots } from '../../model/mediaSpots.ts'

/** Begins "<tag>: slide <id> variant <key> layer <id> — …", said of a clip that phones may not be able to play. */
export const VIDEO_WARNING_TAG = 'video-not-delivered'
const warningForm = new RegExp(`^${VIDEO_WARNING_TAG}: slide (\\S+) variant (\\S+) layer (\\S+) `)

interface WarnedContent {
  warnings?: string[]
  slides: readonly { id: string; variants: Record<string, { layers: readonly Layer[] }> }[]
}

export function isPublicAndPlayable(src = ''): boolean {
  return /^https?:/i.test(src) && URL.canParse(src) && /\.(mp4|m4v|mov|webm)$/i.test(new URL(src).pathname)
}

function isResolved(warning: string, { slides }: WarnedContent): boolean {
  const [, slideId, key = '', layerId] = warningForm.exec(warning) ?? []
  const layer = slides.find(({ id }) => id === slideId)?.variants[key]?.layers?.find(({ id }) => id === layerId)
  const sources: (string | undefined)[] = []
  if (layer) visitMediaSpots(layer, ({ src }, { kind }) => kind === 'video' && sources.push(src))
  return sources.length > 0 && sources.every((src) => isPublicAndPlayable(src))
}

/** Without the warnings of layers whose clips have all been delivered; the same object when there is none such. */
export function reconcileVideoWarnings<Content extends WarnedContent>(content: Content): Content {
  const warnings = content.warnings?.filter((warning) => !isResolved(warning, content))
  return warnings?.length === content.warnings?.length ? content : { ...content, warnings }
}
