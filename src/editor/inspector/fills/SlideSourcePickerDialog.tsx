import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { useSlideStill } from '../../../previews/useSlideStill.ts'
import { collectSlideRenderRefs } from '../../../renderer/engine/slideRenders.ts'
import type { SlideRef } from '../../../renderer/ports.ts'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { focusRing } from '../../../ui/fields/fieldLook.ts'
import { listOpenSlides } from '../../slides/fileSlides.ts'

/** All others but those that show this one, directly or through further slides: no slide may draw itself. */
export function slidesToShowOn(slideId: string, slides: readonly StoreSlide[]): StoreSlide[] {
  const shownBy = (slide: StoreSlide) =>
    Object.values(slide.variants).flatMap(({ layers }) => collectSlideRenderRefs(layers))
  const barred = new Set([slideId])
  for (const id of barred)
    for (const slide of slides) if (shownBy(slide).some((ref) => ref.slideId === id)) barred.add(slide.id)
  return slides.filter(({ id }) => !barred.has(id))
}

const pictureLook = {
  display: 'grid',
  placeItems: 'center',
  aspectRatio: '16 / 9',
  borderRadius: 'var(--radius-sm)',
  background: '#000 center / contain no-repeat',
}

function SlideChoice({
  slide,
  address,
  onPick,
}: {
  slide: StoreSlide
  address: Required<SlideRef>
  onPick: () => void
}) {
  const { url, place } = useSlideStill(address, slide)
  return (
    <ButtonBase
      onClick={onPick}
      sx={{
        ...focusRing,
        display: 'block',
        p: 0.5,
        fontSize: 13,
        borderRadius: 'var(--radius-md)',
        '&:hover': { bgcolor: 'var(--bg-surface)' },
      }}
    >
      <Box ref={place} sx={pictureLook} style={url ? { backgroundImage: `url(${JSON.stringify(url)})` } : {}}>
        {!url && <ImageOutlined color="disabled" />}
      </Box>
      <Box sx={{ mt: 0.5, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}>{slide.name}</Box>
    </ButtonBase>
  )
}

export function SlideSourcePickerDialog({
  onPick,
  onClose,
}: {
  onPick: (slide: Required<SlideRef>) => void
  onClose: () => void
}) {
  const slides = useEditorStore((state) => state.slides)
  const { activeSlideId, activeFileId, activeFormatId: formatId } = useEditorStore.getState()
  const offered =
    activeSlideId && activeFileId ? slidesToShowOn(activeSlideId, listOpenSlides({ slides, activeFileId })) : []
  const tileOf = (slide: StoreSlide) => {
    const address = { fileId: activeFileId!, slideId: slide.id, formatId }
    const pick = () => {
      onPick(address)
      onClose()
    }
    return <SlideChoice key={slide.id} {...{ slide, address }} onPick={pick} />
  }
  return (
    <DialogFrame title="Use a slide as the fill" maxWidth="md" onClose={onClose}>
      {!offered.length && 'No other slides are available to use as a source.'}
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(140px, 1fr))', gap: 1 }}>
        {offered.map(tileOf)}
      </Box>
    </DialogFrame>
  )
}
