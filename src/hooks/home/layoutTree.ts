export type WidgetConfig = Record<string, unknown>
export interface Widget {
  id: string
  type: string
  config: WidgetConfig
}
export interface Zone {
  type: 'leaf'
  id: string
  components: Widget[]
  showBackground?: boolean
}
export interface Split {
  type: 'split'
  /** Horizontal: side by side. */
  direction: 'horizontal' | 'vertical'
  /** The first child's share. */
  ratio: number
  children: [LayoutNode, LayoutNode]
}
export type LayoutNode = Zone | Split

/** A zone that is dragged smaller could not be taken hold of again. */
const leastShare = 0.1

export const listZones = (node: LayoutNode): Zone[] =>
  node.type === 'leaf' ? [node] : node.children.flatMap(listZones)
export const findZone = (root: LayoutNode, zoneId: string): Zone | undefined =>
  listZones(root).find(({ id }) => id === zoneId)
/** A split is named by the last zone before its gutter, which no other split shares. */
export const splitKey = (split: Split): string => listZones(split.children[0]).at(-1)!.id

/** What `change` leaves alone keeps its identity. */
function mapNodes(node: LayoutNode, change: (node: LayoutNode) => LayoutNode): LayoutNode {
  if (node.type === 'leaf') return change(node)
  const [first, second] = [mapNodes(node.children[0], change), mapNodes(node.children[1], change)]
  return change(
    first === node.children[0] && second === node.children[1] ? node : { ...node, children: [first, second] },
  )
}
const isZone = (node: LayoutNode, zoneId: string): node is Zone => node.type === 'leaf' && node.id === zoneId
const changeZone = (root: LayoutNode, zoneId: string, change: (zone: Zone) => LayoutNode) =>
  mapNodes(root, (node) => (isZone(node, zoneId) ? change(node) : node))
const changeWidgets = (root: LayoutNode, zoneId: string, change: (widgets: Widget[]) => Widget[]) =>
  changeZone(root, zoneId, (zone) => ({ ...zone, components: change(zone.components) }))

export const splitZone = (root: LayoutNode, zoneId: string, direction: Split['direction']): LayoutNode =>
  changeZone(root, zoneId, (zone) => ({
    type: 'split',
    direction,
    ratio: 0.5,
    children: [zone, { ...zone, id: crypto.randomUUID(), components: [] }],
  }))

/** Its neighbour takes the room. The last zone stays. */
export const removeZone = (root: LayoutNode, zoneId: string): LayoutNode =>
  mapNodes(root, (node) => {
    if (node.type === 'leaf') return node
    const [first, second] = node.children
    return isZone(first, zoneId) ? second : isZone(second, zoneId) ? first : node
  })

export const resizeSplit = (root: LayoutNode, key: string, ratio: number): LayoutNode =>
  mapNodes(root, (node) =>
    node.type === 'split' && splitKey(node) === key
      ? { ...node, ratio: Math.min(1 - leastShare, Math.max(leastShare, ratio)) }
      : node,
  )

export const configureZone = (
  root: LayoutNode,
  zoneId: string,
  patch: Partial<Omit<Zone, 'type' | 'id' | 'components'>>,
): LayoutNode => changeZone(root, zoneId, (zone) => ({ ...zone, ...patch }))
export const setZoneBackground = (root: LayoutNode, zoneId: string, showBackground: boolean): LayoutNode =>
  configureZone(root, zoneId, { showBackground })

export const addWidget = (root: LayoutNode, zoneId: string, widget: Widget, index = Infinity): LayoutNode =>
  changeWidgets(root, zoneId, (widgets) => widgets.toSpliced(Math.max(0, index), 0, widget))

export const removeWidget = (root: LayoutNode, zoneId: string, widgetId: string): LayoutNode =>
  changeWidgets(root, zoneId, (widgets) => widgets.filter(({ id }) => id !== widgetId))

export const configureWidget = (root: LayoutNode, zoneId: string, widgetId: string, config: WidgetConfig): LayoutNode =>
  changeWidgets(root, zoneId, (widgets) => widgets.map((one) => (one.id === widgetId ? { ...one, config } : one)))

export function moveWidget(root: LayoutNode, from: string, widgetId: string, to: string, index: number): LayoutNode {
  const widget = findZone(root, from)?.components.find(({ id }) => id === widgetId)
  return widget && findZone(root, to) ? addWidget(removeWidget(root, from, widgetId), to, widget, index) : root
}

export function duplicateWidget(root: LayoutNode, zoneId: string, widgetId: string): LayoutNode {
  const widgets = findZone(root, zoneId)?.components ?? []
  const index = widgets.findIndex(({ id }) => id === widgetId)
  if (index < 0) return root
  return addWidget(root, zoneId, { ...structuredClone(widgets[index]!), id: crypto.randomUUID() }, index + 1)
}

const isWidget = (widget: Partial<Widget> | null) =>
  typeof widget?.id === 'string' && typeof widget.type === 'string' && widget.config instanceof Object

export function isLayoutNode(value: unknown): value is LayoutNode {
  const node = value as Partial<Zone> | Partial<Split> | null | undefined
  if (node?.type === 'leaf')
    return typeof node.id === 'string' && Array.isArray(node.components) && node.components.every(isWidget)
  if (node?.type !== 'split' || !Array.isArray(node.children)) return false
  return Number.isFinite(node.ratio) && node.children.length === 2 && node.children.every(isLayoutNode)
}
