import { useState } from 'react'

/** A selection in a list, as in a file manager. A range runs from the item that was picked last by itself. */
export function useMultiSelect<Item extends { id: string }>(items: readonly Item[]) {
  const [{ ids, lastSelectedId }, setState] = useState<{ ids: string[]; lastSelectedId: string | null }>({
    ids: [],
    lastSelectedId: null,
  })
  const select = (id: string) => setState({ ids: [id], lastSelectedId: id })
  return {
    selectedItems: items.filter(({ id }) => ids.includes(id)),
    select,
    toggleSelect: (id: string) =>
      setState({ ids: ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id], lastSelectedId: id }),
    rangeSelect: (id: string) => {
      if (lastSelectedId === null) return select(id)
      const ends = [lastSelectedId, id].map((end) => items.findIndex((item) => item.id === end))
      const range = items.slice(Math.min(...ends), Math.max(...ends) + 1)
      if (!ends.includes(-1)) setState({ ids: range.map((item) => item.id), lastSelectedId })
    },
    selectAll: () => setState({ ids: items.map(({ id }) => id), lastSelectedId }),
    clearSelection: () => setState({ ids: [], lastSelectedId: null }),
  }
}
