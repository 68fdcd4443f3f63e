import { revealedLines } from '../../layers/buildSteps.ts'
import { followedValues } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { getMaskDependencyKey, RENDER_HASH_IGNORED_KEYS, stableLayerSignature } from '../../layers/signatures.ts'
import { isStyledUnitBuildsEnabled } from '../builds/styledUnitSwitch.ts'
import { settleKeyOf, textBuildOf } from '../builds/layerBuild.ts'
import { mediaKeyOf, paintFills } from '../engine/mediaContinuity.ts'
import { slideRenderStamp } from '../engine/slideRenders.ts'
import type { BuildContext } from '../engine/types.ts'
import { digest } from '../hash.ts'
import { fontGeneration } from '../../services/fonts/fontRegistry.ts'
import { contentDigest } from '../layerDigests.ts'
import { rendererPorts } from '../ports.ts'
import { boundValueParts } from '../resolvedValues.ts'

const showsLiveInput = (layer: Layer) => paintFills(layer).some((fill) => mediaKeyOf(fill)?.startsWith('live'))

function frameParts(ctx: BuildContext, frame: Layer): string[] {
  const size = ctx.effectiveSizes.get(frame.id)
  const parts = size ? ['eff', String(size.w), String(size.h)] : []
  const seen = new Set([frame.id])
  const queue = [...ctx.tree.childrenOf(frame.id)]
  for (let child = queue.shift(); child; child = queue.shift()) {
    if (seen.has(child.id)) continue
    seen.add(child.id)
    const shown = !ctx.editingLayerIds.has(child.id)
    parts.push('fc', digest(stableLayerSignature(child, RENDER_HASH_IGNORED_KEYS)), String(shown))
    parts.push(...contentParts(ctx, child), ...mediaParts(child), ...getMaskDependencyKey(child, ctx.tree))
    queue.push(...ctx.tree.childrenOf(child.id))
  }
  return parts
}

function contentParts(ctx: BuildContext, layer: Layer): string[] {
  const bound = boundValueParts(layer, ctx.resolver, ctx.resolveScope)
  if (!layer.text) return bound
  const build = textBuildOf(ctx, layer)
  const pieces = build && ['tb', settleKeyOf(build.request), isStyledUnitBuildsEnabled()]
  const lines = revealedLines(layer, ctx.buildStep)
  const reveal = lines === null ? [] : ['reveal', lines]
  return [...bound, 'fgen', fontGeneration(), ...reveal, ...(pieces ?? [])].map((part) => String(part ?? ''))
}

const mediaParts = (layer: Layer): string[] => [
  showsLiveInput(layer) ? `lir${rendererPorts.liveInputs.revision()}` : '',
  slideRenderStamp([layer]),
]

function valueParts({ resolver, tree }: BuildContext, layer: Layer): string[] {
  const inside = layer.type === 'frame' ? tree.descendantsOf([layer.id]) : []
  const { activeLanguage = '', primaryLanguage = '' } = resolver
  return [activeLanguage, primaryLanguage, followedValues([layer, ...inside], resolver)]
}

/** A layer is rebuilt when this changes. Moving, turning or fading it does not change it. */
export function computeStructuralHash(ctx: BuildContext, layer: Layer): string {
  return [
    contentDigest(layer),
    ...contentParts(ctx, layer),
    ...(layer.type === 'frame' ? frameParts(ctx, layer) : []),
    ...mediaParts(layer),
    ...valueParts(ctx, layer),
    // Painted textures fit one resolution only.
    `@${ctx.scale.toFixed(3)}${ctx.fullResolution ? '' : 'proxy'}`,
    ...getMaskDependencyKey(layer, ctx.tree),
  ].join('|')
}
