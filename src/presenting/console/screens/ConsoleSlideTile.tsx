import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { memo, useEffect, useRef } from 'react'
import { livePalette } from '../../../app/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { useSlideStill } from '../../../previews/useSlideStill.ts'
import type { HeskSlide } from '../../../services/projectFolder/model/records.ts'
import { givenSlideName } from '../../../services/projectFolder/model/slides.ts'
import { deckStills } from '../deck/deckStills.ts'

interface Props {
  slide: Pick<HeskSlide, 'id' | 'name'> & { fileId: string; formatId: string }
  /** In the order of play, from 0. */
  idx: number
  tileAspect: string
  /** The slide's record: its picture is made anew when it became another one. */
  changedBy: unknown
  onActivate: (slideId: string, idx: number) => void
}

type Mark = 'live' | 'place' | null
const { accent, error, surfaceElevated, textPrimary, textSecondary, zoneBg } = livePalette
const looks = {
  live: { borderColor: accent, boxShadow: `0 0 0 2px ${accent}, 0 0 22px rgba(74,158,255,0.55)` },
  // Where "Next" goes on from after a clear.
  place: { borderColor: textSecondary, borderStyle: 'dashed' },
  none: { borderColor: 'transparent' },
}

const useMark = (slideId: string, idx: number): Mark =>
  useEditorStore(({ ovcLiveSlide: live, ovcActivePresentationFile: deck, ovcActiveStepIndex, ovcActiveSlideId }) => {
    if (live) return live.slideId === slideId && live.stepIndex === idx && live.file.id === deck?.id ? 'live' : null
    return ovcActiveSlideId === slideId && ovcActiveStepIndex === idx ? 'place' : null
  })

const Picture = ({ url, name }: { url: string | null; name: string }) =>
  url ? (
    <Box
      component="img"
      src={url}
      alt=""
      draggable={false}
      sx={{ display: 'block', width: '100%', height: '100%', objectFit: 'contain' }}
    />
  ) : (
    <Box sx={{ height: '100%', display: 'grid', placeItems: 'center', p: 1, color: textSecondary, fontSize: 13 }}>
      {name}
    </Box>
  )

/** One slide to put on air with a click. */
export const ConsoleSlideTile = memo(function ConsoleSlideTile(props: Props) {
  const { slide, idx, tileAspect, changedBy, onActivate } = props
  const mark = useMark(slide.id, idx)
  const ownName = givenSlideName(slide.name)
  const still = useSlideStill(
    { fileId: slide.fileId, slideId: slide.id, formatId: slide.formatId },
    changedBy,
    deckStills,
  )
  const tile = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (mark !== 'live') return
    tile.current!.scrollIntoView({ block: 'nearest' })
    // Else the ring of the last click would stand out beside the slide on air.
    if (document.activeElement?.matches('[data-testid=ovc-slide-tile]')) tile.current!.focus({ preventScroll: true })
  }, [mark])
  return (
    <ButtonBase
      ref={tile}
      data-testid="ovc-slide-tile"
      aria-label={`Slide ${idx + 1}${ownName && `: ${ownName}`}${mark === 'live' ? ', on air' : ''}`}
      aria-pressed={mark === 'live'}
      onClick={() => onActivate(slide.id, idx)}
      sx={{
        display: 'block',
        textAlign: 'left',
        overflow: 'hidden',
        scrollMargin: 16,
        bgcolor: surfaceElevated,
        border: '2px solid',
        borderRadius: 'var(--radius-lg)',
        ...looks[mark ?? 'none'],
        '&:hover': { bgcolor: '#2e2e34' },
        '&:focus-visible': { outline: `2px solid ${textPrimary}`, outlineOffset: 2 },
      }}
    >
      <Box ref={still.place} sx={{ aspectRatio: tileAspect, bgcolor: '#000000' }}>
        <Picture url={still.url} name={slide.name} />
      </Box>
      <Box
        sx={{
          display: 'flex',
          alignItems: 'center',
          gap: 1,
          px: 1,
          height: 30,
          fontSize: 13,
          color: mark === 'live' ? '#ffffff' : textSecondary,
          bgcolor: mark === 'live' ? accent : zoneBg,
        }}
      >
        <Box component="span" sx={{ fontSize: 16, fontWeight: 700, fontVariantNumeric: 'tabular-nums' }}>
          {idx + 1}
        </Box>
        <Box component="span" sx={{ flex: 1, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}>
          {ownName}
        </Box>
        {mark && (
          <Box
            component="span"
            sx={{
              px: 0.75,
              fontSize: 11,
              fontWeight: 700,
              lineHeight: '18px',
              bgcolor: mark === 'live' ? error : surfaceElevated,
              borderRadius: '4px',
            }}
          >
            {mark === 'live' ? 'LIVE' : 'CLEARED'}
          </Box>
        )}
      </Box>
    </ButtonBase>
  )
})
