import { relayoutComponentGroup } from '../../content/components/question.ts'
import { isQuestionLayout } from '../../content/components/questionSlots.ts'

import { inferLayerRole } from '../../content/pour/inferRoles.ts'
import { resizeFrameChildren } from '../../geometry/frameResize.ts'
import { recomputeAnchorOffset, resolveLayerAnchors } from '../../layers/anchors.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { contentAtSize } from '../../layers/scaleContent.ts'
import { componentLayoutRect } from '../../layers/questionGroups.ts'
import { measureInkBounds } from '../../renderer/text/snugBox.ts'

export type LayerPatch = Partial<Layer>

const isLockedKey = (layer: Layer, key: string) => layer.locked || Boolean(layer.lockedProperties?.includes(key))

/** What a layer's locks let through. `mayUnlock` lets the lock itself be changed. */
export function withoutLockedKeys(layer: Layer, patch: LayerPatch, options: { mayUnlock: boolean }): LayerPatch {
  if (!layer.locked && !layer.lockedProperties?.length) return patch
  return Object.fromEntries(
    Object.entries(patch).filter(([key]) => (key === 'locked' && options.mayUnlock) || !isLockedKey(layer, key)),
  )
}

/** Styled words that belong to other text than the new one would be drawn in its place. */
function textPatch(layer: Layer, patch: LayerPatch): LayerPatch {
  const held = layer.text
  if (layer.type !== 'text' || !held?.structuredText || !patch.text || !('content' in patch.text)) return patch
  const { content, structuredText } = patch.text
  if (content === held.content || (structuredText && structuredText !== held.structuredText)) return patch
  const { structuredText: _stale, ...text } = { ...held, ...patch.text }
  return { ...patch, text: text as TextRecord }
}

/** A font chosen by hand no longer follows the swatch that the one before came from. */
function fontPatch({ text: held }: Layer, patch: LayerPatch): LayerPatch {
  const { text } = patch
  if (!held?.fontFamilyRef || text?.fontFamilyRef !== held.fontFamilyRef || text.fontFamily === held.fontFamily)
    return patch
  const { fontFamilyRef: _ofTheOther, ...own } = text
  return { ...patch, text: own as TextRecord }
}

/** A frame that is given a size no longer follows its content on that side. */
function framePatch(layer: Layer, patch: LayerPatch): LayerPatch {
  if (layer.type !== 'frame' || !layer.frame || (!('width' in patch) && !('height' in patch))) return patch
  const fixes = (side: 'width' | 'height', flag: 'autoSizeX' | 'autoSizeY') =>
    side in patch && layer.frame![flag] && !(patch.frame && flag in patch.frame) ? { [flag]: false } : {}
  const frame = { ...layer.frame, ...patch.frame, ...fixes('width', 'autoSizeX'), ...fixes('height', 'autoSizeY') }
  return { ...patch, frame }
}

/** A picture is resized with its layer, unless the patch crops it. */
function picturePatch(layer: Layer, patch: LayerPatch): LayerPatch {
  const crops = 'cropOrigin' in patch || 'originalBounds' in patch
  if (crops || (!('width' in patch) && !('height' in patch))) return patch
  const { width = layer.width, height = layer.height } = patch
  return { ...contentAtSize(layer, { width, height }), ...patch }
}

/** A whole patch as it is to be merged: text, frame and picture rules first. */
export const completePatch = (layer: Layer, patch: LayerPatch): LayerPatch =>
  picturePatch(layer, framePatch(layer, fontPatch(layer, textPatch(layer, patch))))

export const changesTextBox = (patch: LayerPatch) => 'text' in patch || 'width' in patch || 'height' in patch

export function withInferredRole(layer: Layer, canvas: Size): Layer {
  const found = inferLayerRole(layer, canvas)
  const { inferredRole: _role, ...rest } = layer
  return { ...rest, ...(found.role && { inferredRole: found.role }), roleConfidence: found.confidence }
}

/** Moved followers keep their new distance; then everything that follows a layer takes its place. */
export function followAnchors(layers: Layer[], movedIds: ReadonlySet<string>): Layer[] {
  if (!layers.some((layer) => layer.anchor)) return layers
  const anchored = layers.map((layer) => {
    const anchor =
      layer.anchor && movedIds.has(layer.id) ? recomputeAnchorOffset(layer, layers, measureInkBounds) : null
    return anchor ? { ...layer, anchor } : layer
  })
  return resolveLayerAnchors(anchored, measureInkBounds)
}

export function withResizedFrame(layers: Layer[], before: Layer, after: Layer): Layer[] {
  if (before.type !== 'frame' || (before.width === after.width && before.height === after.height)) return layers
  return resizeFrameChildren(layers, before.id, before, after)
}

/** A question's parts are laid out anew when its layout or its box changes. */
export function withRelaidComponent(layers: Layer[], before: Layer, patch: LayerPatch, canvas: Size): Layer[] {
  if (!isQuestionLayout(before.group?.componentLayout)) return layers
  const layoutId = patch.group?.componentLayout
  const isNewLayout = layoutId !== undefined && layoutId !== before.group?.componentLayout
  const isNewBox = ['x', 'y', 'width', 'height'].some((key) => key in patch)
  if (!isNewLayout && !isNewBox) return layers
  const group = layers.find((layer) => layer.id === before.id)!
  const children = layers.filter((layer) => layer.parentId === before.id)
  const box = isNewLayout ? componentLayoutRect(layoutId, canvas) : group
  // From where it was, and in the layout that it had: the parts still lie there.
  const { x, y } = before
  const was = { ...group, x, y, group: { ...group.group, componentLayout: before.group.componentLayout } }
  const laid = relayoutComponentGroup(was, children, box, {
    canvas,
    ...(isNewLayout && { layoutId }),
  })
  const byId = new Map([laid.group, ...laid.children].map((layer) => [layer.id, layer]))
  const replaced = layers.map((layer) => byId.get(layer.id) ?? layer)
  const known = new Set(layers.map((layer) => layer.id))
  return [...replaced, ...laid.children.filter((layer) => !known.has(layer.id))]
}
