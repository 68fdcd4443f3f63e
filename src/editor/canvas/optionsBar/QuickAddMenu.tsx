import { useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { rankSearchEntries } from '../../../ui/fields/rankSearchEntries.ts'
import { SearchMenu, type MenuGroup } from '../../../ui/fields/SearchMenu.tsx'
import { listQuickAddItems, type QuickAddItem } from './quickAddItems.ts'

async function runQuickAddItem({ label, run }: QuickAddItem): Promise<void> {
  try {
    useEditorStore.getState().endTextEdit()
    await run()
  } catch (error) {
    console.error('[QuickAdd]', error)
    toastService.error(`“${label}” could not be added.`)
  }
}

function groupsOf(items: readonly QuickAddItem[]): MenuGroup[] {
  return Array.from(new Set(items.map(({ group }) => group)), (header) => ({
    header,
    rows: items
      .filter(({ group }) => group === header)
      .map((item) => ({ key: item.id, label: item.label, choose: () => void runQuickAddItem(item) })),
  }))
}

/** Adds things by typing: to the slide, or to the layer that is chosen. */
export default function QuickAddMenu({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) {
  const [items] = useState(() => listQuickAddItems(useEditorStore.getState()))
  return (
    <SearchMenu
      anchor={anchor}
      name="Quick Add"
      placeholder="Add… (image, gradient map, title)"
      search={(query) => ({ groups: groupsOf(rankSearchEntries(items, query)) })}
      nothingFound={(query) => `Nothing matches “${query}”`}
      onClose={onClose}
    />
  )
}
