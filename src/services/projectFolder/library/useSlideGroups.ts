import { useEffect, useState, useSyncExternalStore } from 'react'
import {
  findSlideGroup,
  loadSlideGroups,
  refreshSlideGroups,
  subscribeSlideGroups,
  type SlideGroup,
} from './slideGroups.ts'

export function useSlideGroup(id: string | null | undefined): SlideGroup | null {
  useEffect(() => {
    if (id) void loadSlideGroups()
  }, [id])
  return useSyncExternalStore(subscribeSlideGroups, () => findSlideGroup(id))
}

/** In their order. */
export function useSlideGroups(): SlideGroup[] {
  const [groups, setGroups] = useState<readonly SlideGroup[]>([])
  useEffect(() => {
    let isCurrent = true
    const take = (registry: { groups: readonly SlideGroup[] }) => isCurrent && setGroups(registry.groups)
    const stop = subscribeSlideGroups(take)
    void loadSlideGroups().then(take)
    void refreshSlideGroups()
    return () => {
      isCurrent = false
      stop()
    }
  }, [])
  return groups.toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
}
