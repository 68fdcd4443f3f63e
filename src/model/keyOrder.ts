/** The order in which files hold the keys of their records; keys named nowhere stand in the gap. */
export interface KeyOrder {
  first: readonly string[]
  last: readonly string[]
}
export const fileKeys: KeyOrder = {
  first: [
    'heskVersion',
    'id',
    'name',
    'type',
    'createdAt',
    'updatedAt',
    'languages',
    'formats',
    'defaultSize',
    'slides',
  ],
  last: [
    'availableFormats',
    'presentationSettings',
    'arrangements',
    'groupOverrides',
    'themeId',
    'derivedFrom',
    'script',
    'page',
    'timeline',
    'song',
  ],
}
export const slideKeys: KeyOrder = {
  first: ['id', 'name', 'order'],
  last: ['primaryLanguage', 'primaryFormatId', 'variants'],
}
export const variantFileKeys: KeyOrder = { first: ['canvasSize', 'backgroundColor', 'layers'], last: [] }

/** Two editors of one document list its keys in different orders; files must not differ by that. */
export function inKeyOrder<T extends object>(record: T, { first, last }: KeyOrder): T {
  const named = new Set([...first, ...last])
  const others = Object.keys(record).filter((key) => !named.has(key))
  const keys = [...first, ...others.sort(), ...last].filter((key) => key in record)
  return Object.fromEntries(keys.map((key) => [key, record[key as keyof T]])) as T
}
