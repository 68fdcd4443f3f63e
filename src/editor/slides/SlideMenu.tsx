import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listOpenSlides } from './fileSlides.ts'

export interface MenuPlace {
  slideId: string
  left: number
  top: number
}
interface Props {
  place: MenuPlace | null
  onClose: () => void
  onRename: (slideId: string) => void
}

/** What can be done with one slide. */
export function SlideMenu({ place, onClose, onRename }: Props) {
  const isOnly = useEditorStore((state) => listOpenSlides(state).length < 2)
  const item = (label: string, act: (slideId: string) => unknown, disabled = false) => (
    <MenuItem
      disabled={disabled}
      onClick={() => {
        onClose()
        act(place!.slideId)
      }}
    >
      {label}
    </MenuItem>
  )
  return (
    <Menu
      open={place !== null}
      onClose={onClose}
      anchorReference="anchorPosition"
      {...(place && { anchorPosition: place })}
      // The field of a name that is being changed keeps the focus.
      disableRestoreFocus
    >
      {item('Rename', onRename)}
      {item('Duplicate', (slideId) => useEditorStore.getState().duplicateSlide(slideId))}
      {item('Change role…', (slideId) =>
        window.dispatchEvent(new CustomEvent('themes:change-role', { detail: { slideId } })),
      )}
      {item('Delete', (slideId) => useEditorStore.getState().deleteSlide(slideId), isOnly)}
    </Menu>
  )
}
