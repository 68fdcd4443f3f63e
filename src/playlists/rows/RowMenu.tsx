import { OptionsMenu, type MenuOption } from '../../ui/menus/OptionsMenu.tsx'
import { newSectionHeader } from '../../services/playlists/items.ts'
import type { PlaylistItem } from '../../services/playlists/records.ts'
import { slidesEditorOf, type ItemEdits } from './itemEdits.ts'

interface Props {
  item: PlaylistItem
  items: readonly PlaylistItem[]
  at: { left: number; top: number }
  isOpen: boolean
  edits: ItemEdits
  onRename: () => void
  onChoosePresentation: () => void
  onRemove: () => void
  close: () => void
}

function ownEntries({ item, edits, onRename, onChoosePresentation }: Props): MenuOption[] {
  if (item.kind === 'divider')
    return [
      { label: 'Rename', act: onRename },
      { label: 'Attach presentation…', act: onChoosePresentation },
    ]
  const editSlides = slidesEditorOf(item)
  return [
    ...(editSlides ? [{ label: 'Edit slides', act: editSlides }] : []),
    { label: 'Replace presentation…', act: onChoosePresentation },
    { label: 'Detach presentation', act: () => edits.detach(item.id) },
  ]
}

export function RowMenu(props: Props) {
  const { item, items, at, edits, onRemove, close } = props
  const entries: MenuOption[] = [
    ...ownEntries(props),
    { label: 'Move up', isDisabled: items[0] === item, act: () => edits.move(item.id, -1) },
    { label: 'Move down', isDisabled: items.at(-1) === item, act: () => edits.move(item.id, 1) },
    { label: 'Duplicate', act: () => edits.duplicate(item) },
    { label: 'Add header below', act: () => edits.add(item.id, newSectionHeader()) },
    { label: 'Remove from playlist', isRisky: true, act: onRemove },
  ]
  return <OptionsMenu entries={entries} anchor={at} isOpen={props.isOpen} close={close} />
}
