import paper from 'paper/dist/paper-core'
import type { Stroke } from '../../fills/fill.ts'
import { createFill } from '../../fills/createFill.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { FillRule } from '../../geometry/figures.ts'
import type { Layer, VectorRecord } from '../../layers/layer.ts'
import { randomBase36 } from '../../model/ids.ts'

const scope = new paper.PaperScope()
scope.setup(new paper.Size(1, 1))

const largestSide = 400
const unknownPaint = '#cccccc'

/** One outline of a drawing, in the drawing's own units. */
interface CollectedPath {
  pathData: string
  fill?: string
  fillOpacity?: number
  stroke?: string
  strokeWidth?: number
  cap?: Stroke['cap']
  join?: Stroke['join']
  fillRule: FillRule
  bounds: paper.Rectangle
  name?: string
}

export const newVectorLayerId = (): string => `vector_${Date.now()}_${randomBase36(9)}`

const isPlain = (color: paper.Color | null): color is paper.Color => color?.type === 'rgb' || color?.type === 'gray'

function collectedPath(item: paper.PathItem): CollectedPath {
  const { fillColor, strokeColor, strokeWidth, strokeCap, strokeJoin, bounds, name, fillRule } = item
  return {
    pathData: item.pathData,
    bounds,
    fillRule: fillRule === 'evenodd' ? 'evenodd' : 'nonzero',
    ...(fillColor && { fill: isPlain(fillColor) ? fillColor.toCSS(true) : unknownPaint }),
    ...(isPlain(fillColor) && { fillOpacity: fillColor.alpha * item.opacity }),
    ...(isPlain(strokeColor) && { stroke: strokeColor.toCSS(true) }),
    ...(strokeWidth && { strokeWidth }),
    cap: strokeCap as NonNullable<Stroke['cap']>,
    join: strokeJoin as NonNullable<Stroke['join']>,
    ...(name && { name }),
  }
}

/** The renderer fills outlines that cross themselves wrongly; their stroke would lose the lines inside. */
function withoutCrossings(item: paper.PathItem): paper.PathItem {
  if (item.strokeColor || !item.getCrossings(item).length) return item
  const clean = item.unite(item, { insert: false })
  return clean.pathData ? clean : item
}

function collectSvgPaths(item: paper.Item, list: CollectedPath[] = []): CollectedPath[] {
  // Guides and spare versions often stay in a file, switched off.
  if (!item.visible) return list
  if (item instanceof paper.PathItem) {
    const path = withoutCrossings(item)
    // Drawn as one path later, outlines that run the other way would cut holes into those below them.
    path.reorient(path.fillRule !== 'evenodd', true)
    if (path.pathData) list.push(collectedPath(path))
  } else if (item instanceof paper.Group) for (const child of item.children) collectSvgPaths(child, list)
  return list
}

/** The markup without anything that would run or be fetched while it is measured on the page. */
function parseSafely(text: string): SVGElement {
  const root = new DOMParser().parseFromString(text, 'image/svg+xml').documentElement
  if (root.localName !== 'svg') throw new Error('Failed to parse SVG')
  for (const one of root.querySelectorAll('script, foreignObject, image, audio, video, iframe')) one.remove()
  for (const one of [root, ...root.querySelectorAll('*')])
    for (const { name, value } of Array.from(one.attributes)) {
      const isForeign = /(^|:)href$/i.test(name) && !value.trim().startsWith('#')
      if (/^on/i.test(name) || isForeign) one.removeAttribute(name)
    }
  for (const style of root.querySelectorAll('style'))
    style.textContent = (style.textContent ?? '').replace(/@import[^;]*;?|url\(\s*(?!['"]?#)[^)]*\)/gi, '')
  return root as unknown as SVGElement
}

function readPaths(text: string): { paths: CollectedPath[]; width: number; height: number } {
  scope.activate()
  scope.project.clear()
  const item = scope.project.importSVG(parseSafely(text), { expandShapes: true }) as paper.Item | null
  if (!item) throw new Error('Failed to parse SVG')
  const found = collectSvgPaths(item)
  if (!found.length) throw new Error('No vector paths found in SVG')
  const box = found.map(({ bounds }) => bounds).reduce((all, bounds) => all.unite(bounds))
  if (!box.width || !box.height) throw new Error('SVG has no valid content bounds')
  item.translate(box.topLeft.multiply(-1))
  const paths = collectSvgPaths(item)
  scope.project.clear()
  return { paths, width: box.width, height: box.height }
}

/** Drawings have their strokes on the outline, half of them inside. */
const strokesOf = ({ stroke: color, strokeWidth: width, cap, join }: CollectedPath): Stroke[] =>
  color && width
    ? [
        {
          id: `stroke_${randomBase36(9)}`,
          enabled: true,
          paint: createFill('color', { color }),
          opacity: 1,
          width,
          offset: -width / 2,
          dash: null,
          ...(cap && { cap }),
          ...(join && { join }),
        },
      ]
    : []

function vectorRecord(text: string, paths: readonly CollectedPath[], scale: number): VectorRecord {
  const [first] = paths as [CollectedPath]
  const { pathData, fill, fillOpacity, stroke, strokeWidth } = first
  const parts = paths.map((path) => {
    const { bounds: _bounds, name: _name, cap: _cap, join: _join, fillRule: _rule, ...part } = path
    return JSON.stringify(part)
  })
  return {
    pathData,
    fillType: fill ? 'color' : 'none',
    ...(fill && { fill }),
    ...(fillOpacity !== undefined && { fillOpacity }),
    ...(stroke && { stroke }),
    ...(strokeWidth && { strokeWidth: strokeWidth * scale }),
    strokes: strokesOf(first),
    fillRule: paths.length > 1 ? 'nonzero' : first.fillRule,
    svgSource: text,
    ...(paths.length > 1 && { compoundPaths: parts }),
  }
}

/** A drawing as one layer whose outline can be edited, around a point of the slide. It never grows. */
export function svgToVectorLayers(
  text: string,
  centerX: number,
  centerY: number,
  maxSide = largestSide,
  currentLayers: readonly Layer[] = [],
): Layer[] {
  const { paths, ...originalBounds } = readPaths(text)
  const scale = Math.min(maxSide / originalBounds.width, maxSide / originalBounds.height, 1)
  const [width, height] = [originalBounds.width * scale, originalBounds.height * scale]
  return [
    {
      id: newVectorLayerId(),
      type: 'vector',
      name: (paths.length === 1 && paths[0]!.name) || 'Vector',
      x: centerX - width / 2,
      y: centerY - height / 2,
      width,
      height,
      rotation: 0,
      visible: true,
      opacity: 1,
      locked: false,
      zIndex: nextZIndex(currentLayers),
      vector: { ...vectorRecord(text, paths, scale), originalBounds },
    },
  ]
}

export async function importSvgFileAsVectorLayers(
  file: Blob,
  centerX: number,
  centerY: number,
  maxSide = largestSide,
  currentLayers: readonly Layer[] = [],
): Promise<Layer[]> {
  const text = await file.text().catch(() => Promise.reject(new Error('Failed to read file')))
  return svgToVectorLayers(text, centerX, centerY, maxSide, currentLayers)
}

const beyondOutlines =
  'text, image, use, foreignObject, mask, clipPath, filter, marker, pattern, linearGradient, radialGradient, animate'
/** Colours and styles that are not read. A current colour is black unless the drawing sets one. */
const unreadStyles =
  /<image|stroke-dasharray|opacity|\b(hsl|hwb|lab|lch|color|var)a?\(|(clip-path|filter|paint-order)\s*[:=]|transform\s*:|mix-blend-mode/i
const setsCurrentColor = (text: string) => /currentcolor/i.test(text) && /[\s;"'{]color\s*[:=]/i.test(text)
/** Filled and stroked as one, outlines that overlap would show each other's lines and lose parts of their fill. */
function overlapsItself(paths: readonly CollectedPath[]): boolean {
  if (!paths[0]!.fill || !paths[0]!.stroke) return false
  const whole = new paper.CompoundPath({ pathData: paths.map(({ pathData }) => pathData).join(' '), insert: false })
  return whole.getCrossings(whole).length > 0
}

/** Whether one paint is all that the drawing has: as one layer it then looks as before. */
export function isPlainDrawing(text: string): boolean {
  if (unreadStyles.test(text) || setsCurrentColor(text)) return false
  try {
    if (parseSafely(text).querySelector(beyondOutlines)) return false
    const { paths } = readPaths(text)
    const looks = paths.map((path) => JSON.stringify([path.fill, path.stroke, path.strokeWidth, path.cap, path.join]))
    // Scaled outlines would keep their old strokes, and outlines drawn as one share their rule.
    const isScaled = paths[0]!.stroke !== undefined && /transform|viewBox/.test(text)
    const sharesRule = paths.length === 1 || paths.every((path) => path.fillRule === 'nonzero')
    return new Set(looks).size === 1 && !isScaled && sharesRule && !overlapsItself(paths)
  } catch {
    return false
  }
}
