import { useEditorStore } from '../../../hooks/useEditorStore.ts'

const { getState } = useEditorStore

/** A theme without swatches never gets a table: it must not be read again for every slide. */
const readings = new WeakMap<object, Map<string, Promise<void>>>()

/** For themes that only a playlist, a screen or a file of another project wears. Answers whether a table came. */
export async function ensureThemeSwatchTablesFor(themeIds: readonly (string | null | undefined)[]): Promise<boolean> {
  const { themes, themeSwatchTables } = getState()
  const missing = themeIds.filter((id): id is string => Boolean(id && !themeSwatchTables[id]))
  const asked = readings.get(themes) ?? new Map<string, Promise<void>>()
  readings.set(themes, asked)
  const unasked = missing.filter((id) => !asked.has(id))
  if (unasked.length) {
    const reading = getState()
      .ensureThemeSwatchTables(unasked)
      .catch(() => {})
    for (const id of unasked) asked.set(id, reading)
  }
  await Promise.all(missing.map(async (id) => asked.get(id)))
  return missing.some((id) => id in getState().themeSwatchTables)
}
