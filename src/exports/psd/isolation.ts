import { createShapeLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { compositableMasks } from '../../layers/layerMasks.ts'
import type { LayerTree } from '../../layers/layerTree.ts'
import type { Size } from '../../layers/mask.ts'
import { holdersOf, showingOnly } from '../../services/proPresenter/design/convertDesign.ts'

export const isHolder = ({ type }: Layer): boolean => type === 'group' || type === 'frame'

/** Masks that other layers' shapes give a group stay a mask in the file; all others go into the pixels. */
export function keepsMask(layer: Layer, tree: LayerTree): boolean {
  const masks = layer.type === 'group' ? compositableMasks(layer) : []
  const isInFrame = holdersOf(layer, tree).some(({ type }) => type === 'frame')
  return masks.length > 0 && masks.every(({ shapeSource }) => shapeSource) && !isInFrame
}

/** Its record says these: in the pixels they would count twice. */
const plainly = (layer: Layer): Layer => ({ ...layer, visible: true, opacity: 1, blendMode: 'normal' })

/** Layers that nothing is placed by need not be built for a picture that doesn't show them. */
function withoutBystanders(layers: Layer[], tree: LayerTree): Layer[] {
  if (layers.some(({ anchor }) => anchor)) return layers
  const sourceIds = new Set(layers.flatMap(({ masks = [] }) => masks.map((mask) => mask.shapeSource?.layerId)))
  const isNeeded = (layer: Layer) =>
    layer.opacity > 0 ||
    sourceIds.has(layer.id) ||
    isHolder(layer) ||
    holdersOf(layer, tree).some(({ type }) => type === 'frame')
  return layers.filter(isNeeded)
}

/** The slide with only this form of one of its layers to be seen, and `inside` of what that holds. */
export function isolate(tree: LayerTree, form: Layer, inside: readonly Layer[] = []): Layer[] | null {
  const parent = tree.parentOf(form)
  const own = plainly(parent && !isHolder(parent) ? { ...form, parentId: undefined } : form)
  const holders = new Set(holdersOf(own, tree))
  const layers = [...tree.byId.values()].map((layer) => {
    if (layer.id === form.id) return own
    if (layer.isMaskSourceFor?.length && !inside.includes(layer)) return { ...layer, visible: false }
    if (!holders.has(layer)) return layer
    return { ...plainly(layer), effects: undefined, ...(keepsMask(layer, tree) && { masks: [] }) }
  })
  const shown = showingOnly(layers, (layer) => layer === own || inside.includes(layer))
  return shown && withoutBystanders(shown, tree)
}

/** A white sheet in the group's place: what its masks leave of it is the mask. */
export function maskSheet(tree: LayerTree, group: Layer, size: Size): Layer[] {
  const sheet = { ...createShapeLayer(0, 0, 'rect', [], '#ffffff'), ...size, masks: group.masks }
  const sources = compositableMasks(group).flatMap(({ shapeSource }) => tree.byId.get(shapeSource!.layerId) ?? [])
  return [sheet, ...sources.map((source) => ({ ...source, parentId: undefined, visible: false }))]
}
