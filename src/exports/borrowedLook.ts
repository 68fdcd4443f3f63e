import { followedValues } from '../fills/resolveValue.ts'
import type { Layer } from '../layers/layer.ts'
import { previewPorts } from '../previews/previewPorts.ts'
import { collectTextFontFaces } from '../renderer/text/textFaces.ts'
import { ensureFontReady } from '../services/fonts/fontReadiness.ts'

/**
 * What a picture owes to things outside its layers, as text: the swatches that they follow, and fonts that are missing
 * and have others in their place. Empty for most slides.
 */
export async function borrowedLook(layers: readonly Layer[]): Promise<string> {
  const faces = layers.flatMap(collectTextFontFaces)
  const missing = await Promise.all(
    faces.map(async ({ family, weight, style }) => ((await ensureFontReady(family, weight, style)) ? '' : family)),
  )
  return (
    followedValues(layers, previewPorts.buildResolverContextFromStore()) +
    Array.from(new Set(missing)).toSorted().join('|')
  )
}
