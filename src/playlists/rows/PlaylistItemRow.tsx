import DragIndicator from '@mui/icons-material/DragIndicator'

import Close from '@mui/icons-material/Close'
import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import { memo, useEffect, useRef, type HTMLAttributes, type KeyboardEvent } from 'react'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { playlistItemCardMeta, type Attention, type PlaylistItemCardMeta } from '../../services/playlists/cardMeta.ts'
import type { PlaylistItem } from '../../services/playlists/records.ts'
import { IconAction } from '../parts.tsx'
import {
  alone,
  AttentionLine,
  FactsLine,
  hasFacts,
  KindSymbol,
  LengthCell,
  LinkedDeckSyncNotice,
  Notes,
  RowThumbnail,
} from './cells.tsx'
import { columns, figures, rowGap } from './columns.ts'
import { InlineField } from './InlineField.tsx'
import { ItemTimer } from './ItemTimer.tsx'

export type ListView = 'list' | 'cards'
/** The wide table in which a service is planned, or the narrow column from which it is run. */
export type ListPlace = 'planning' | 'console'

/** One object for the life of a list, so that a row is drawn again only when it changed. */
export interface RowActions {
  select(itemId: string): void
  find(itemId: string): PlaylistItem | undefined
  openMenu(itemId: string, at: { left: number; top: number }): void
  startRename(itemId: string): void
  finishRename(itemId: string, label: string | null): void
  setLength(itemId: string, seconds: number): void
  move(itemId: string, by: 1 | -1): void
  remove(itemId: string): void
  repair(itemId: string, attention: Attention): void
  dragProps(itemId: string): HTMLAttributes<HTMLElement>
}
interface Props {
  item: PlaylistItem
  actions: RowActions
  view: ListView
  place: ListPlace
  start: string | undefined
  isSelected: boolean
  isActive: boolean
  /** Its slide is on the screens. */
  isOnAir: boolean
  isRenaming: boolean
  isDropTarget: boolean
  isRepairing: boolean
  /** Names and keys come from the library. */
  libraryRevision: number
}
type Shown = Props & { meta: PlaylistItemCardMeta }

const tint = (color: string, percent: number) => `color-mix(in srgb, ${color} ${percent}%, transparent)`

function backgroundOf({ meta, item, view, isActive, isSelected }: Shown): string {
  if (meta.attention) return tint(livePalette.warning, isSelected ? 20 : 12)
  if (isActive) return tint(livePalette.accent, 30)
  if (meta.kind === 'header') return tint(item.color ?? '#ffffff', item.color ? 22 : 9)
  return tint('#ffffff', isSelected ? 12 : view === 'cards' ? 4 : 0)
}

function lookOf(shown: Shown) {
  const { item, meta, view, place, isActive, isSelected, isDropTarget } = shown
  const isCard = view === 'cards' && meta.kind !== 'header'
  const colorBar = item.color && !isActive ? `inset 4px 0 0 ${item.color}` : 'none'
  const ring = isDropTarget || isActive ? livePalette.accent : isSelected ? tint('#ffffff', 55) : 'transparent'
  return {
    position: 'relative',
    display: 'flex',
    alignItems: 'flex-start',
    gap: place === 'console' ? 1 : rowGap,
    px: place === 'console' ? 1 : rowGap,
    py: isCard ? 1 : meta.kind === 'header' ? 0 : 0.375,
    lineHeight: `${columns.symbol}px`,
    cursor: 'pointer',
    scrollMargin: 48,
    bgcolor: backgroundOf(shown),
    border: `1px solid ${ring}`,
    borderRadius: 'var(--radius-md)',
    boxShadow: colorBar,
    outline: isDropTarget ? `1px solid ${livePalette.accent}` : 'none',
    '&:hover': { backgroundImage: `linear-gradient(${tint('#ffffff', 5)} 0 0)` },
    '&:focus-visible': { outline: `2px solid ${livePalette.textPrimary}`, outlineOffset: -1 },
    '&:not(:hover, :focus-within) [data-on-hover]': { opacity: 0 },
  }
}

function Title({ item, meta, actions, isRenaming, place }: Shown) {
  const isHeader = meta.kind === 'header'
  const onLabelChange = (label: string | null) => actions.finishRename(item.id, label)
  if (isRenaming) return <InlineField label="Label" initial={meta.title} onDone={onLabelChange} />
  return (
    <Box
      onDoubleClick={() => item.kind === 'divider' && actions.startRename(item.id)}
      sx={{
        py: '4px',
        lineHeight: '20px',
        overflowWrap: 'anywhere',
        fontSize: isHeader ? 11 : place === 'console' ? 14 : 13,
        fontWeight: isHeader ? 700 : 500,
        ...(isHeader && { textTransform: 'uppercase', letterSpacing: '0.07em', color: 'var(--text-secondary)' }),
      }}
    >
      {meta.title}
    </Box>
  )
}

/** Over the row's symbol: a row that grew would move those below it away under the pointer. */
const liveLook = {
  position: 'absolute',
  left: 6,
  top: 28,
  zIndex: 1,
  px: 0.5,
  fontSize: 9,
  lineHeight: '13px',
  fontWeight: 700,
  color: '#ffffff',
  bgcolor: livePalette.error,
  borderRadius: '4px',
}
const LiveMark = () => (
  <Box component="span" sx={liveLook}>
    LIVE
  </Box>
)

function Body(shown: Shown) {
  const { item, meta, actions, view, place, isOnAir, isRepairing } = shown
  const { attention } = meta
  const isConsole = place === 'console'
  const hasDetails = meta.kind !== 'header' && (!isConsole || view === 'cards')
  // The line of facts would stand empty above the note, for the timer alone.
  const isNoteBesideTimer = hasDetails && isConsole && !!item.note && !item.lengthSec && !hasFacts(meta)
  const timer = isConsole && <ItemTimer itemId={item.id} />
  return (
    <Box sx={{ flex: 1, minWidth: 0, lineHeight: '18px' }}>
      <Box sx={isConsole ? {} : { display: 'flex', flexWrap: 'wrap', columnGap: 1 }}>
        <Title {...shown} />
        {hasDetails && !isNoteBesideTimer && (
          <FactsLine meta={meta} end={timer}>
            {isConsole && <Box component="span" sx={{ height: 20, mr: -0.75 }} />}
            {isConsole && !!item.lengthSec && (
              <LengthCell seconds={item.lengthSec} onLengthChange={(seconds) => actions.setLength(item.id, seconds)} />
            )}
          </FactsLine>
        )}
      </Box>
      {isOnAir && view === 'cards' && <LiveMark />}
      {attention && (
        <AttentionLine attention={attention} isBusy={isRepairing} onRepair={() => actions.repair(item.id, attention)} />
      )}
      {meta.file && <LinkedDeckSyncNotice fileId={meta.file.id} />}
      {hasDetails && (
        <Box sx={{ display: 'flex', gap: 0.75 }}>
          <Box sx={{ flex: 1, minWidth: 0 }}>
            <Notes item={item} />
          </Box>
          {isNoteBesideTimer && <Box sx={{ minWidth: 36, textAlign: 'right' }}>{timer}</Box>}
        </Box>
      )}
    </Box>
  )
}

function PlanningCells({ item, meta, actions, start }: Shown) {
  if (meta.kind === 'header') return null
  return (
    <>
      {start && (
        <Box aria-label="Start time" title="Wall-clock start time" sx={{ ...figures, width: columns.start }}>
          {start}
        </Box>
      )}
      <Box sx={{ width: columns.length, height: columns.symbol, display: 'flex', alignItems: 'center' }}>
        <LengthCell seconds={item.lengthSec} onLengthChange={(seconds) => actions.setLength(item.id, seconds)} />
      </Box>
    </>
  )
}

const handleLook = {
  position: 'absolute',
  left: -3,
  top: '50%',
  translate: '0 -50%',
  fontSize: 14,
  color: 'text.secondary',
  cursor: 'grab',
}

const dragHandle = <DragIndicator data-on-hover sx={handleLook} />

function Leading({ item, meta, place, view, isOnAir, isActive }: Shown) {
  const fill = isOnAir ? livePalette.error : isActive ? livePalette.accent : undefined
  const symbol = meta.kind !== 'header' && <KindSymbol kind={meta.kind} fill={fill} />
  if (place === 'console' || view === 'cards') return symbol
  return (
    <>
      {dragHandle}
      {item.kind === 'item' && meta.file && !fill ? <RowThumbnail item={item}>{symbol}</RowThumbnail> : symbol}
    </>
  )
}

function Trailing({ item, actions, place, view }: Shown) {
  if (place === 'console') return view === 'list' && <ItemTimer itemId={item.id} />
  const openMenu = alone(({ currentTarget }) => {
    const { left, bottom } = currentTarget.getBoundingClientRect()
    actions.openMenu(item.id, { left, top: bottom })
  })
  return (
    <Box data-on-hover sx={{ display: 'flex', justifyContent: 'flex-end', width: columns.trailing }}>
      <IconAction label="More" Icon={MoreVert} onClick={openMenu} />
      <IconAction label="Remove from playlist" Icon={Close} onClick={alone(() => actions.remove(item.id))} />
    </Box>
  )
}

/** The selected row stays in sight, and takes the focus from the row that had it. */
function useFollowSelection(isSelected: boolean) {
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isSelected || !row.current) return
    row.current.scrollIntoView({ block: 'nearest' })
    if (document.activeElement?.parentElement === row.current.parentElement) row.current.focus({ preventScroll: true })
  }, [isSelected])
  return row
}

/** One row of a playlist, as a card or as a line. */
export const PlaylistItemRow = memo(function PlaylistItemRow(props: Props) {
  const { item, actions, isSelected, isOnAir, isRenaming } = props
  const meta = playlistItemCardMeta(item)
  const shown = { ...props, meta }
  const row = useFollowSelection(isSelected)
  const onKeyDown = ({ target, currentTarget, key, altKey }: KeyboardEvent) => {
    if (target !== currentTarget) return
    if (key === 'Enter') actions.select(item.id)
    if (altKey && (key === 'ArrowUp' || key === 'ArrowDown')) actions.move(item.id, key === 'ArrowUp' ? -1 : 1)
  }
  return (
    <Box
      ref={row}
      role="listitem"
      tabIndex={0}
      data-testid={`ctrl-hesk-playlist-item-${item.id}`}
      aria-label={`${meta.title}${isOnAir ? ', on air' : ''}`}
      aria-current={isSelected}
      {...actions.dragProps(item.id)}
      {...(isRenaming && { draggable: false })}
      onClick={() => actions.select(item.id)}
      onKeyDown={onKeyDown}
      onContextMenu={(event) => {
        event.preventDefault()
        actions.openMenu(item.id, { left: event.clientX, top: event.clientY })
      }}
      sx={lookOf(shown)}
    >
      <Leading {...shown} />
      {props.place === 'planning' && <PlanningCells {...shown} />}
      <Body {...shown} />
      <Trailing {...shown} />
    </Box>
  )
})
