import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import InsertDriveFileOutlined from '@mui/icons-material/InsertDriveFileOutlined'
import LinkIcon from '@mui/icons-material/Link'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import MusicNote from '@mui/icons-material/MusicNote'
import Schedule from '@mui/icons-material/Schedule'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import TheatersOutlined from '@mui/icons-material/TheatersOutlined'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { useState, type MouseEvent, type ReactNode } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Attention, PlaylistItemCardMeta, RowKind } from '../../services/playlists/cardMeta.ts'
import type { PlaylistItem, PresentationItem } from '../../services/playlists/records.ts'
import { formatLength, parseLength } from '../../services/playlists/times.ts'
import { OriginChip } from '../../services/projectFolder/library/OriginChip.tsx'
import { useFirstSlideUrl, usePresentationFile } from '../overlay/FirstSlide.tsx'
import { Badge } from '../parts.tsx'
import { columns, figures } from './columns.ts'
import { InlineField } from './InlineField.tsx'

/** A click on a control of a row is no click on the row. */
export const alone = (act: (event: MouseEvent<HTMLElement>) => unknown) => (event: MouseEvent<HTMLElement>) => {
  event.stopPropagation()
  act(event)
}

const symbols = {
  song: MusicNote,
  document: ArticleOutlined,
  video: MovieOutlined,
  clip: TheatersOutlined,
  presentation: SlideshowOutlined,
  segment: Schedule,
  other: InsertDriveFileOutlined,
}
export function KindSymbol({ kind, fill }: { kind: Exclude<RowKind, 'header'>; fill: string | undefined }) {
  const Icon = symbols[kind]
  return (
    <Icon
      sx={{
        width: columns.symbol,
        height: columns.symbol,
        p: '5px',
        borderRadius: 'var(--radius-md)',
        color: fill ? '#ffffff' : 'var(--text-secondary)',
        bgcolor: fill ?? 'rgba(255,255,255,0.07)',
      }}
    />
  )
}

interface LengthProps {
  seconds?: number
  onLengthChange: (seconds: number) => void
}
export function LengthCell({ seconds, onLengthChange }: LengthProps) {
  const [isEditing, setEditing] = useState(false)
  const finish = (text: string | null) => {
    setEditing(false)
    const typed = text === null ? null : parseLength(text)
    if (typed !== null && typed !== (seconds ?? 0)) onLengthChange(typed)
  }
  if (isEditing)
    return <InlineField label="Planned length" initial={seconds ? formatLength(seconds) : ''} onDone={finish} />
  return (
    <ButtonBase
      title="Click to edit planned length"
      aria-label={`Planned length ${formatLength(seconds)}`}
      onClick={alone(() => setEditing(true))}
      sx={{
        font: 'inherit',
        ...figures,
        ...(!seconds && { color: 'var(--text-disabled)' }),
        px: 0.5,
        borderRadius: 'var(--radius-sm)',
        '&:hover, &:focus-visible': { bgcolor: 'rgba(255,255,255,0.14)' },
      }}
    >
      {formatLength(seconds)}
    </ButtonBase>
  )
}

const warnings: Record<Attention, [text: string, repair: string]> = {
  'no-lyrics': ['Lyrics missing — Planning Center unreachable', 'Retry'],
  'no-presentation': ['Needs attention — no presentation', 'Create'],
  'not-in-library': ['Not found in the library', 'Replace'],
}
interface AttentionProps {
  attention: Attention
  isBusy: boolean
  onRepair: () => void
}
export function AttentionLine({ attention, isBusy, onRepair }: AttentionProps) {
  const [text, repair] = warnings[attention]
  return (
    <Typography variant="body2" component="div" color="warning">
      <WarningAmber sx={{ fontSize: 14, mr: 0.5, verticalAlign: '-2px' }} />
      {text}{' '}
      <Button
        size="small"
        color="warning"
        disabled={isBusy}
        onClick={alone(onRepair)}
        sx={{ py: 0, minWidth: 0, fontWeight: 700 }}
      >
        {repair}
      </Button>
    </Typography>
  )
}

export const hasFacts = ({ keyLabel, arrangement, isProPresenter, pcoLinked, file }: PlaylistItemCardMeta): boolean =>
  Boolean(keyLabel || arrangement || isProPresenter || pcoLinked || file?.origin === 'shared')

/** `children` stand first. Takes no room when it has nothing to say. */
export function FactsLine({
  meta,
  children,
  end,
}: {
  meta: PlaylistItemCardMeta
  children: ReactNode
  end: ReactNode
}) {
  const { keyLabel, arrangement, isProPresenter, pcoLinked, file } = meta
  const sourceBadge = isProPresenter && <Badge title="ProPresenter">PP</Badge>
  return (
    <Box
      sx={{
        display: 'flex',
        flexWrap: 'wrap',
        alignItems: 'center',
        gap: '2px 6px',
        fontSize: 'var(--font-size-sm)',
        color: 'var(--text-secondary)',
        '&:empty': { display: 'none' },
      }}
    >
      {children}
      {keyLabel && <Badge title="Key">{keyLabel}</Badge>}
      {arrangement && <span title="Arrangement">{arrangement}</span>}
      {sourceBadge}
      {pcoLinked && <LinkIcon titleAccess="Linked to Planning Center" sx={{ fontSize: 15, color: 'text.disabled' }} />}
      {file && <OriginChip dense origin={file.origin} sharedLabel={file.sharedLabel} available={file.available} />}
      {end}
    </Box>
  )
}

const noteLook = { whiteSpace: 'pre-line', overflowWrap: 'anywhere', color: 'text.secondary' }
export const Notes = ({ item: { note, pcoNotes = [] } }: { item: Pick<PlaylistItem, 'note' | 'pcoNotes'> }) => (
  <>
    {note && (
      <Typography variant="body2" sx={noteLook}>
        {note}
      </Typography>
    )}
    {pcoNotes.map(({ category, text }, index) => (
      <Typography key={index} variant="body2" sx={noteLook}>
        <b>{category}</b>: {text}
      </Typography>
    ))}
  </>
)

/** The first slide of a row, in the place of its symbol once it is drawn. */
export function RowThumbnail({ item, children }: { item: PresentationItem; children: ReactNode }) {
  const themeId = useEditorStore((state) => (item.themeOverride ?? state.openPlaylistFile?.theme)?.projectId ?? null)
  const url = useFirstSlideUrl({ ...usePresentationFile(item), themeId })
  if (!url) return children
  return (
    <Box
      component="img"
      src={url}
      alt=""
      draggable={false}
      sx={{ width: columns.symbol, height: columns.symbol, objectFit: 'cover', borderRadius: 'var(--radius-md)' }}
    />
  )
}

/** While this window follows another operator, whose copy of the presentation is not the one here. */
export function LinkedDeckSyncNotice({ fileId }: { fileId: string }) {
  const text = useEditorStore(
    ({ ovCoOp }) =>
      ovCoOp?.following && ovCoOp.deckSync.find((entry) => entry.fileId === fileId && entry.state !== 'current')?.text,
  )
  if (!text) return null
  return (
    <Typography role="status" variant="body2" color="warning">
      <WarningAmber sx={{ fontSize: 14, mr: 0.5, verticalAlign: '-2px' }} />
      {text}
    </Typography>
  )
}
