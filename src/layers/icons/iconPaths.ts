/** An element of a drawing: its name and its attributes. */
export type IconNode = [name: string, attributes: Record<string, string | undefined>]

const oval = (x: number, y: number, rx: number, ry: number) =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`

function box(x: number, y: number, width: number, height: number, radiusX: number, radiusY: number): string {
  const [rx, ry] = [Math.min(radiusX, width / 2), Math.min(radiusY, height / 2)]
  const corner = (dx: number, dy: number) => (rx && ry ? `a${rx} ${ry} 0 0 1 ${dx * rx} ${dy * ry}` : '')
  const [right, bottom] = [x + width, y + height]
  return `M${x + rx} ${y}H${right - rx}${corner(1, 1)}V${bottom - ry}${corner(-1, 1)}H${x + rx}${corner(-1, -1)}V${y + ry}${corner(1, -1)}Z`
}

const number = String.raw`[\s,]*(-?(?:\d+\.?\d*|\.\d+))`
const relativeStart = new RegExp(String.raw`^\s*m${number}${number}[\s,]*(?=([-.\d]?))`)
/** A first "m" counts from the corner; behind another path it would count from that one's end. */
const fromCorner = (data: string) =>
  data.replace(relativeStart, (_all, x: string, y: string, next: string) => `M${x} ${y}${next && 'l'}`)

function pathOf([name, attributes]: IconNode): string {
  const at = (key: string, other = key) => Number(attributes[key] ?? attributes[other] ?? 0)
  if (name === 'line') return `M${at('x1')} ${at('y1')}L${at('x2')} ${at('y2')}`
  if (name === 'circle' || name === 'ellipse') return oval(at('cx'), at('cy'), at('rx', 'r'), at('ry', 'r'))
  if (name === 'rect') return box(at('x'), at('y'), at('width'), at('height'), at('rx', 'ry'), at('ry', 'rx'))
  return name === 'polyline' ? `M${attributes['points']}` : fromCorner(attributes['d'] ?? '')
}

/** All elements of an icon as the data of one path. */
export const joinIconNodes = (nodes: readonly IconNode[]): string => nodes.map(pathOf).join('')
