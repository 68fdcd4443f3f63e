import type { Point } from '../fills/fill.ts'
import type { Size } from '../layers/mask.ts'
import { eachCommand, raiseQuadratic } from '../text/glyphPath.ts'
import { readPath } from './pathData.ts'
import { formatCoordinate } from './pathTools.ts'

/** Handles are offsets from the node; a corner has none. */
export interface PathNode extends Point {
  handleIn?: Point
  handleOut?: Point
}
export interface Subpath {
  nodes: PathNode[]
  closed: boolean
}
export interface EditablePath {
  subpaths: Subpath[]
}
export interface NodeRef {
  sub: number
  index: number
}
type HandleName = 'handleIn' | 'handleOut'

/** A subpath keeps at least these. */
const fewestNodes = 2
const opposite = { handleIn: 'handleOut', handleOut: 'handleIn' } as const

const point = (x: number, y: number) => `${formatCoordinate(x)},${formatCoordinate(y)}`
const reach = (node: PathNode, handle: HandleName) => {
  const { x, y } = node[handle] ?? { x: 0, y: 0 }
  return point(node.x + x, node.y + y)
}
const curve = (from: PathNode, to: PathNode) =>
  `C${reach(from, 'handleOut')} ${reach(to, 'handleIn')} ${point(to.x, to.y)}`

const offset = (from: Point, x: number, y: number): Point | undefined =>
  x === from.x && y === from.y ? undefined : { x: x - from.x, y: y - from.y }
const isSamePlace = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y) < 1e-6

/** A closed figure that ends where it began has one node there, not two. */
function tidy({ nodes, closed }: Subpath): Subpath {
  const [first, last] = [nodes[0]!, nodes.at(-1)!]
  if (!closed || nodes.length < 3 || !isSamePlace(first, last)) return { nodes, closed }
  const joined = last.handleIn ? { ...first, handleIn: last.handleIn } : first
  return { nodes: [joined, ...nodes.slice(1, -1)], closed }
}

/** Null where there is nothing to edit. */
export function parsePathData(pathData: string | null | undefined): EditablePath | null {
  const subpaths: Subpath[] = []
  eachCommand(readPath(pathData ?? ''), (command, numbers) => {
    const open = subpaths.at(-1)
    if (command === 'M') subpaths.push({ nodes: [{ x: numbers[0]!, y: numbers[1]! }], closed: false })
    if (command === 'M' || !open) return
    if (command === 'Z') {
      open.closed = true
      return
    }
    const from = open.nodes.at(-1)!
    const [x, y] = numbers.slice(-2) as [number, number]
    const to: PathNode = { x, y }
    if (command !== 'L') {
      const [x1, y1, x2, y2] = command === 'Q' ? raiseQuadratic(from.x, from.y, numbers) : numbers
      const [handleOut, handleIn] = [offset(from, x1!, y1!), offset(to, x2!, y2!)]
      if (handleOut) from.handleOut = handleOut
      if (handleIn) to.handleIn = handleIn
    }
    open.nodes.push(to)
  })
  return subpaths.length ? { subpaths: subpaths.map(tidy) } : null
}

export function serializePathData({ subpaths }: EditablePath): string {
  return subpaths
    .filter(({ nodes }) => nodes.length >= fewestNodes)
    .flatMap(({ nodes, closed }) => {
      const [first, last] = [nodes[0]!, nodes.at(-1)!]
      const curves = nodes.slice(1).map((node, index) => curve(nodes[index]!, node))
      return [`M${point(first.x, first.y)}`, ...curves, ...(closed ? [curve(last, first), 'Z'] : [])]
    })
    .join(' ')
}

export const getNode = ({ subpaths }: EditablePath, { sub, index }: NodeRef): PathNode | null =>
  subpaths[sub]?.nodes[index] ?? null

const withNodes = (path: EditablePath, sub: number, nodes: PathNode[]): EditablePath => ({
  subpaths: path.subpaths.with(sub, { ...path.subpaths[sub]!, nodes }),
})

export function replaceNode(path: EditablePath, ref: NodeRef, node: PathNode): EditablePath {
  if (!getNode(path, ref)) return path
  return withNodes(path, ref.sub, path.subpaths[ref.sub]!.nodes.with(ref.index, node))
}

export function moveNodes(path: EditablePath, refs: readonly NodeRef[], dx: number, dy: number): EditablePath {
  if (!refs.length || (!dx && !dy)) return path
  const moved = new Set(refs.map(({ sub, index }) => `${sub}/${index}`))
  return {
    subpaths: path.subpaths.map((subpath, sub) => ({
      ...subpath,
      nodes: subpath.nodes.map((node, index) =>
        moved.has(`${sub}/${index}`) ? { ...node, x: node.x + dx, y: node.y + dy } : node,
      ),
    })),
  }
}

/** With `mirrors`, the handle on the other side turns along and keeps its length. */
export function setNodeHandle(
  path: EditablePath,
  ref: NodeRef,
  handle: HandleName,
  x: number,
  y: number,
  mirrors = false,
): EditablePath {
  const node = getNode(path, ref)
  if (!node) return path
  const offset = { x: x - node.x, y: y - node.y }
  const length = Math.hypot(offset.x, offset.y)
  const other = node[opposite[handle]]
  const next: PathNode = { ...node, [handle]: offset }
  if (mirrors && other && length) {
    const scale = -Math.hypot(other.x, other.y) / length
    next[opposite[handle]] = { x: offset.x * scale, y: offset.y * scale }
  }
  return replaceNode(path, ref, next)
}

export function deleteNode(path: EditablePath, ref: NodeRef): EditablePath {
  const nodes = path.subpaths[ref.sub]?.nodes
  if (!nodes?.[ref.index] || nodes.length <= fewestNodes) return path
  return withNodes(path, ref.sub, nodes.toSpliced(ref.index, 1))
}

export function nodesInRect(
  { subpaths }: EditablePath,
  { x1, y1, x2, y2 }: Record<'x1' | 'y1' | 'x2' | 'y2', number>,
): NodeRef[] {
  const isBetween = (value: number, a: number, b: number) => value >= Math.min(a, b) && value <= Math.max(a, b)
  return subpaths.flatMap(({ nodes }, sub) =>
    nodes.flatMap(({ x, y }, index) => (isBetween(x, x1, x2) && isBetween(y, y1, y2) ? [{ sub, index }] : [])),
  )
}

/** A smooth node becomes a corner; a corner gets handles along its neighbours' direction. */
export function toggleNodeSmooth(path: EditablePath, ref: NodeRef): EditablePath {
  const node = getNode(path, ref)
  if (!node) return path
  const { x, y, handleIn, handleOut } = node
  if (handleIn || handleOut) return replaceNode(path, ref, { x, y })
  const { nodes, closed } = path.subpaths[ref.sub]!
  const neighbour = (step: number): PathNode =>
    (closed ? nodes[(ref.index + step + nodes.length) % nodes.length] : nodes[ref.index + step]) ?? node
  const [before, after] = [neighbour(-1), neighbour(1)]
  const out = { x: (after.x - before.x) / 4, y: (after.y - before.y) / 4 }
  return replaceNode(path, ref, { x, y, handleIn: { x: -out.x, y: -out.y }, handleOut: out })
}

const reachedPoints = (nodes: readonly PathNode[]): Point[] =>
  nodes.flatMap((node) => [
    node,
    ...[node.handleIn, node.handleOut].flatMap((handle) =>
      handle ? [{ x: node.x + handle.x, y: node.y + handle.y }] : [],
    ),
  ])

/** The box around nodes and handle ends, at least 1 wide and high; null without nodes. */
export function boundsOfNodes(nodes: readonly PathNode[]): (Point & Size) | null {
  const points = reachedPoints(nodes)
  if (!points.length) return null
  const [xs, ys] = [points.map((one) => one.x), points.map((one) => one.y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(1, Math.max(...xs) - x), height: Math.max(1, Math.max(...ys) - y) }
}

/** The path from the corner of its own box, and where that corner was. */
export function normalizePathBounds(path: EditablePath): { path: EditablePath; offset: Point } & Size {
  const bounds = boundsOfNodes(path.subpaths.flatMap(({ nodes }) => nodes))
  if (!bounds) return { path, offset: { x: 0, y: 0 }, width: 1, height: 1 }
  const { x, y, width, height } = bounds
  const all = path.subpaths.flatMap(({ nodes }, sub) => nodes.map((_, index) => ({ sub, index })))
  return { path: moveNodes(path, all, -x, -y), offset: { x, y }, width, height }
}
