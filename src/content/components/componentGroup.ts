import type { Point } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import { scaleLayers } from '../../layers/components.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { generateUuid } from '../../model/ids.ts'
import { baseLayer } from '../layouts/defaultLayers.ts'
import { bindingOf, type DataBinding } from '../pour/pourItem.ts'

export interface LayoutHints {
  layoutId?: string | undefined
  formatId?: string | undefined
  canvas?: Size | undefined
}
/** A ready-made group of layers that live values drive. Its children are placed from its own corner. */
export interface InteractiveComponent {
  id: string
  name: string
  description: string
  icon: string
  version: number
  providerId: string
  category: 'interactive'
  componentRole: string
  size: Size
  children: Layer[]
  trivia?: Record<string, unknown>
  /** In place of `size` and `children`: laid out for the box that it gets. */
  fluid?: {
    pick(size: Size, hints: LayoutHints): string
    build(size: Size, layoutId: string): { size: Size; children: Layer[] }
  }
}
export const audienceComponent = { version: 1, providerId: 'orvane', category: 'interactive' } as const

export interface VariableProvider {
  id: string
  variables: readonly { id: string; shape: string; priority?: number }[]
}
type SuggestingBinding = DataBinding & { bindSuggestion?: { shape: string; kind?: string } }

/** A child that only says what sort of value it wants gets the best one there is. */
export function resolveBindingSuggestion(child: Layer, providers: readonly VariableProvider[]): Layer {
  const { bindSuggestion: wanted, ...binding } = (bindingOf(child) ?? {}) as SuggestingBinding
  if (!wanted) return child
  const candidates = providers.flatMap((provider) =>
    provider.variables
      .filter(({ shape }) => shape === wanted.shape)
      .map(({ id, priority = 50 }) => ({
        template: `{${provider.id}.${id}}`,
        score: priority + (wanted.kind === 'poll-percent' && id.startsWith('poll.percent.') ? 1000 : 0),
      })),
  )
  const template = candidates.toSorted((a, b) => b.score - a.score)[0]?.template ?? binding.template
  return { ...child, text: { ...child.text!, dataBinding: { ...binding, template } } }
}

export interface PlacingOptions extends Omit<LayoutHints, 'canvas'> {
  frame?: Rect
  origin?: Point
  fitToCanvas?: boolean
  providers?: readonly VariableProvider[]
}
type Placed = { box: Rect; children: Layer[]; componentLayout?: string }

function shrinkChildren(children: Layer[], factor: number): Layer[] {
  return scaleLayers(children, { scaleX: factor, scaleY: factor }).map((child) => ({
    ...child,
    x: Math.round(child.x),
    y: Math.round(child.y),
    width: Math.round(child.width),
    height: Math.round(child.height),
    ...(child.shape?.cornerRadius && {
      shape: { ...child.shape, cornerRadius: Math.round(child.shape.cornerRadius * factor) },
    }),
  }))
}

function place({ fluid, size, children }: InteractiveComponent, canvas: Size, options: PlacingOptions): Placed {
  if (fluid) {
    const { x, y, width, height } = options.frame ?? { x: 0, y: 0, ...canvas }
    const componentLayout = fluid.pick({ width, height }, { ...options, canvas })
    const built = fluid.build({ width, height }, componentLayout)
    return { box: { x, y, ...options.origin, ...built.size }, children: built.children, componentLayout }
  }
  const factor = options.fitToCanvas ? Math.min(1, canvas.width / size.width, canvas.height / size.height) : 1
  const [width, height] = [Math.round(size.width * factor), Math.round(size.height * factor)]
  const centred = { x: Math.round((canvas.width - width) / 2), y: Math.round((canvas.height - height) / 2) }
  return {
    box: { ...(options.origin ?? centred), width, height },
    children: factor < 1 ? shrinkChildren(children, factor) : children,
  }
}

/** The group first, then what it holds; all with new ids. */
export function buildComponentGroupLayers(
  definition: InteractiveComponent,
  canvas: Size,
  options: PlacingOptions = {},
): Layer[] {
  const { id, version, componentRole, name, trivia } = definition
  const { box, children, componentLayout } = place(definition, canvas, options)
  const group: Layer = {
    ...baseLayer('group', { name, ...box, zIndex: 0 }),
    group: {
      layoutMode: 'none',
      componentId: id,
      componentVersion: version,
      componentRole,
      ...(trivia && { trivia: structuredClone(trivia) }),
      ...(componentLayout && { componentLayout }),
    },
  }
  const placed = structuredClone(children).map((child, index) => ({
    ...resolveBindingSuggestion(child, options.providers ?? []),
    id: generateUuid(),
    parentId: group.id,
    x: child.x + group.x,
    y: child.y + group.y,
    zIndex: index + 1,
  }))
  return [group, ...placed]
}
