import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { isLayoutNode, type LayoutNode, type Split, type Zone } from './layoutTree.ts'

export const densities = {
  compact: { pagePadding: 6, zoneGap: 6, zonePadding: 6, widgetGap: 4, zoneRadius: 8 },
  comfortable: { pagePadding: 8, zoneGap: 8, zonePadding: 8, widgetGap: 6, zoneRadius: 10 },
  spacious: { pagePadding: 12, zoneGap: 10, zonePadding: 10, widgetGap: 8, zoneRadius: 12 },
}
export const defaultLayoutTheme = {
  ...densities.compact,
  zoneBgColor: '#252526',
  pageBgColor: '#1e1e1e',
  defaultShowBg: false,
}
export type LayoutTheme = typeof defaultLayoutTheme

export interface HomePage {
  id: string
  layout: LayoutNode
  theme?: LayoutTheme
}

const zoneOf = (type: string): Zone => ({ type: 'leaf', id: type, components: [{ id: type, type, config: {} }] })
const panelOf = (type: string): Zone => ({ ...zoneOf(type), showBackground: true })
const split = (direction: Split['direction'], ratio: number, ...children: Split['children']): Split => ({
  type: 'split',
  direction,
  ratio,
  children,
})

export function buildDefaultHomeLayout({ leadWithPacks = false } = {}): LayoutNode {
  const [projects, packs] = [panelOf('recentProjects'), panelOf('recentPacks')]
  const dates = split('vertical', 0.5, panelOf('upcomingSunday'), panelOf('calendarWidget'))
  const rest = split('horizontal', 0.55, leadWithPacks ? projects : packs, dates)
  return split('vertical', 0.4, zoneOf('quickCreate'), split('horizontal', 0.4, leadWithPacks ? packs : projects, rest))
}

const storageKey = 'hesk-editor-home-page'

/** A damaged page counts as none: it must not take the first screen away. */
export function readHomePage(): HomePage | null {
  const { layout, theme } = readLocal<Partial<HomePage>>(storageKey) ?? {}
  return isLayoutNode(layout)
    ? { id: 'home', layout, ...(theme && { theme: { ...defaultLayoutTheme, ...theme } }) }
    : null
}
export const writeHomePage = (page: HomePage): boolean => writeLocal(storageKey, page)
