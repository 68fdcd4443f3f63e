import type { ContentFlags, LayerTargets } from '../../../hooks/editorStore/consoleRecords.ts'
import type { Layer } from '../../../layers/layer.ts'
import { stripLayerAnimations } from '../../../layers/layerAnimations.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import type { CanvasIntent } from '../../../model/canvasFormats.ts'

export const contentFlagNames = ['showOverlays', 'showBackgrounds', 'showAnimations'] as const
export const allContent: ContentFlags = { showBackgrounds: true, showOverlays: true, showAnimations: true }
export const stageContent: ContentFlags = { showBackgrounds: false, showOverlays: true, showAnimations: false }
/** Null takes a flag away. */
export type ContentChange = { [Name in keyof ContentFlags]?: boolean | null }

/**
 * What a screen shows. The last of `wishes` has the last word, but none turns on what the screen itself has off: a
 * keyer must never get a background.
 */
export function resolveContentFlags(
  own: Partial<ContentFlags>,
  intent: CanvasIntent | null,
  wishes: readonly (LayerTargets | null | undefined)[] = [],
): ContentFlags {
  const usual = intent === 'stage' ? stageContent : allContent
  const wanted: Partial<ContentFlags> = {}
  for (const targets of wishes)
    Object.assign(wanted, intent === 'stage' ? null : targets?.['all'], intent && targets?.[intent])
  const flag = (name: keyof ContentFlags) => own[name] !== false && (wanted[name] ?? own[name] ?? usual[name])
  return {
    showBackgrounds: flag('showBackgrounds'),
    showOverlays: flag('showOverlays'),
    showAnimations: flag('showAnimations'),
  }
}

export function withContentChange<Flags extends Partial<ContentFlags>>(flags: Flags, change: ContentChange): Flags {
  const changed: Partial<ContentFlags> = { ...flags }
  for (const name of contentFlagNames) {
    const value = change[name]
    if (value === null) delete changed[name]
    else if (value !== undefined) changed[name] = value
  }
  return changed as Flags
}

const stilled = (layers: readonly Layer[]): Layer[] =>
  stripLayerAnimations(layers).map(({ textBuild: _own, ...layer }) => layer as Layer)

export function applyDestinationLayerVisibility(state: SlideRenderState, content: ContentFlags): SlideRenderState {
  let shown = state
  if (!content.showBackgrounds)
    shown = { ...shown, layers: shown.layers.filter(({ tier }) => tier !== 'background'), backgroundEnabled: false }
  if (!content.showOverlays) {
    const { overlayLayers: _layers, overlayMotion: _motion, overlayTextBuild: _in, overlayLeave: _out, ...rest } = shown
    shown = { ...rest, layers: rest.layers.filter(({ tier }) => tier !== 'overlay') }
  }
  if (!content.showAnimations) {
    const { textBuild: _build, overlayTextBuild: _in, overlayLeave: _out, overlayLayers, ...rest } = shown
    shown = { ...rest, layers: stilled(rest.layers), ...(overlayLayers && { overlayLayers: stilled(overlayLayers) }) }
  }
  return shown
}
