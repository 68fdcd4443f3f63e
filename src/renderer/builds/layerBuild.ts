import type { Layer } from '../../layers/layer.ts'
import type { ResolvedTextBuild, TextBuildRequest } from '../../motion/resolved.ts'
import { resolveTextBuild, textBuildRequestFor } from '../../motion/resolveTextBuild.ts'
import type { BuildContext } from '../engine/types.ts'

export interface LayerBuild {
  request: TextBuildRequest
  /** The text's own, which goes before that of its slide. */
  own?: ResolvedTextBuild
}

/** The build that a text plays in this pass; null when it only stands there. */
export function textBuildOf(
  { textBuildRequest }: Pick<BuildContext, 'textBuildRequest'>,
  layer: Layer,
): LayerBuild | null {
  if (textBuildRequest === undefined || layer.type !== 'text') return null
  if (!layer.textBuild?.type) return textBuildRequest && { request: textBuildRequest }
  const own = resolveTextBuild({ variant: layer })
  const request = textBuildRequestFor(own)
  return request && { request, own }
}

/** Two builds with the same key need the same pieces. */
export const settleKeyOf = ({ granularity, pivot = '', mask = '', maskX }: TextBuildRequest): string =>
  `${granularity}|${pivot}|${mask}${maskX ? 'x' : ''}`
