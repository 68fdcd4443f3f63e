import type { ResolverContext } from '../fills/resolveValue.ts'
import type { Layer } from '../layers/layer.ts'
import { resolveFillMediaUrl } from '../renderer/fills/mediaAddress.ts'
import {
  desktopVideoStillExtractor,
  withVideoPosterStills,
  type PosterStillDeps,
} from '../services/transcode/videoPosterStills.ts'
import { previewPorts } from './previewPorts.ts'

/** Finds clips where the engine does; without a project given, in the open one. Null without the host. */
export function storeVideoPosterStillDeps(projectPath?: string, values?: ResolverContext): PosterStillDeps | null {
  const extractStill = desktopVideoStillExtractor()
  const resolver = values ?? previewPorts.buildResolverContextFromStore()
  const resolving = { resolver, resolveScope: undefined, sourceProjectPath: projectPath || null }
  return extractStill && { extractStill, resolveSrc: (video) => resolveFillMediaUrl(resolving, video) }
}

/** A picture of a slide needs no decoder of its own, and shows the same moment of a clip whatever is playing. */
export async function withPosterStills(layers: readonly Layer[], projectPath?: string, values?: ResolverContext) {
  const deps = storeVideoPosterStillDeps(projectPath, values)
  if (!deps) return layers
  // A still would lose what is keyed out or seen through, and a generated background draws itself.
  const resolveSrc: PosterStillDeps['resolveSrc'] = async (video) => {
    const src = video.chromaKey || video.source ? null : await deps.resolveSrc(video)
    return /\.webm$/i.test(src ?? '') ? null : src
  }
  return withVideoPosterStills(layers, { ...deps, resolveSrc })
}
