import { shapeAcceptsImage, variableIdWords } from '../../services/providers/bindingItems.ts'

/** A source of live values, as far as a search needs it. A variable whose `shape` is "image" holds a picture's address. */
export interface VariableProvider {
  label?: string
  variables: ReadonlyMap<string, { value: unknown; name?: string; shape?: string }>
}
export interface ImageVariableHit {
  providerId: string
  providerLabel: string
  variableId: string
  name: string
  value: string
}

function scoreOf({ name, variableId, providerLabel }: ImageVariableHit, query: string): number {
  if (name.toLowerCase().includes(query)) return name.toLowerCase().startsWith(query) ? 3 : 2
  const texts = [variableId, variableIdWords(variableId).join(' '), providerLabel]
  return texts.some((text) => text.toLowerCase().includes(query)) ? 1 : 0
}

/** The best match first. */
export function searchImageVariables(
  providers: ReadonlyMap<string, VariableProvider>,
  text: string,
): ImageVariableHit[] {
  const query = text.trim().toLowerCase()
  if (!query) return []
  const hits = [...providers].flatMap(([providerId, { label: providerLabel = providerId, variables }]) =>
    [...variables].flatMap(([variableId, { name = variableId, shape, value }]) =>
      shapeAcceptsImage(shape ?? '')
        ? [{ providerId, providerLabel, variableId, name, value: typeof value === 'string' ? value : '' }]
        : [],
    ),
  )
  return hits.filter((hit) => scoreOf(hit, query) > 0).toSorted((a, b) => scoreOf(b, query) - scoreOf(a, query))
}
