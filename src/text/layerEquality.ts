import type { Layer } from '../layers/layer.ts'

const sameFields = (a: object, b: object, ignored: readonly string[]): boolean => {
  const other = b as Record<string, unknown>
  return Object.entries(a).every(([key, value]) => ignored.includes(key) || Object.is(value, other[key]))
}

export function layerEqualIgnoringText(a: Layer | undefined, b: Layer | undefined): boolean {
  if (a === b) return true
  if (!a || !b || a.id !== b.id || Object.keys(a).length !== Object.keys(b).length) return false
  if (!sameFields(a, b, ['name', 'text']) || !sameFields(b, a, ['name', 'text'])) return false
  if (a.text === b.text) return true
  const words = ['content', 'structuredText']
  return !!a.text && !!b.text && sameFields(a.text, b.text, words) && sameFields(b.text, a.text, words)
}

export const layersEqualIgnoringText = (a: readonly Layer[], b: readonly Layer[]): boolean =>
  a === b || (a.length === b.length && a.every((layer, index) => layerEqualIgnoringText(layer, b[index])))
