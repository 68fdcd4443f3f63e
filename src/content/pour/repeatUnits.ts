import type { Layer } from '../../layers/layer.ts'
import { createLayerTree } from '../../layers/layerTree.ts'
import { generateUuid } from '../../model/ids.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import { bindingOf } from './pourItem.ts'
import { unitCountKeys, type PourFields } from './pourItems.ts'

/** Frames of these roles hold what a template repeats, such as the teams of a scoreboard. */
export const gridRoles = { container: 'grid', unit: 'grid-unit' }
const maxUnits = 100

/** 0 when the fields leave it to the template. */
export const unitCountOf = (fields: PourFields): number =>
  Math.min(maxUnits, unitCountKeys.map((key) => Number(fields[key])).find((count) => count > 0) ?? 0)

function renumberUnitLayer(layer: Layer, from: number, to: number): Layer {
  if (from === to) return layer
  const [old, next] = [String(from), String(to)]
  const renumbered = { ...layer, name: layer.name.replace(new RegExp(`\\b${old}\\b`), next) }
  if (layer.role) renumbered.role = layer.role.replace(/\d+$/, next)
  if (!layer.text) return renumbered
  const binding = bindingOf(layer)
  const template =
    binding?.template === old ? next : binding?.template.replace(new RegExp(`rank${old}\\b`), `rank${to}`)
  const content = layer.text.content === old ? next : layer.text.content
  return { ...renumbered, text: { ...layer.text, content, ...(binding && { dataBinding: { ...binding, template } }) } }
}

/** A unit's frame first, then what lies in it. */
type Unit = [frame: Layer, ...content: Layer[]]
function copyUnit(unit: Unit, x: number, y: number): Unit {
  const ids = new Map(unit.map(({ id }) => [id, generateUuid()]))
  const [frame, ...content] = remapLayerIds(structuredClone(unit), ids)
  return [{ ...frame!, x, y }, ...content]
}

/** Units that would reach over the container's sides get narrower, with all that lies in them. */
function centreRow(units: readonly Unit[], stepX: number, container: Layer): Unit[] {
  const [first] = units[0]!
  const rowWidth = Math.abs(stepX) * (units.length - 1) + first.width
  const scale = Math.min(1, container.width / rowWidth)
  const left = Math.round((container.width - rowWidth * scale) / 2)
  const narrow = (layer: Layer, x: number) => ({ ...layer, x: Math.round(x), width: Math.round(layer.width * scale) })
  return units.map(([frame, ...content]) => [
    narrow(frame, left + (frame.x - first.x) * scale),
    ...content.map((layer) => narrow(layer, layer.x * scale)),
  ])
}

export function resizeRepeatUnits(layers: Layer[], wanted: number): { layers: Layer[]; units: number } {
  const container = layers.find(({ type, role }) => type === 'frame' && role === gridRoles.container)
  const tree = createLayerTree(layers)
  const frames = container ? tree.childrenOf(container.id).filter(({ role }) => role === gridRoles.unit) : []
  const count = Math.round(wanted)
  const [first, second] = frames
  if (!container || !first || !(count > 0) || count === frames.length) return { layers, units: frames.length }
  const existing = frames.map((frame): Unit => [frame, ...tree.descendantsOf([frame.id])])
  const step = second ? { x: second.x - first.x, y: second.y - first.y } : { x: first.width, y: 0 }
  const last = existing.at(-1)!
  const numbered = Array.from({ length: count }, (_, at) => {
    const beyond = at - existing.length + 1
    const [frame, ...content] = existing[at] ?? copyUnit(last, last[0].x + beyond * step.x, last[0].y + beyond * step.y)
    const unit = [{ ...frame, zIndex: at }, ...content]
    return unit.map((layer) => renumberUnitLayer(layer, Math.min(at + 1, existing.length), at + 1)) as Unit
  })
  const isOneRow = step.x !== 0 && numbered.every(([frame]) => frame.y === first.y)
  const units = isOneRow ? centreRow(numbered, step.x, container) : numbered
  const old = new Set(existing.flat())
  const resized = layers.flatMap((layer) =>
    layer === container ? [layer, ...units.flat()] : old.has(layer) ? [] : layer,
  )
  return { layers: resized, units: count }
}
