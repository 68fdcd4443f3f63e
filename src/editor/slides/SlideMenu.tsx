import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useState } from 'react'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { listOpenSlides } from './fileSlides.ts'
import { SlideGroupPickerMenu } from './SlideGroupPickerMenu.tsx'

const { getState } = useEditorStore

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

export const groupOf = (slide: StoreSlide): string | null => (slide as { groupId?: string | null }).groupId ?? null

/** What can be done with one slide. */
export function SlideMenu({ place, onClose, onRename }: Props) {
  const [grouping, setGrouping] = useState<MenuPlace | null>(null)
  const groupId = useEditorStore((state) => {
    const slide = grouping && state.slides.find(({ id }) => id === grouping.slideId)
    return slide ? groupOf(slide) : null
  })
  const isOnly = useEditorStore((state) => listOpenSlides(state).length < 2)
  const spine = useEditorStore((state) => place && state.spineSlideState(place.slideId)?.state)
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
  const assign = (next: string | null) =>
    withFileMutation(getState, getState().activeFileId, 'Change group', () =>
      getState().updateSlide(grouping!.slideId, { groupId: next ?? undefined } as Partial<StoreSlide>),
    )
  return (
    <>
      <Menu
        open={place !== null}
        onClose={onClose}
        anchorReference="anchorPosition"
        {...(place && { anchorPosition: place })}
        // The field of a name that is being changed keeps the focus.
        disableRestoreFocus
        disableEnforceFocus
      >
        {item('Rename', onRename)}
        {item('Duplicate', (slideId) => getState().duplicateSlide(slideId))}
        {item('Group…', () => setGrouping(place))}
        {item('Change role…', (slideId) =>
          window.dispatchEvent(new CustomEvent('themes:change-role', { detail: { slideId } })),
        )}
        {spine === 'projected' && item('Detach to a design', (slideId) => getState().detachSlideToDesign(slideId))}
        {spine === 'detached' && item('Re-attach to its words', (slideId) => getState().reattachSlideToSource(slideId))}
        {item('Delete', (slideId) => getState().deleteSlide(slideId), isOnly)}
      </Menu>
      <SlideGroupPickerMenu
        place={grouping}
        onClose={() => setGrouping(null)}
        currentGroupId={groupId}
        onAssign={assign}
      />
    </>
  )
}
