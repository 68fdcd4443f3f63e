import type { AdjustmentId } from '../../../layers/adjustments.ts'
import { AddMenuButton } from '../../../ui/fields/AddMenuButton.tsx'
import { SearchMenu } from '../../../ui/fields/SearchMenu.tsx'
import { adjustmentIcons } from './adjustmentIcons.tsx'
import { adjustmentKinds, findAdjustments } from './adjustmentKinds.ts'

interface Props {
  offered: readonly AdjustmentId[]
  onSelect: (id: AdjustmentId) => void
}

export function AdjustmentPicker({ offered, onSelect }: Props) {
  const rowOf = (id: AdjustmentId) => ({
    ...adjustmentKinds[id],
    key: id,
    icon: adjustmentIcons[id],
    choose: () => onSelect(id),
  })
  const search = (query: string) => ({
    groups: findAdjustments(offered, query).map(({ group, ids }) => ({ header: group, rows: ids.map(rowOf) })),
  })
  const menu = (anchor: HTMLElement, onClose: () => void) => (
    <SearchMenu
      {...{ anchor, onClose, search }}
      name="Adjustments"
      placeholder="Search adjustments…"
      nothingFound={(query) => `No adjustments match "${query}"`}
    />
  )
  return <AddMenuButton label="Add adjustment" disabled={!offered.length} menu={menu} />
}
