import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import StickyNote2Outlined from '@mui/icons-material/StickyNote2Outlined'
import { memo, useEffect, useRef } from 'react'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useSlideStill } from '../../previews/useSlideStill.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { findVariantKey } from '../../model/variantPlaces.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { EditorSession } from '../session/editorSession.ts'
import { openSlideInDesigner } from './presentationActions.ts'
import { useScreenDemandedPreview } from './screenDemandedPreview.ts'

interface RowProps {
  slide: StoreSlide
  number: number
  isAtCaret: boolean
  session: EditorSession
  /** Shown instead of the active one: only a screen asks for it. */
  demanded: CanvasFormat | null
}
const SlideRow = memo(function SlideRow({ slide, number, isAtCaret, session, demanded }: RowProps) {
  const formatId = useEditorStore((state) => state.activeFormatId)
  const ofScreen = useScreenDemandedPreview(slide, demanded)
  const { url: own, place } = useSlideStill({ fileId: slide.fileId ?? '', slideId: slide.id, formatId }, slide)
  const key = findVariantKey(slide, getVariantKey(slide.primaryLanguage, formatId, 'main'))
  const url = demanded ? ofScreen : own
  const { width, height } = demanded ?? slide.variants[key ?? '']?.canvasSize ?? { width: 16, height: 9 }
  const row = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isAtCaret) row.current!.scrollIntoView({ block: 'nearest' })
  }, [isAtCaret])
  return (
    <ButtonBase
      ref={row}
      data-testid="document-slide"
      aria-label={`Slide ${number}: ${slide.name}`}
      aria-current={isAtCaret}
      title="Click to find its words, double-click to design it"
      onClick={() => session.revealSource(slide)}
      onDoubleClick={() => void openSlideInDesigner(slide.fileId!, slide.id)}
      sx={{ display: 'block', minWidth: 0, borderRadius: 1, textAlign: 'left' }}
    >
      <Box
        ref={place}
        sx={{
          aspectRatio: `${width} / ${height}`,
          display: 'grid',
          placeItems: 'center',
          overflow: 'hidden',
          borderRadius: 1,
          color: '#8a8a8a',
          fontSize: 11,
          bgcolor: '#000000',
          boxShadow: isAtCaret ? '0 0 0 2px var(--accent-main)' : '0 0 0 1px var(--border-default)',
        }}
      >
        {url ? (
          <Box component="img" src={url} alt="" draggable={false} sx={{ display: 'block', width: '100%' }} />
        ) : (
          !demanded && <em>Rendering…</em>
        )}
      </Box>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, mt: 0.25, color: 'text.secondary' }}>
        <Typography variant="caption" noWrap sx={{ flex: 1 }}>
          {number}. {slide.name}
        </Typography>
        {slide.notes && <StickyNote2Outlined titleAccess={slide.notes} sx={{ fontSize: 13 }} />}
      </Box>
    </ButtonBase>
  )
})

type ListProps = Pick<RowProps, 'session' | 'demanded'> & { slides: readonly StoreSlide[] }
export function SlideList({ slides, session, demanded }: ListProps) {
  const { caretSlideId } = framePorts.use()
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1, alignItems: 'start' }}>
      {slides.map((slide, at) => (
        <SlideRow
          key={slide.id}
          slide={slide}
          number={at + 1}
          isAtCaret={slide.id === caretSlideId}
          {...{ session, demanded }}
        />
      ))}
    </Box>
  )
}
