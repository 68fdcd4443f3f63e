import { useState } from 'react'
import type { Preset, PresetStore } from './presetStore.ts'

export function usePresets<Value>(store: PresetStore<Value>) {
  const loaded = () => ({ store, presets: store.load(), isStored: true })
  const [held, setHeld] = useState(loaded)
  if (held.store !== store) setHeld(loaded())
  const change = (edit: (list: Preset<Value>[]) => Preset<Value>[]) => {
    // Read anew: another panel or window may have saved one meanwhile.
    const presets = edit(held.isStored ? store.load() : held.presets)
    setHeld({ store, presets, isStored: store.save(presets) })
  }
  const { presets } = held
  return {
    presets,
    builtInPresets: presets.filter(({ isBuiltIn }) => isBuiltIn),
    userPresets: presets.filter(({ isBuiltIn }) => !isBuiltIn),
    addPreset: (name: string, value: Value, category?: string) =>
      change((list) => [...list, store.create(name, value, category)]),
    deletePreset: (id: string) => change((list) => store.remove(list, id)),
  }
}
