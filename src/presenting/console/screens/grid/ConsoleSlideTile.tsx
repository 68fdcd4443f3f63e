import Schedule from '@mui/icons-material/Schedule'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { memo, useEffect, useMemo, useRef, type ReactNode } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { SlideBuildDots } from '../../../../editor/slides/index.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { useSlideStill } from '../../../../previews/useSlideStill.ts'
import { pickVariantEntry } from '../../../../model/pickVariantEntry.ts'
import type { HeskSlide } from '../../../../model/records.ts'
import { givenSlideName } from '../../../../model/slides.ts'
import { resolveTextContent } from '../../../../text/resolveText.ts'
import { ovcActivateSlide } from '../../air/activation.ts'
import { countBuildSteps } from '../../air/renderStates.ts'
import { deckStills } from '../../deck/deckStills.ts'
import { focusRing, oneLine } from '../controls.tsx'
import { formatSeconds } from '../../../../motion/editing/labels.ts'
import { badgeLook } from './badgeLook.ts'
import { SlideActionsBadge } from './SlideActionsBadge.tsx'
import { formatLength } from '../../../../services/app/amountTexts.ts'
import type { SlideGroup } from '../../../../services/projectFolder/library/slideGroups.ts'
import { nameInGroup } from '../../../../services/songs/sectionGroups.ts'

interface Props {
  slide: HeskSlide
  fileId: string
  formatId: string
  /** In the order of play, from 0. */
  idx: number
  tileAspect: string
  /** Becomes another value when something outside the slide changes its look. */
  look: string
  group: SlideGroup | undefined
  /** Only on the first slide of a verse or the like. */
  hotKey: string | null | undefined
  videoLenSec: number | undefined
  onOpenActions: (slide: HeskSlide) => void
  textView: boolean
  reorderEnabled: boolean
  dropZone: 'before' | 'body' | 'after' | null
}

type Mark = 'live' | 'overlay' | 'place' | null
const { accent, error, secondary, surfaceElevated, textSecondary, warning, zoneBg } = livePalette
const looks = {
  live: { borderColor: accent, boxShadow: `0 0 0 2px ${accent}, 0 0 22px rgba(74,158,255,0.55)` },
  overlay: { borderColor: secondary },
  // Where "Next" goes on from after a clear.
  place: { borderColor: textSecondary, borderStyle: 'dashed' },
  none: { borderColor: 'transparent' },
}
const dropLooks = {
  before: { boxShadow: `-9px 0 0 -5px ${accent}` },
  after: { boxShadow: `9px 0 0 -5px ${accent}` },
  body: { borderColor: accent, borderStyle: 'dashed' },
}
const markTexts = { live: 'LIVE', overlay: 'ON', place: 'CLEARED' }

const useMark = (slideId: string, idx: number): Mark =>
  useEditorStore((state) => {
    const { ovcLiveSlide: live, ovcActivePresentationFile: deck, ovcActiveStepIndex, ovcActiveSlideId } = state
    if (state.ovcActiveOverlayIds.includes(slideId)) return 'overlay'
    if (ovcActiveSlideId !== slideId || ovcActiveStepIndex !== idx) return null
    if (!live) return 'place'
    return live.slideId === slideId && live.file.id === deck?.id ? 'live' : null
  })

const centred = { height: '100%', display: 'grid', placeItems: 'center', p: 1, textAlign: 'center' } as const

function Words({ slide, formatId }: Pick<Props, 'slide' | 'formatId'>) {
  const texts = (pickVariantEntry(slide, formatId)?.[1].layers ?? []).filter(({ text, visible }) => text && visible)
  const words = texts.toSorted((a, b) => a.y - b.y).map(({ text }) => resolveTextContent(text!.content).trim())
  return (
    <Box
      data-testid="ovc-text-tile"
      sx={{ ...centred, placeItems: 'safe center', fontSize: 14, lineHeight: 1.25, whiteSpace: 'pre-line' }}
    >
      {words.filter(Boolean).join('\n') || slide.name}
    </Box>
  )
}

/** Other slides are seen on black in the room, as they are here. */
const checkered = { background: 'repeating-conic-gradient(#222 0 25%, #333 0 50%) 0 0 / 16px 16px' }

function Picture({ slide, fileId, formatId, look }: Props) {
  const changedBy = useMemo(() => [slide, look], [slide, look])
  const { url, place, fresh } = useSlideStill({ fileId, slideId: slide.id, formatId }, changedBy, deckStills)
  const given = useEditorStore(
    (state) => state.ovcCurrentPresentationSlides.find(({ id }) => id === slide.id)?.thumbnailUrl,
  )
  const shown = given ?? url
  return (
    <Box ref={place} data-fresh={fresh} sx={{ height: '100%', ...(shown && slide.tier === 'overlay' && checkered) }}>
      {shown && (
        <img
          src={shown}
          alt=""
          draggable={false}
          style={{ display: 'block', width: '100%', height: '100%', objectFit: 'contain' }}
        />
      )}
      {!shown && (
        <Box sx={{ ...centred, color: textSecondary, fontSize: 13 }}>
          {[slide.name, slide.designRole].filter(Boolean).join(' · ')}
        </Box>
      )}
    </Box>
  )
}

const Badge = ({ color = '#ffffff', children, ...more }: { color?: string; children: ReactNode }) => (
  <Box component="span" {...more} sx={{ ...badgeLook, color }}>
    {children}
  </Box>
)

const DwellBadge = ({ dwellMs }: { dwellMs: number }) => (
  <Badge color={warning} data-testid="dwell-badge">
    <Schedule />
    {formatSeconds(dwellMs)}
  </Badge>
)

function Badges({ slide, videoLenSec, onOpenActions }: Props) {
  return (
    <Box sx={{ position: 'absolute', top: 4, left: 4, display: 'flex', gap: 0.5 }}>
      {slide.tier === 'overlay' && <Badge color={secondary}>Overlay</Badge>}
      <SlideActionsBadge slide={slide} onOpen={onOpenActions} />
      {Boolean(slide.displayDurationMs) && <DwellBadge dwellMs={slide.displayDurationMs!} />}
      {videoLenSec !== undefined && (
        <Badge>
          <VideocamOutlined />
          {formatLength(videoLenSec)}
        </Badge>
      )}
    </Box>
  )
}

function BuildDots({ slide, formatId, isLive }: Pick<Props, 'slide' | 'formatId'> & { isLive: boolean }) {
  const buildRevealed = useEditorStore((state) => (isLive ? state.ovcLiveSlide?.buildStep : null))
  return (
    <Box sx={{ position: 'absolute', left: 0, right: 0, bottom: 4 }}>
      <SlideBuildDots count={countBuildSteps(slide, formatId)} revealed={buildRevealed ?? undefined} />
    </Box>
  )
}

function Footer({ slide, group, idx, hotKey, mark }: Props & { mark: Mark }) {
  const tag = { px: 0.75, fontSize: 11, fontWeight: 700, lineHeight: '18px', borderRadius: '4px' }
  return (
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        px: 1,
        height: 30,
        fontSize: 13,
        color: mark === 'live' ? '#ffffff' : textSecondary,
        bgcolor: mark === 'live' ? '#2570d4' : zoneBg,
      }}
    >
      <Box component="span" sx={{ fontSize: 16, fontWeight: 700, fontVariantNumeric: 'tabular-nums' }}>
        {idx + 1}
      </Box>
      <Box component="span" sx={{ flex: 1, ...oneLine }}>
        {nameInGroup(givenSlideName(slide.name), group)}
      </Box>
      {mark && (
        <Box component="span" sx={{ ...tag, color: '#ffffff', bgcolor: mark === 'place' ? surfaceElevated : error }}>
          {markTexts[mark]}
        </Box>
      )}
      {!mark && hotKey && (
        <Box component="kbd" sx={{ ...tag, fontFamily: 'inherit', border: '1px solid var(--border-strong)' }}>
          {hotKey}
        </Box>
      )}
    </Box>
  )
}

/** One slide to put on air with a click. */
export const ConsoleSlideTile = memo(function ConsoleSlideTile(props: Props) {
  const { slide, idx, tileAspect, group, textView, reorderEnabled, dropZone } = props
  const mark = useMark(slide.id, idx)
  const isOnAir = mark === 'live' || mark === 'overlay'
  const ownName = nameInGroup(givenSlideName(slide.name), group)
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
      data-position={idx}
      draggable={reorderEnabled}
      aria-label={`Slide ${idx + 1}${ownName && `: ${ownName}`}${isOnAir ? ', on air' : ''}`}
      aria-pressed={isOnAir}
      onClick={() => void ovcActivateSlide(slide.id, idx)}
      sx={{
        display: 'block',
        textAlign: 'left',
        overflow: 'hidden',
        // The row below comes into view before it is needed.
        scrollMargin: '16px 0 120px',
        bgcolor: surfaceElevated,
        border: '2px solid',
        borderRadius: 'var(--radius-lg)',
        '&:hover': { borderColor: mark ? undefined : 'var(--border-strong)' },
        ...looks[mark ?? 'none'],
        ...(dropZone && dropLooks[dropZone]),
        ...focusRing,
      }}
    >
      <Box sx={{ position: 'relative', aspectRatio: tileAspect, bgcolor: '#000000', overflow: 'hidden' }}>
        <Box sx={{ position: 'absolute', inset: 0 }}>{textView ? <Words {...props} /> : <Picture {...props} />}</Box>
        <Badges {...props} />
        <BuildDots {...props} isLive={mark === 'live'} />
      </Box>
      {group && (
        <div
          data-testid="ovc-slide-group-bar"
          style={{ height: 4, marginBottom: -4, position: 'relative', background: group.displayColor }}
        />
      )}
      <Footer {...props} mark={mark} />
    </ButtonBase>
  )
})
