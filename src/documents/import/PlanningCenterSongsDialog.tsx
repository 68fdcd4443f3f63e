import { errorText } from '../../services/app/errorText.ts'
import { useDeferredValue, useEffect, useState } from 'react'
import Speed from '@mui/icons-material/Speed'
import MusicNote from '@mui/icons-material/MusicNote'
import Tag from '@mui/icons-material/Tag'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import ListItemButton from '@mui/material/ListItemButton'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { toastService } from '../../services/app/toastService.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import {
  buildNewSongChordPro,
  withHintsAsWords,
  withWordsOfArrangement,
} from '../../services/planningCenter/newSongChart.ts'
import type { PcoSongDetails, PcoSongSummary } from '../../services/planningCenter/records.ts'
import { usePlanningCenterConnection } from '../../services/planningCenter/usePlanningCenterConnection.ts'
import { createSongInLibrary } from '../../songs/index.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { useIsShown } from '../../ui/dialogs/useIsShown.ts'

type ListedSong = PcoSongSummary & Partial<PcoSongDetails>
const mostListed = 25

export function PcoSongRow({ song, loading, onImport }: { song: ListedSong; loading: boolean; onImport: () => void }) {
  const facts = [
    { Icon: MusicNote, name: 'Key', text: song.key },
    { Icon: Speed, name: 'Tempo', text: song.bpm && `${song.bpm} BPM` },
    { Icon: Tag, name: 'CCLI number', text: song.ccliNumber },
  ].filter(({ text }) => text)
  return (
    <ListItemButton
      aria-label={song.title}
      disabled={loading}
      onClick={onImport}
      sx={{ gap: 1, borderRadius: 1, '&:not(:hover) .import': { opacity: 0.5 } }}
    >
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography noWrap>{song.title}</Typography>
        {song.author && (
          <Typography noWrap variant="body2" color="textSecondary">
            {song.author}
          </Typography>
        )}
        <Typography variant="caption" color="textSecondary" sx={{ display: 'flex', gap: 1.5, minHeight: 18 }}>
          {facts.map(({ Icon, name, text }) => (
            <span key={name} title={name}>
              <Icon sx={{ fontSize: 13, mr: 0.25, verticalAlign: '-2px' }} />
              {text}
            </span>
          ))}
        </Typography>
      </Box>
      {loading ? (
        <CircularProgress size={18} aria-label="Importing" />
      ) : (
        <Typography className="import" variant="overline" color="primary">
          Import
        </Typography>
      )}
    </ListItemButton>
  )
}

/** Key and tempo take a request for each song, so they come one after the other, behind the list. */
function useSongs(search: string, isConnected: boolean) {
  const [found, setFound] = useState<{ songs: ListedSong[]; error?: string } | null>(null)
  const [details] = useState(() => new Map<string, PcoSongDetails>())
  useEffect(() => {
    let isOver = !isConnected
    const read = async () => {
      const service = await restoredPlanningCenter()
      const songs = (await service.searchSongs(search)).slice(0, mostListed)
      const show = () => isOver || setFound({ songs: songs.map((song) => details.get(song.id) ?? song) })
      show()
      for (const { id } of songs) {
        if (isOver || details.has(id)) continue
        await service.getSongDetails(id).then(
          (song) => details.set(id, song),
          () => {},
        )
        show()
      }
    }
    if (isConnected) read().catch((error: unknown) => isOver || setFound({ songs: [], error: errorText(error) }))
    return () => {
      isOver = true
    }
  }, [search, isConnected, details])
  return found
}

/** False when nobody wanted it any more once it was read. */
async function handleSongImport(songId: string, isWanted: () => boolean): Promise<boolean> {
  const song = withWordsOfArrangement(await (await restoredPlanningCenter()).getSongDetails(songId))
  if (!isWanted()) return false
  const { title, key, sequence, arrangementId, arrangementName } = song
  const source = arrangementId ? { kind: 'pco' as const, songId, arrangementId } : { kind: 'chordpro' as const }
  await createSongInLibrary({
    title,
    key,
    sequence,
    arrangementName,
    source,
    chordProSource: withHintsAsWords(buildNewSongChordPro(song)),
  })
  return true
}

export function PlanningCenterSongsDialog({ onClose }: { onClose: () => void }) {
  const { connected, connect } = usePlanningCenterConnection()
  const [search, setSearch] = useState('')
  const [loadingId, setLoadingId] = useState<string | null>(null)
  const found = useSongs(useDeferredValue(search.trim()), connected === true)
  const isShown = useIsShown()
  const take = ({ id, title }: ListedSong) => {
    if (loadingId) return
    setLoadingId(id)
    const close = (isImported: boolean) => isImported && onClose()
    handleSongImport(id, isShown).then(close, (error: unknown) => {
      console.error('[handleSongImport] Failed to import PCO song:', title, error)
      toastService.error(`Failed to import song from Planning Center. ${errorText(error)}`)
      setLoadingId(null)
    })
  }
  return (
    <DialogFrame
      title="Import from Planning Center"
      maxWidth="sm"
      onClose={onClose}
      top={
        connected && (
          <TextField
            autoFocus
            placeholder="Search songs…"
            value={search}
            onChange={({ target }) => setSearch(target.value)}
            slotProps={{ htmlInput: { 'aria-label': 'Search songs' } }}
          />
        )
      }
      contentSx={{ height: connected ? 360 : 'auto' }}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          {!connected && <MainButton onClick={() => void connect()}>Connect Planning Center</MainButton>}
        </>
      }
    >
      {!connected && (
        <Typography color="textSecondary">Connect Planning Center to bring its songs and chord charts here.</Typography>
      )}
      {connected && !found && <CircularProgress aria-label="Loading" size={24} sx={{ display: 'block', m: 'auto' }} />}
      {found?.error && <Alert severity="error">{found.error}</Alert>}
      {found?.songs.length === 0 && !found.error && <Typography color="textSecondary">No songs found.</Typography>}
      {found?.songs.map((song) => (
        <PcoSongRow key={song.id} song={song} loading={song.id === loadingId} onImport={() => take(song)} />
      ))}
    </DialogFrame>
  )
}
