// Heavy with the set's data: load it with `import()`.
import nodesText from 'lucide-static/icon-nodes.json?raw'
import tagsText from 'lucide-static/tags.json?raw'
import { htmlElement } from '../../text/html.ts'
import type { Layer } from '../layer.ts'
import { joinIconNodes, type IconNode } from './iconPaths.ts'

export const builtInIconPack = 'lucide'
const iconSet = { viewBox: 24, weight: 2, size: 200 }

const drawings = new Map(Object.entries(JSON.parse(nodesText) as Record<string, IconNode[]>))
const tags = new Map(Object.entries(JSON.parse(tagsText) as Record<string, string[]>))

export function iconPathData(pack: string, name: string): string | null {
  const nodes = pack === builtInIconPack && drawings.get(name)
  return nodes ? joinIconNodes(nodes) : null
}
export const iconDisplayName = (name: string): string =>
  name.replace(/(^|-)(.)/g, (_all, gap: string, letter: string) => (gap && ' ') + letter.toUpperCase())

export interface IconSearchResult {
  pack: string
  name: string
  pathData: string
  /** The other word by which it was found. */
  matchedAlias?: string
}

function matchScore(term: string, word: string): number {
  if (term === word) return 10
  const parts = term.split(/[\s-]/)
  if (parts.includes(word)) return 8 - Math.min(parts.length, 5) / 5
  if (parts.some((part) => part.startsWith(word))) return 4
  return word.length > 2 && term.includes(word) ? 1 : 0
}

/** Null when one of the words fits nothing. The name counts more than other terms: "heart" finds the heart first. */
function scoreIcon(name: string, words: readonly string[]) {
  let [score, isByName] = [0, true]
  let alias = { term: '', score: 0 }
  for (const word of words) {
    const own = matchScore(name, word)
    let best = own
    for (const term of tags.get(name) ?? []) {
      const other = matchScore(term, word) / 2
      best = Math.max(best, other)
      if (other > alias.score) alias = { term, score: other }
    }
    if (!best) return null
    score += best
    isByName &&= own > 0
  }
  return { name, score, ...(!isByName && { matchedAlias: alias.term }) }
}

export function searchIcons(query: string, limit = 200, pack = builtInIconPack): IconSearchResult[] {
  if (pack !== builtInIconPack) return []
  const words = query
    .toLowerCase()
    .split(/[\s-]+/)
    .filter(Boolean)
  const hits = [...drawings.keys()].flatMap((name) => scoreIcon(name, words) ?? [])
  if (words.length) hits.sort((a, b) => b.score - a.score || a.name.localeCompare(b.name))
  return hits
    .slice(0, limit)
    .map(({ score: _score, ...hit }) => ({ pack, ...hit, pathData: iconPathData(pack, hit.name)! }))
}

interface IconLook {
  size?: number
  color?: string
  weight?: number
}
export function iconSvgMarkup(pack: string, name: string, look: IconLook = {}): string | null {
  const { viewBox } = iconSet
  const { size = viewBox, color = 'currentColor', weight = iconSet.weight } = look
  const d = iconPathData(pack, name)
  const box = {
    xmlns: 'http://www.w3.org/2000/svg',
    width: `${size}`,
    height: `${size}`,
    viewBox: `0 0 ${viewBox} ${viewBox}`,
  }
  const line = {
    fill: 'none',
    stroke: color,
    'stroke-width': `${weight}`,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
  }
  return d && htmlElement('svg', { ...box, ...line }, htmlElement('path', { d }, ''))
}

interface IconLayerOptions extends IconLook {
  pack: string
  name: string
  x: number
  y: number
  id?: string
  zIndex?: number
}
export function createIconLayer({ pack, name, x, y, id, zIndex = 0, ...look }: IconLayerOptions): Layer | null {
  const { size = iconSet.size, color = '#000000', weight = iconSet.weight } = look
  const pathData = iconPathData(pack, name)
  if (!pathData) return null
  const originalBounds = { width: iconSet.viewBox, height: iconSet.viewBox }
  const line = { stroke: color, strokeWidth: weight, strokeOpacity: 1, lineCap: 'round', lineJoin: 'round' }
  return {
    id: id ?? `icon_${Date.now()}_${Math.random().toString(36).slice(2, 11).padEnd(9, '0')}`,
    type: 'vector',
    name: iconDisplayName(name),
    x,
    y,
    width: size,
    height: size,
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    zIndex,
    vector: { pathData, originalBounds, fillType: 'none', strokeEnabled: true, ...line, icon: { pack, name, weight } },
  }
}
