import DragIndicator from '@mui/icons-material/DragIndicator'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Refresh from '@mui/icons-material/Refresh'
import Box from '@mui/material/Box'
import Tooltip from '@mui/material/Tooltip'
import type { MouseEvent, ReactNode, Ref } from 'react'
import { useSlideGroup } from '../../services/projectFolder/library/useSlideGroups.ts'
import { givenSlideName } from '../../model/slides.ts'
import { transparencyBackdrop } from './checkerboard.ts'
import { SlideBuildDots } from './SlideBuildDots.tsx'
import { SlideName } from './SlideName.tsx'
import { formatLength } from '../../services/app/amountTexts.ts'

export interface TileSlide {
  id: string
  name: string
  thumbnail?: string | null
  /** Of a slide that holds nothing to make a picture of. */
  blankColor?: string
  isTransparent?: boolean
  previewOnly?: boolean
  tier?: unknown
  groupId?: string | null
  /** Of the clip that the slide lasts as long as. */
  videoLenSec?: number
  /** Clicks until everything shows. */
  buildStepCount?: number
}
interface Props {
  slide: TileSlide
  /** From 1. */
  number: number
  isActive: boolean
  aspectRatio?: string
  isRenaming: boolean
  onRenaming: (isRenaming: boolean) => void
  onRename: (name: string) => void
  /** The picture shows an older state. */
  thumbnailDirty?: boolean
  renderCornerBadge?: () => ReactNode
  onClick: () => void
  onContextMenu: (event: MouseEvent) => void
  insertBefore?: boolean
  insertAfter?: boolean
  /** What is dropped now goes onto the slide. */
  bodyDropActive?: boolean
  tileRef?: Ref<HTMLDivElement>
  pictureRef?: Ref<HTMLDivElement>
}

const Badge = ({ text, tip, place }: { text: string; tip: string; place: object }) => (
  <Tooltip title={tip}>
    <Box
      component="span"
      sx={{
        position: 'absolute',
        ...place,
        px: 0.5,
        fontSize: 9,
        fontWeight: 700,
        lineHeight: '14px',
        color: '#ffffff',
        bgcolor: 'rgba(0,0,0,0.7)',
        borderRadius: 'var(--radius-xs)',
      }}
    >
      {text}
    </Box>
  </Tooltip>
)

/** An old picture dims only when the new one takes long: else every edit would make the list flicker. */
const TilePicture = ({ slide, isOld }: { slide: TileSlide; isOld: boolean }) => {
  if (slide.blankColor) return <Box sx={{ height: '100%', background: slide.blankColor }} />
  if (!slide.thumbnail)
    return (
      <Box sx={{ height: '100%', display: 'grid', placeItems: 'center', color: '#8a8a8a', fontSize: 11 }}>
        {isOld ? <ImageOutlined sx={{ fontSize: 24 }} /> : <em>Rendering…</em>}
      </Box>
    )
  const late = '0.2s linear 1.2s'
  return (
    <>
      <Box
        component="img"
        src={slide.thumbnail}
        alt=""
        draggable={false}
        sx={{
          display: 'block',
          width: '100%',
          height: '100%',
          objectFit: 'contain',
          opacity: isOld ? 0.5 : 1,
          transition: isOld ? `opacity ${late}` : 'none',
        }}
      />
      {isOld && (
        <Refresh
          aria-hidden
          sx={{
            position: 'absolute',
            inset: 0,
            m: 'auto',
            fontSize: 20,
            color: '#ffffff',
            opacity: 0,
            animation: `appear ${late} forwards, spin 1s linear infinite`,
            '@keyframes appear': { to: { opacity: 1 } },
            '@keyframes spin': { to: { transform: 'rotate(360deg)' } },
          }}
        />
      )}
    </>
  )
}

const Length = ({ seconds, isRaised }: { seconds: number; isRaised: boolean }) => (
  <Badge text={formatLength(seconds)} tip="Length of the video" place={{ bottom: isRaised ? 9 : 4, left: 4 }} />
)

function GroupStrip({ groupId }: { groupId: string | null | undefined }) {
  const group = useSlideGroup(groupId)
  if (!group) return null
  return (
    <Tooltip title={group.name}>
      <Box
        role="img"
        aria-label={`Group: ${group.name}`}
        sx={{ position: 'absolute', left: 0, right: 0, bottom: 0, height: 5 }}
        style={{ background: group.displayColor }}
      />
    </Tooltip>
  )
}

const insertionBar = (edge: 'top' | 'bottom') => (
  <Box
    aria-hidden
    sx={{
      position: 'absolute',
      left: 0,
      right: 0,
      [edge]: 0,
      zIndex: 1,
      height: 3,
      bgcolor: 'error.main',
      borderRadius: 2,
    }}
  />
)

/** Else a phone's format would leave room for two slides. */
export const tallestPicturePx = 200

/** One slide in the panel: its picture, its number and its name. */
export function SlideTile(props: Props) {
  const { slide, number, isActive, aspectRatio = '16/9', isRenaming, onRenaming, onRename } = props
  const givenName = givenSlideName(slide.name)
  return (
    <Box
      ref={props.tileRef}
      data-testid="slide-tile"
      data-slide-id={slide.id}
      draggable={!isRenaming}
      onClick={props.onClick}
      onContextMenu={props.onContextMenu}
      sx={{
        position: 'relative',
        p: 0.5,
        cursor: 'pointer',
        scrollMargin: 10,
        border: '2px solid',
        borderColor: isActive ? 'primary.main' : 'transparent',
        borderRadius: 'var(--radius-md)',
        bgcolor: isActive ? 'rgba(74,158,255,0.1)' : 'transparent',
        '&:hover': { bgcolor: isActive ? 'rgba(74,158,255,0.14)' : 'var(--bg-elevated)' },
        ...(props.bodyDropActive && { outline: '2px solid var(--accent-main)', outlineOffset: -4 }),
        '& .grip': { opacity: 0 },
        '&:hover .grip': { opacity: 1 },
      }}
    >
      {props.insertBefore && insertionBar('top')}
      <Box
        ref={props.pictureRef}
        role="button"
        aria-label={`Slide ${number}${givenName && `: ${givenName}`}`}
        aria-current={isActive || undefined}
        tabIndex={isActive ? 0 : -1}
        sx={{
          '&:focus-visible': { outline: '2px solid #ffffff', outlineOffset: -2 },
          position: 'relative',
          aspectRatio,
          maxWidth: `calc(${tallestPicturePx}px * ${aspectRatio})`,
          mx: 'auto',
          overflow: 'hidden',
          borderRadius: 'var(--radius-sm)',
          background: slide.isTransparent ? transparencyBackdrop : '#1a1a1a',
        }}
      >
        <TilePicture slide={slide} isOld={props.thumbnailDirty ?? false} />
        {slide.previewOnly && (
          <Badge
            text="PREVIEW"
            tip="Shows in the listing; produces no pack download file"
            place={{ top: 4, left: 4 }}
          />
        )}
        {slide.tier === 'overlay' && (
          <Badge
            text="OVERLAY"
            tip="Displays in the overlay layer — composites above live content instead of replacing it."
            place={{ bottom: 4, right: 4 }}
          />
        )}
        {slide.videoLenSec !== undefined && <Length seconds={slide.videoLenSec} isRaised={Boolean(slide.groupId)} />}
        <GroupStrip groupId={slide.groupId} />
        <Box sx={{ position: 'absolute', top: 4, right: 4 }}>{props.renderCornerBadge?.()}</Box>
        <DragIndicator
          className="grip"
          aria-hidden
          sx={{
            position: 'absolute',
            left: 0,
            top: 'calc(50% - 9px)',
            fontSize: 18,
            color: '#ffffff',
            filter: 'drop-shadow(0 0 2px #000000)',
          }}
        />
      </Box>
      <SlideBuildDots count={slide.buildStepCount ?? 0} />
      <Box
        sx={{
          display: 'flex',
          gap: 0.75,
          pt: 0.5,
          px: 0.25,
          fontSize: 12,
          lineHeight: '18px',
          color: isActive ? 'text.primary' : 'text.secondary',
        }}
      >
        {givenName && (
          <Box component="span" sx={{ color: 'text.disabled', fontVariantNumeric: 'tabular-nums' }}>
            {number}
          </Box>
        )}
        <SlideName
          name={givenName || `Slide ${number}`}
          isEditing={isRenaming}
          onEdit={onRenaming}
          onRename={onRename}
        />
      </Box>
      {props.insertAfter && insertionBar('bottom')}
    </Box>
  )
}
