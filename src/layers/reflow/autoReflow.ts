import type { Layer } from '../layer.ts'
import { createLayerTree } from '../layerTree.ts'
import type { Size } from '../mask.ts'
import { scaleTextStyle } from '../scaleContent.ts'
import { findBlocks, reflowBlocks } from './reflowBlocks.ts'
import { reflowUnitsOf } from './reflowUnits.ts'

export interface ReflowSettings {
  autoReflow: boolean
  /** "fit": no larger than the old canvas fits into the new one. "fill": as large as there is room for. */
  scaleMode: 'fit' | 'fill'
  /** Percent of the canvas at each edge. */
  safeArea: Record<'top' | 'right' | 'bottom' | 'left', number>
  textBehavior: 'scale' | 'none'
  minFontScale: number
  maxFontScale: number
  /** "cover": what filled the old canvas fills the new one. */
  fullCanvasMode: 'cover' | 'fit'
}
export const DEFAULT_REFLOW_SETTINGS: Readonly<ReflowSettings> = {
  autoReflow: true,
  scaleMode: 'fit',
  safeArea: { top: 5, right: 5, bottom: 5, left: 5 },
  textBehavior: 'scale',
  minFontScale: 0.5,
  maxFontScale: 1.5,
  fullCanvasMode: 'cover',
}

function withFontBounds(
  before: Layer,
  after: Layer,
  { textBehavior, minFontScale, maxFontScale }: ReflowSettings,
): Layer {
  if (!before.text?.fontSize) return after
  const scale = after.text!.fontSize / before.text.fontSize
  const wanted = textBehavior === 'none' ? 1 : Math.min(maxFontScale, Math.max(minFontScale, scale))
  return wanted === scale ? after : { ...after, text: scaleTextStyle(before.text, wanted) }
}

/** A design in another shape without any question: what belongs together moves and scales as one. */
export function autoReflowLayers(
  layers: readonly Layer[],
  from: Size,
  to: Size,
  given: Partial<ReflowSettings> = {},
): Layer[] {
  const settings = { ...DEFAULT_REFLOW_SETTINGS, ...given }
  if (!settings.autoReflow) return structuredClone([...layers])
  return reflowBlocks(layers, from, to, settings).map((layer, at) => withFontBounds(layers[at]!, layer, settings))
}

export function collectGroupDescendants(layers: readonly Layer[]): Map<string, string[]> {
  const tree = createLayerTree(layers)
  const groups = layers
    .filter(({ type }) => type === 'group')
    .map(({ id }) => [id, tree.descendantsOf([id]).map((layer) => layer.id)] as const)
  return new Map(groups.filter(([, ids]) => ids.length))
}

/** Texts that are read as one, from top to bottom, by the first of them. */
export function findTextStacks(layers: readonly Layer[], width: number, height: number): Map<string, string[]> {
  const texts = layers.filter(({ type, visible }) => type === 'text' && visible !== false)
  const stacks = findBlocks(reflowUnitsOf(texts, { width, height }), { width, height }).filter(
    ({ length }) => length > 1,
  )
  return new Map(
    stacks
      .map((stack) => stack.sort((a, b) => a.box.y - b.box.y).map(({ root }) => root.id))
      .map((ids) => [ids[0]!, ids]),
  )
}

/** Only these layers, and all of them as one. */
export function reflowBlock(
  memberIds: readonly string[],
  layers: readonly Layer[],
  from: Size,
  to: Size,
  settings?: Partial<ReflowSettings>,
): Map<string, Layer> {
  const holder = { id: ' block', type: 'group' } as Layer
  const members = layers.filter(({ id, type }) => memberIds.includes(id) && type !== 'group')
  const isInside = ({ parentId }: Layer) => members.some(({ id }) => id === parentId)
  const placed = autoReflowLayers(
    [holder, ...members.map((layer) => (isInside(layer) ? layer : { ...layer, parentId: holder.id }))],
    from,
    to,
    settings,
  )
  return new Map(
    members.map(({ id, parentId }, at) => {
      const { parentId: _held, ...layer } = placed[at + 1]!
      return [id, { ...layer, ...(parentId && { parentId }) }]
    }),
  )
}
export function reflowGroupBlock(
  groupId: string,
  descendantIds: readonly string[],
  ...rest: [layers: readonly Layer[], from: Size, to: Size, settings?: Partial<ReflowSettings>]
): Map<string, Layer> {
  const groups = rest[0].filter(({ id, type }) => type === 'group' && (id === groupId || descendantIds.includes(id)))
  return new Map([
    ...groups.map((group) => [group.id, structuredClone(group)] as const),
    ...reflowBlock(descendantIds, ...rest),
  ])
}
