import { randomBase36 } from '../../model/ids.ts'

export interface Preset<Value> {
  id: string
  name: string
  category?: string | undefined
  value: Value
  isBuiltIn?: boolean
  createdAt?: number
}
interface Configuration<Value> {
  storageKey: string
  version?: string
  idPrefix: string
  builtIns?: readonly Preset<Value>[]
}
export type PresetStore<Value> = ReturnType<typeof createPresetStore<Value>>

/** Null for a text that holds no list of this version. */
function presetsIn<Value>(text: string, version: string): Preset<Value>[] | null {
  try {
    const stored = JSON.parse(text) as { version?: unknown; presets?: unknown }
    if (stored.version !== version || !Array.isArray(stored.presets)) return null
    return (stored.presets as (Preset<Value> | null)[]).flatMap((preset) =>
      typeof preset?.id === 'string' && typeof preset.name === 'string' ? { ...preset, isBuiltIn: false } : [],
    )
  } catch {
    return null
  }
}

/** Named settings of one panel: those that come with the program, and the person's own, which this computer keeps. */
export function createPresetStore<Value>({ storageKey, version = '1', idPrefix, ...given }: Configuration<Value>) {
  const builtIns = (given.builtIns ?? []).map((preset): Preset<Value> => ({ ...preset, isBuiltIn: true }))
  return {
    builtIns,
    load(): Preset<Value>[] {
      try {
        return [...builtIns, ...(presetsIn<Value>(localStorage.getItem(storageKey) ?? '', version) ?? [])]
      } catch {
        return builtIns
      }
    },
    /** False when the list lives in memory only. */
    save(list: readonly Preset<Value>[]): boolean {
      try {
        const before = localStorage.getItem(storageKey)
        // Another version of the program may still read it.
        if (before && !presetsIn(before, version)) localStorage.setItem(`${storageKey}.unread-${Date.now()}`, before)
        localStorage.setItem(storageKey, JSON.stringify({ version, presets: list.filter((one) => !one.isBuiltIn) }))
        return true
      } catch (error) {
        console.warn(`[presets] failed to persist ${storageKey}`, error)
        return false
      }
    },
    create: (name: string, value: Value, category?: string): Preset<Value> => ({
      id: `${idPrefix}-${randomBase36(9)}`,
      name,
      ...(category && { category }),
      value: JSON.parse(JSON.stringify(value)) as Value,
      isBuiltIn: false,
      createdAt: Date.now(),
    }),
    remove: (list: readonly Preset<Value>[], id: string): Preset<Value>[] =>
      list.filter((preset) => preset.isBuiltIn || preset.id !== id),
  }
}
