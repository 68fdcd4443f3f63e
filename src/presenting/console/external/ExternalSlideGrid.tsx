import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import { useRef, useState, type PointerEvent, type ReactNode } from 'react'
import type { Named } from '../../../services/presentationSystems/records.ts'
import { livePalette } from '../../../ui/theme/livePalette.ts'
import { hotKeyOf } from '../deck/jumpKeys.ts'
import { caption, centred, oneLine } from '../screens/controls.tsx'
import { TypedNumber, useSlideJumpKeys } from '../screens/grid/useSlideJumpKeys.tsx'
import { ctrlTriggerSlide, programNameOf } from '../tools/showTools.ts'
import { ctrlTriggerLinkedSlide, linkAnnouncements, unlinkAnnouncements, useRemoteShow } from './remoteShow.ts'
import { SlideThumbnailGrid } from './SlideThumbnailGrid.tsx'
import { useRemoteDeck, type RemoteDeck } from './useRemoteDeck.ts'

const scrolling = { flex: 1, minHeight: 0, overflowY: 'auto' }
const half = { minHeight: 0, display: 'flex', flexDirection: 'column' }

function Header({ name, index, count, children }: { name: string; index: number; count: number; children: ReactNode }) {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, px: 1.5, minHeight: 44 }}>
      <Box component="h2" sx={{ ...oneLine, m: 0, fontSize: 15 }}>
        {name || 'Presentation'}
      </Box>
      <Box sx={{ ...caption, mr: 'auto', flex: 'none' }}>{`${index < 0 ? '–' : index + 1} / ${count}`}</Box>
      {children}
    </Box>
  )
}

function Divider({ onMove }: { onMove: (y: number) => void }) {
  const follow = ({ currentTarget, pointerId, clientY }: PointerEvent) =>
    currentTarget.hasPointerCapture(pointerId) && onMove(clientY)
  return (
    <Box
      role="separator"
      aria-label="Resize the announcements"
      onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
      onPointerMove={follow}
      sx={{ flex: 'none', height: 6, cursor: 'row-resize', bgcolor: 'var(--border-default)' }}
    />
  )
}

function Announcements({ name, deck, mainCount }: { name: string; deck: RemoteDeck; mainCount: number }) {
  const index = useRemoteShow((state) => state.ctrlLinkedActiveSlideIndex)
  const count = deck.thumbnails.length
  return (
    <Box component="section" aria-label="Announcements" sx={{ ...half, flex: 1 }}>
      <Header {...{ name, index, count }}>
        {count !== mainCount && (
          <Chip size="small" label={`${Math.min(count, mainCount)} of ${mainCount} slides mapped`} />
        )}
        <Chip size="small" color="success" variant="outlined" label="Announcements" />
      </Header>
      <Box sx={scrolling}>
        <SlideThumbnailGrid
          {...deck}
          activeIndex={index}
          activeColor={livePalette.success}
          onSlideClick={ctrlTriggerLinkedSlide}
        />
      </Box>
    </Box>
  )
}

interface Props {
  type: string
  presentation: Named
  deck: RemoteDeck
  onAir: { id: string; index: number } | null
  /** Told of a slide that was fired here. */
  onFired?: () => void
}

function Slides({ type, presentation, deck, onAir, onFired }: Props) {
  const index = onAir?.id === presentation.id ? onAir.index : -1
  const link = useRemoteShow(({ links, isExternal }) => (isExternal ? links[presentation.id] : undefined))
  const canLink = useRemoteShow(({ isExternal }) => isExternal && type !== 'freeshow')
  const linked = useRemoteDeck(type, link?.uuid)
  const [share, setShare] = useState(60)
  const whole = useRef<HTMLDivElement>(null)
  const count = deck.thumbnails.length
  const fire = (at: number) => {
    void ctrlTriggerSlide(presentation.id, at, type)
    if (at < (linked?.thumbnails.length ?? 0)) void ctrlTriggerLinkedSlide(at)
    onFired?.()
  }
  const instances = deck.groups.map(({ name, startIndex, slideCount }) => ({
    name,
    firstSlideIndex: startIndex,
    lastSlideIndex: startIndex + slideCount - 1,
    hotKey: hotKeyOf({ name }),
  }))
  const typed = useSlideJumpKeys({ instances, currentIndex: index, slideCount: count }, fire)
  const hotKeys = new Map(instances.map(({ firstSlideIndex, hotKey }) => [firstSlideIndex, hotKey]))
  const divide = (y: number) => {
    const { top, height } = whole.current!.getBoundingClientRect()
    setShare(Math.min(80, Math.max(20, ((y - top) / height) * 100)))
  }
  return (
    <Box ref={whole} data-testid="ovc-pp-item-ready" sx={{ ...half, height: '100%' }}>
      <Box sx={{ ...half, height: `${linked ? share : 100}%` }}>
        <Header name={presentation.name} {...{ index, count }}>
          {canLink && (
            <Button size="small" onClick={() => void (link ? unlinkAnnouncements : linkAnnouncements)(presentation)}>
              {link ? 'Unlink announcements' : 'Link announcements'}
            </Button>
          )}
          <Chip size="small" color="warning" variant="outlined" label={link ? 'Presentation' : programNameOf(type)} />
        </Header>
        <Box sx={scrolling}>
          <SlideThumbnailGrid {...deck} activeIndex={index} sectionHotKeys={hotKeys} onSlideClick={fire} />
        </Box>
      </Box>
      {linked && <Divider onMove={divide} />}
      {linked && link && <Announcements name={link.name} deck={linked} mainCount={count} />}
      <TypedNumber typed={typed} />
    </Box>
  )
}

/** A presentation that runs in ProPresenter or FreeShow. */
export function ExternalSlideGrid({ deck, ...props }: Omit<Props, 'deck'> & { deck: RemoteDeck | undefined }) {
  const { type, presentation } = props
  if (deck?.thumbnails.length) return <Slides key={presentation.id} deck={deck} {...props} />
  return (
    <Box data-testid={deck ? 'ovc-pp-item-error' : 'ovc-pp-item-loading'} sx={centred}>
      {deck ? `Couldn't load "${presentation.name}" from ${programNameOf(type)}.` : `Loading "${presentation.name}"…`}
    </Box>
  )
}
