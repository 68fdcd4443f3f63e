import type { Point } from '../fills/fill.ts'
import type { Swatch } from '../fills/swatchRef.ts'
import { generateUuid } from '../model/ids.ts'
import { remapLayerIds } from '../model/layerIds.ts'
import { layerBox } from '../geometry/transform.ts'
import { createLayerTree } from './layerTree.ts'
import type { FrameRecord, GroupRecord, Layer } from './layer.ts'
import type { Size } from './mask.ts'
import { scaleCrop, scaleImageFillTransforms, scaleStructuredText } from './scaleContent.ts'

/** What a component swatch holds. Of a frame the first child is the frame itself; of a group there are only its children. */
export interface ComponentValue extends Size {
  version: number
  children: Layer[]
}
export interface ComponentDefinition extends ComponentValue {
  id: string
  name: string
}

export const componentOf = (swatch: Swatch | null | undefined): ComponentDefinition | null => {
  const value = swatch?.kind === 'component' ? (swatch.value as Partial<ComponentValue> | null) : null
  if (!swatch || !Array.isArray(value?.children)) return null
  const { width = 0, height = 0, version = 1, children } = value
  return { id: swatch.id, name: swatch.name, width, height, version, children }
}

/** The frame that holds everything else; null for a component made from a group. */
export function componentFrame({ children: [first, ...others] }: Pick<ComponentValue, 'children'>): Layer | null {
  return first?.type === 'frame' && others.every((child) => child.parentId === first.id) ? first : null
}
const contentOf = (component: Pick<ComponentValue, 'children'>): Layer[] =>
  componentFrame(component) ? component.children.slice(1) : component.children

export type ComponentSpace = 'frame-local' | 'canvas-absolute'

/** A new layer from a component's child. In a group it is placed on the canvas, from the group's corner. */
export function instantiateComponentChild(
  child: Layer,
  parentId: string,
  origin: Point,
  zIndex: number,
  space: ComponentSpace,
): Layer {
  const copy: Layer = { ...structuredClone(child), id: generateUuid(), parentId, zIndex }
  return space === 'frame-local' ? copy : { ...copy, x: child.x + origin.x, y: child.y + origin.y }
}

/** New layers whose masks and anchors point at each other, no longer at the component's own. */
function instantiateContent(
  component: ComponentValue,
  instance: Layer,
  idOf: (child: Layer) => string = generateUuid,
): Layer[] {
  const content = contentOf(component)
  const space = instance.type === 'frame' ? 'frame-local' : 'canvas-absolute'
  const copies = content.map((child, index) => ({
    ...instantiateComponentChild(child, instance.id, layerBox(instance), (instance.zIndex ?? 0) + 1 + index, space),
    id: idOf(child),
  }))
  return remapLayerIds(copies, new Map(content.map((child, index) => [child.id, copies[index]!.id])))
}

/** A component as new layers: the root first, then what it holds. It shrinks where the space is too small for it. */
export function instantiateComponentSwatch(
  component: ComponentDefinition,
  space: Size,
  { origin }: { origin?: Point } = {},
): Layer[] {
  const { id, name, width, height } = component
  const fit = Math.min(1, space.width / (width || 1), space.height / (height || 1))
  const place = origin ?? { x: (space.width - width * fit) / 2, y: (space.height - height * fit) / 2 }
  const frame = componentFrame(component)
  const common = { id: generateUuid(), rotation: 0, visible: true, opacity: 1, locked: false, zIndex: 0 }
  const box = { name, x: place.x / fit, y: place.y / fit, width, height }
  const root: Layer = frame
    ? {
        ...structuredClone(frame),
        ...common,
        ...box,
        frame: { ...structuredClone(frame.frame!), componentSwatchId: id },
      }
    : { ...common, ...box, type: 'group', group: { componentSwatchId: id } }
  delete root.parentId
  const layers = [root, ...instantiateContent(component, root)]
  return fit === 1 ? layers : scaleLayers(layers, { scaleX: fit, scaleY: fit })
}

const isHolder = ({ type }: Layer) => type === 'group' || type === 'frame'

/** Why a group or frame can't become a component; null when it can. */
export function componentRefusal(source: Layer, children: readonly Layer[]): string | null {
  if (!isHolder(source)) return 'Select a group or a frame to make a component.'
  if (source.frame?.repeater) return `"${source.name}" repeats a component itself, so it can't become one.`
  if (!children.length) return `"${source.name}" is empty. A component needs at least one layer.`
  const nested = children.find(isHolder)
  return nested ? `"${nested.name}" lies inside "${source.name}". A component can't contain groups or frames.` : null
}

/** What a selected group or frame holds, counted from its corner. */
export function captureComponent(source: Layer, children: readonly Layer[]): Omit<ComponentValue, 'version'> {
  const { width, height } = source
  const { x, y } = layerBox(source)
  const ordered = children.toSorted((a, b) => a.zIndex - b.zIndex)
  if (source.type === 'frame') {
    const { parentId: _parent, anchor: _anchor, ...frame } = structuredClone(source)
    const { componentSwatchId: _link, ...record } = frame.frame ?? ({} as FrameRecord)
    return {
      width,
      height,
      children: [{ ...frame, x: 0, y: 0, frame: record as FrameRecord }, ...structuredClone(ordered)],
    }
  }
  const local = structuredClone(ordered).map(({ parentId: _parent, ...child }) => ({
    ...child,
    x: child.x - x,
    y: child.y - y,
  }))
  return { width, height, children: local }
}

/** The link is all that makes a group or frame an instance. */
export function linkToComponent(layer: Layer, componentSwatchId: string): Partial<Layer> {
  if (layer.type === 'frame') return { frame: { ...layer.frame, componentSwatchId } as FrameRecord }
  return { group: { ...layer.group, componentSwatchId } as GroupRecord }
}
export const componentIdOf = (layer: Layer): string | null => {
  if (layer.type === 'group') return layer.group?.componentSwatchId ?? null
  return layer.type === 'frame' && !layer.frame?.repeater ? (layer.frame?.componentSwatchId ?? null) : null
}

function refreshInstance(instance: Layer, root: Layer | null, id: string): Layer {
  if (!root || instance.type !== 'frame') return instance
  const { fills: _fills, masks: _masks, effects: _effects, ...kept } = instance
  const { fills, masks, effects, frame } = structuredClone(root)
  const look = { ...(fills && { fills }), ...(masks && { masks }), ...(effects && { effects }) }
  return { ...kept, ...look, frame: { ...frame, componentSwatchId: id } as FrameRecord }
}

/** Ids of rebuilt layers, by instance and component layer: the variants of a slide know a layer by the same id. */
export type RebuiltIds = Map<string, string>

/**
 * An instance that was made smaller or larger as a whole stays so. One of another shape than the component now or before
 * was given more room, and its content keeps its size.
 */
function scaleOf(instance: Layer, sizes: readonly Size[]): number {
  const scales = sizes.map(({ width, height }) => [instance.width / width, instance.height / height] as const)
  return scales.find(([x, y]) => x && Math.abs(x / y - 1) < 0.01)?.[0] ?? 1
}

/** Builds every instance of a component anew, in its place. `former`: how large the component was until now. */
export function refreshComponentInstances(
  layers: Layer[],
  component: ComponentDefinition,
  { rebuiltIds = new Map<string, string>(), former }: { rebuiltIds?: RebuiltIds; former?: Size } = {},
): { layers: Layer[]; changed: number } {
  const instances = new Set(layers.filter((layer) => componentIdOf(layer) === component.id).map((layer) => layer.id))
  if (!instances.size) return { layers, changed: 0 }
  const sizes = former ? [component, former] : [component]
  const tree = createLayerTree(layers)
  // With what was put into groups there: it would lie on the slide without its holder.
  const replaced = new Set(tree.descendantsOf([...instances]))
  const idOf = (instance: Layer) => (child: Layer) => {
    // In the instance that the component was taken from, its layers are these themselves.
    const own = tree.byId.get(child.id)
    if (own && tree.parentOf(own)?.id === instance.id) return child.id
    const key = `${instance.id}/${child.id}`
    if (!rebuiltIds.has(key)) rebuiltIds.set(key, generateUuid())
    return rebuiltIds.get(key)!
  }
  const next = layers.flatMap((layer) => {
    if (replaced.has(layer)) return []
    if (!instances.has(layer.id)) return [layer]
    const scale = scaleOf(layer, sizes)
    const children =
      scale === 1 ? component.children : scaleLayers(component.children, { scaleX: scale, scaleY: scale })
    const sized = { ...component, children }
    const instance = refreshInstance(layer, componentFrame(sized), component.id)
    return [instance, ...instantiateContent(sized, instance, idOf(instance))]
  })
  return { layers: next, changed: instances.size }
}

const scaled = (value: unknown, factor: number) => (typeof value === 'number' ? value * factor : value)
type Sized = Record<string, unknown>

/** Copies in another size: boxes, pictures, letters, strokes and shadows. */
export function scaleLayers(layers: readonly Layer[], { scaleX, scaleY }: { scaleX: number; scaleY: number }): Layer[] {
  return layers.map((layer) => {
    const copy: Layer = {
      ...scaleImageFillTransforms(layer, scaleX, scaleY),
      ...scaleCrop(layer, scaleX, scaleY),
      x: layer.x * scaleX,
      y: layer.y * scaleY,
      width: layer.width * scaleX,
      height: layer.height * scaleY,
    }
    if (layer.pivotOverride)
      copy.pivotOverride = { x: layer.pivotOverride.x * scaleX, y: layer.pivotOverride.y * scaleY }
    if (typeof layer.frame?.cornerRadius === 'number')
      copy.frame = { ...layer.frame, cornerRadius: layer.frame.cornerRadius * scaleX }
    if (layer.text) {
      const { fontSize, fittedFontSize, letterSpacing, strokes, structuredText } = layer.text
      const size = (pixels: number) => Math.max(1, Math.round(pixels * scaleX))
      copy.text = {
        ...copy.text!,
        ...(typeof fontSize === 'number' && { fontSize: size(fontSize) }),
        ...(typeof fittedFontSize === 'number' && { fittedFontSize: size(fittedFontSize) }),
        ...(structuredText && { structuredText: scaleStructuredText(structuredText, scaleX) }),
        ...(typeof letterSpacing === 'number' && { letterSpacing: letterSpacing * scaleX }),
        ...(strokes && { strokes: strokes.map((stroke) => ({ ...stroke, width: (stroke.width ?? 0) * scaleX })) }),
      }
    }
    const shadows = layer.effects?.['shadows'] as Sized[] | undefined
    if (Array.isArray(shadows))
      copy.effects = {
        ...layer.effects,
        shadows: shadows.map((shadow) => ({
          ...shadow,
          blur: scaled(shadow['blur'] ?? 0, scaleX),
          distance: scaled(shadow['distance'] ?? 0, scaleX),
        })),
      }
    return copy
  })
}
