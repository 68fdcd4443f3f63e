import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { continuesRun } from '../../content/songs/slideBreaks.ts'
import { Suspense, useState } from 'react'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerMediaSource } from '../../layers/layerMedia.ts'
import type { StoreSlide } from '../../model/records.ts'
import { previewAsTemplate } from '../canvas/templatePreview.ts'
import { pickMedia } from '../properties/pickMedia.ts'
import { SlideThemePicker } from '../../themes/index.ts'
import { listOpenSlides } from './fileSlides.ts'
import { SlideGroupPickerMenu } from './SlideGroupPickerMenu.tsx'

const { getState } = useEditorStore
const loadBreaks = () => import('../../hooks/songs/songSlideBreaks.ts')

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

async function swapPicture(slideId: string): Promise<void> {
  const media = await pickMedia('all')
  if (media) getState().swapSlidePicture(slideId, media)
}

const setOverlay = (slideId: string, isOn: boolean) =>
  withFileMutation(getState, getState().activeFileId, 'Change overlay', () =>
    getState().setSlideTier(slideId, isOn ? 'overlay' : null),
  )

/** What can be done with one slide. */
export function SlideMenu({ place, onClose, onRename }: Props) {
  const [grouping, setGrouping] = useState<MenuPlace | null>(null)
  const groupId = useEditorStore((state) => {
    const grouped = grouping && state.slides.find(({ id }) => id === grouping.slideId)
    return grouped ? groupOf(grouped) : null
  })
  const [dressed, setDressed] = useState<string | null>(null)
  const isOnly = useEditorStore((state) => listOpenSlides(state).length < 2)
  const spine = useEditorStore((state) => place && state.spineSlideState(place.slideId)?.state)
  const slide = useEditorStore((state) => state.slides.find(({ id }) => id === place?.slideId))
  const goesOn = useEditorStore((state) => {
    const slides = place ? listOpenSlides(state) : []
    return continuesRun(
      slides,
      slides.findIndex(({ id }) => id === place?.slideId),
    )
  })
  const isOverlay = slide?.tier === 'overlay'
  const layers =
    slide?.id === getState().activeSlideId
      ? getState().layers
      : Object.values(slide?.variants ?? {}).flatMap((variant) => variant.layers)
  const hasPicture = layers.some(getLayerMediaSource)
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
        {item('Copy slide', (slideId) =>
          getState()
            .setActiveSlide(slideId)
            .then(() => getState().copySlideToClipboard()),
        )}
        {item('Paste slide', () => getState().pasteSlideFromClipboard())}
        {goesOn &&
          item('Merge with previous slide', async (slideId) => (await loadBreaks()).mergeWithPreviousSlide(slideId))}
        {goesOn &&
          item('Move first line to previous slide', async (slideId) => (await loadBreaks()).moveFirstLineBack(slideId))}
        {item('Group…', () => setGrouping(place))}
        {item('Change role…', (slideId) =>
          window.dispatchEvent(new CustomEvent('themes:change-role', { detail: { slideId } })),
        )}
        {item('Change template…', setDressed)}
        {item('Save as template…', (slideId) => getState().setActiveSlide(slideId).then(previewAsTemplate))}
        {item('Save as theme…', (slideId) =>
          window.dispatchEvent(new CustomEvent('themes:save-as-theme', { detail: { slideIds: [slideId] } })),
        )}
        {hasPicture && item('Swap picture…', swapPicture)}
        {item(isOverlay ? 'Show as an ordinary slide' : 'Show as an overlay', (slideId) =>
          setOverlay(slideId, !isOverlay),
        )}
        {spine === 'projected' && item('Detach to a design', (slideId) => getState().detachSlideToDesign(slideId))}
        {spine === 'detached' && item('Re-attach to its words', (slideId) => getState().reattachSlideToSource(slideId))}
        {item('Delete', (slideId) => getState().deleteSlide(slideId), isOnly)}
      </Menu>
      <Suspense>{dressed && <SlideThemePicker slideId={dressed} onClose={() => setDressed(null)} />}</Suspense>
      <SlideGroupPickerMenu
        place={grouping}
        onClose={() => setGrouping(null)}
        currentGroupId={groupId}
        onAssign={assign}
      />
    </>
  )
}
