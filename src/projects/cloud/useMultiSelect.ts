import { useState } from 'react'

/** A selection in a list, as in a file manager. A range runs from the item that was picked last by itself. */
export function useMultiSelect<Item extends { id: string }>(items: readonly Item[]) {
  const [{ ids, anchor }, setState] = useState<{ ids: string[]; anchor: string | null }>({ ids: [], anchor: null })
  const select = (id: string) => setState({ ids: [id], anchor: id })
  return {
    selectedItems: items.filter(({ id }) => ids.includes(id)),
    select,
    toggleSelect: (id: string) =>
      setState({ ids: ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id], anchor: id }),
    rangeSelect: (id: string) => {
      if (anchor === null) return select(id)
      const ends = [anchor, id].map((end) => items.findIndex((item) => item.id === end))
      const range = items.slice(Math.min(...ends), Math.max(...ends) + 1)
      if (!ends.includes(-1)) setState({ ids: range.map((item) => item.id), anchor })
    },
    selectAll: () => setState({ ids: items.map(({ id }) => id), anchor }),
    clearSelection: () => setState({ ids: [], anchor: null }),
  }
}
