import type { Size } from '../layers/mask.ts'
import type { PicturedVariant } from '../model/contentFingerprints.ts'
import { withPosterStills } from './posterStills.ts'
import { previewPorts } from './previewPorts.ts'
import { displayPreviewSize, livePreviewTileSize, type StillKind } from './stillFiles.ts'
import { variantBackgroundEnabled } from './stillStamps.ts'

/** Of layers that show no other slide any more. */
export async function renderStill(
  variant: PicturedVariant & { languageCode?: string },
  kind: StillKind,
  options: {
    projectPath: string
    presentationBackgroundEnabled?: boolean
    canvasSize?: Size
    slide?: { primaryLanguage: string }
  },
): Promise<Blob> {
  const { backgroundColor, backgroundUrl, languageCode = options.slide?.primaryLanguage } = variant
  const canvasSize = options.canvasSize ?? variant.canvasSize
  return previewPorts.render({
    layers: await withPosterStills(structuredClone(variant.layers), options.projectPath),
    canvasSize,
    targetSize: kind === 'tile' ? livePreviewTileSize(canvasSize) : displayPreviewSize(canvasSize),
    backgroundEnabled: variantBackgroundEnabled(variant, options.presentationBackgroundEnabled),
    ...(backgroundColor && { backgroundColor }),
    ...(backgroundUrl && { backgroundUrl }),
    sourceProjectPath: options.projectPath,
    resolveScope: previewPorts.keptValues(),
    ...(languageCode && { languageCode }),
  })
}
