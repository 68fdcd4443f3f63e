import { useState } from 'react'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import type { ListView } from './PlaylistItemRow.tsx'

/** Each list remembers how it was last seen. */
export function useListView(key: string, first: ListView): [ListView, (view: ListView) => void] {
  const [view, setView] = useState(() => (['list', 'cards'] as const).find((one) => one === readLocal(key)) ?? first)
  const choose = (next: ListView) => {
    setView(next)
    writeLocal(key, next)
  }
  return [view, choose]
}
