import type { ControlSurfaceProvider, Providers, ProviderVariable } from './records.ts'

function listAcross<Entry>(providers: Providers, entriesOf: (provider: ControlSurfaceProvider) => Entry[]) {
  return [...providers.values()].flatMap((provider) =>
    entriesOf(provider).map((entry) => ({ providerId: provider.id, providerLabel: provider.label, ...entry })),
  )
}
export const listProviderActions = (providers: Providers) =>
  listAcross(providers, ({ actions }) => [...actions.values()].map((action) => ({ action })))
export const listProviderFeedbacks = (providers: Providers) =>
  listAcross(providers, ({ feedbacks }) => [...feedbacks.values()].map((feedback) => ({ feedback })))
export const listProviderVariables = (providers: Providers) =>
  listAcross(providers, ({ variables }) => [...variables.values()].map((variable) => ({ variable })))

export function variableShape({ shape, value }: Pick<ProviderVariable, 'shape' | 'value'>): string {
  if (shape) return shape
  return typeof value === 'number' || typeof value === 'boolean' ? typeof value : 'text'
}
/** Words can show a number, or a yes and no; everything else takes its own shape. */
export const isShapeCompatible = (slotShape: string, itemShape: string): boolean =>
  slotShape === itemShape || (slotShape === 'text' && ['number', 'boolean'].includes(itemShape))
export const shapeAcceptsImage = (shape: string): boolean => isShapeCompatible('image', shape)
export const variableIdWords = (variableId: string): string[] =>
  variableId
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .toLowerCase()
    .match(/[\p{L}\d]+/gu) ?? []

/** One thing that a slot can be bound to. */
export interface BindingItem {
  providerId: string
  providerLabel: string
  id: string
  name: string
  shape: string
  priority?: number | undefined
  kind: 'action' | 'feedback' | 'variable'
}

/** Actions for the slot "action", feedbacks for "boolean", variables for any other. */
export function listBindingItems(providers: Providers, slotShape: string): BindingItem[] {
  const itemOf = (
    kind: BindingItem['kind'],
    shape: string,
    { id, name, priority }: Omit<ProviderVariable, 'value'>,
  ) => ({
    id,
    name,
    priority,
    kind,
    shape,
  })
  return listAcross(providers, ({ actions, feedbacks, variables }) => {
    if (slotShape === 'action') return [...actions.values()].map((one) => itemOf('action', 'action', one))
    if (slotShape === 'boolean') return [...feedbacks.values()].map((one) => itemOf('feedback', 'boolean', one))
    return [...variables.values()].map((one) => itemOf('variable', variableShape(one), one))
  })
}

const fits = (slotShape: string) => (item: BindingItem) =>
  isShapeCompatible(slotShape, { action: 'action', feedback: 'boolean', variable: item.shape }[item.kind])
const bestFirst = (a: { score: number; name: string }, b: typeof a) => b.score - a.score || a.name.localeCompare(b.name)

export interface RankingContext {
  pageProviderIds?: readonly string[]
  pageName?: string
  /** As "provider:item". */
  recentlyUsedIds?: readonly string[]
}
export function rankBindingSuggestions(
  items: readonly BindingItem[],
  slotShape: string,
  { pageProviderIds = [], pageName = '', recentlyUsedIds = [] }: RankingContext = {},
  limit = 5,
): (BindingItem & { score: number })[] {
  const scoreOf = ({ providerId, id, priority = 50 }: BindingItem) =>
    priority / 2 +
    (pageProviderIds.includes(providerId) ? 30 : 0) +
    (pageName && providerId.toLowerCase().includes(pageName.toLowerCase()) ? 20 : 0) +
    (recentlyUsedIds.includes(`${providerId}:${id}`) ? 10 : 0)
  return items
    .filter(fits(slotShape))
    .map((item) => ({ ...item, score: scoreOf(item) }))
    .sort(bestFirst)
    .slice(0, limit)
}

/** Those that hold every word of the query; a name that begins with it comes first. */
export function searchBindingItems(items: readonly BindingItem[], query: string, slotShape: string): BindingItem[] {
  const wanted = query.trim().toLowerCase()
  const holdsAll = ({ name, id, providerLabel }: BindingItem) =>
    wanted.split(/\s+/).every((word) => `${providerLabel} ${name} ${id}`.toLowerCase().includes(word))
  const scoreOf = (name: string) => Number(name.startsWith(wanted)) + Number(name.includes(wanted))
  return items
    .filter(fits(slotShape))
    .filter(holdsAll)
    .map((item) => ({ item, name: item.name, score: scoreOf(item.name.toLowerCase()) }))
    .sort(bestFirst)
    .map(({ item }) => item)
}
