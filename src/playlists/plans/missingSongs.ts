import { counted } from '../../services/app/amountTexts.ts'
import { create } from 'zustand'
import {
  deckIdOf,
  changePlaylistItems,
  findPlaylist,
  loadedPlaylistItem,
} from '../../hooks/playlists/runningPlaylist.ts'
import { replaceFileAndReload, versionedPathOf } from '../../hooks/saving/restoreVersion.ts'
import { autoGenSong, warmPresentationPreviews } from '../../hooks/songs/autoGenSong.ts'
import { buildSongPresentationFile } from '../../hooks/songs/songFile.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import { chartedArrangementOf } from '../../services/planningCenter/newSongChart.ts'
import { isPendingRef, updateItemById } from '../../services/playlists/items.ts'
import { locateItemFile } from '../../services/playlists/libraryFiles.ts'
import { inPlannedKey } from '../../services/playlists/plans/planRows.ts'
import type { HeskRef, PcoOrigin, Playlist, PlaylistItem, PresentationItem } from '../../services/playlists/records.ts'
import { enqueueKeyedWrite, fileWriteKey } from '../../services/projectFolder/project/fileWriteChain.ts'
import { syncConsoleDeck } from '../running/consoleLoader.ts'

const { getState } = useEditorStore
type MissingSong = PresentationItem & { pcoOrigin: PcoOrigin }
interface CreatedSongs {
  createdCount: number
  needsLyricsCount: number
  failedTitles: string[]
}

/** One repair at a time: a second click would make every song twice. */
export const useSongRepair = create(() => ({ isBusy: false }))
async function alone<Result>(work: () => Promise<Result>): Promise<Result> {
  useSongRepair.setState({ isBusy: true })
  return work().finally(() => useSongRepair.setState({ isBusy: false }))
}

export const isMissingSong = (item: PlaylistItem): item is MissingSong =>
  item.kind === 'item' && item.pcoOrigin !== undefined && isPendingRef(item.ref)
const titleOf = ({ titleCache }: PresentationItem) => titleCache || 'Untitled'

/** All that Planning Center knows of a song; when it can't be reached, what the row knows. */
async function readSong({ songId = '', ccliNumber, keyAtImport }: PcoOrigin) {
  const details = await (await restoredPlanningCenter()).getSongDetails(songId).catch(() => null)
  const own = details && chartedArrangementOf(details)
  const arrangementId = own?.id ?? details?.arrangementId
  return {
    // The chart's chords stand in the arrangement's key.
    key: own?.key || keyAtImport,
    ccliNumber,
    chordProSource: own?.chordChart ?? '',
    author: details?.author,
    copyright: details?.copyright,
    tempo: own?.bpm ?? details?.bpm,
    timeSignature: own?.meter ?? details?.meter,
    arrangement: own?.sequence,
    arrangementName: own?.name,
    ...(arrangementId && { source: { kind: 'pco' as const, songId, arrangementId } }),
  }
}

async function generate(item: MissingSong, themeProjectId: string | undefined) {
  if (!item.pcoOrigin.songId) throw new Error('The row names no song of Planning Center.')
  const song = await readSong(item.pcoOrigin)
  const { projectId, fileId, needsLyrics } = await autoGenSong({ ...song, title: titleOf(item), themeProjectId })
  return { ref: { source: 'hesk', projectId, fileId } satisfies HeskRef, key: song.key, needsLyrics }
}

/** Each row is linked as soon as its song is there: what is edited meanwhile stays, and a crash loses no song. */
const createAllMissingSongs = (playlist: Playlist, themeProjectId: string | undefined): Promise<CreatedSongs> =>
  alone(async () => {
    const result: CreatedSongs = { createdCount: 0, needsLyricsCount: 0, failedTitles: [] }
    // A song that is sung twice is made once.
    const made = new Map<string | undefined, Awaited<ReturnType<typeof generate>>>()
    for (const item of playlist.items.filter(isMissingSong)) {
      try {
        const song = made.get(item.pcoOrigin.songId) ?? (await generate(item, themeProjectId))
        made.set(item.pcoOrigin.songId, song)
        const link = (row: PlaylistItem) => {
          if (!isMissingSong(row)) return row
          const keyAtImport = row.pcoOrigin.keyAtImport || song.key
          return inPlannedKey({ ...row, ref: song.ref, pcoOrigin: { ...row.pcoOrigin, keyAtImport } }, keyAtImport)
        }
        if (!(await changePlaylistItems(playlist.id, (items) => updateItemById(items, item.id, link))))
          throw new Error('The playlist was not saved.')
        result.createdCount++
        if (song.needsLyrics) result.needsLyricsCount++
      } catch (error) {
        console.error('[createAllMissingSongs] failed to generate:', titleOf(item), error)
        result.failedTitles.push(titleOf(item))
      }
    }
    return result
  })

function tellCreated({ createdCount, needsLyricsCount, failedTitles }: CreatedSongs): void {
  const total = createdCount + failedTitles.length
  if (failedTitles.length)
    return toastService.error(`Created ${createdCount} of ${total} missing songs — failed: ${failedTitles.join(', ')}`)
  const ending = needsLyricsCount ? ` · ${needsLyricsCount} without lyrics (Planning Center unreachable)` : '.'
  toastService.success(`Created ${counted(createdCount, 'song')}${ending}`)
}

async function confirmAutoGen(titles: string[]): Promise<boolean> {
  const isWanted = await new Promise<boolean>((answer) => getState().setPcoAutoGenPrompt({ titles, answer }))
  getState().setPcoAutoGenPrompt(null)
  return isWanted
}

/** Asks first, and tells how it went. Without a theme given, the songs take the playlist's, else the active one. */
export async function offerMissingSongs(playlistId: string, themeProjectId?: string): Promise<void> {
  const titles = findPlaylist(getState(), playlistId)?.items.filter(isMissingSong).map(titleOf) ?? []
  if (!titles.length) return
  const isWanted = await confirmAutoGen(titles)
  const playlist = findPlaylist(getState(), playlistId)
  if (!isWanted || !playlist) return
  if (!hasHost()) return toastService.error('Auto-generate is only available in the desktop app.')
  const themeId = themeProjectId ?? playlist.theme?.projectId ?? getState().activeThemeId ?? undefined
  tellCreated(await createAllMissingSongs(playlist, themeId))
}

/** False, with the file untouched, while there is no chart to be had. */
async function refetchLyrics(item: PresentationItem, themeProjectId: string | undefined): Promise<boolean> {
  const { entry, projectFolderPath: folder } = locateItemFile(item) ?? {}
  const song = item.pcoOrigin?.songId ? await readSong(item.pcoOrigin) : null
  if (!entry || !folder || !song?.chordProSource) return false
  const request = { ...song, title: entry.name, themeProjectId, targetProjectPath: folder }
  const file = { ...(await buildSongPresentationFile(request)), id: entry.id }
  if (file.song?.needsLyrics) return false
  const write = async () => {
    // Somebody may have begun to type the words by hand.
    await globalThis.desktopAPI!.heskfile.snapshot(entry.filePath)
    await globalThis.desktopAPI!.heskfile.write(entry.filePath, file)
  }
  if (versionedPathOf(entry.id)) await replaceFileAndReload(entry.id, write)
  else await enqueueKeyedWrite(fileWriteKey(entry.filePath), write)
  await warmPresentationPreviews(file, folder)
  syncConsoleDeck({ reload: deckIdOf(loadedPlaylistItem(getState())) === entry.id })
  return true
}

export async function retryLyrics({ id, theme }: Playlist, item: PresentationItem): Promise<void> {
  if (!hasHost()) return toastService.error('Retry is only available in the desktop app.')
  try {
    if (!(await alone(() => refetchLyrics(item, theme?.projectId ?? getState().activeThemeId ?? undefined))))
      return toastService.error("Still can't reach Planning Center for this chart.")
    const rekey = (row: PlaylistItem) => (row.kind === 'item' ? inPlannedKey(row, row.pcoOrigin?.keyAtImport) : row)
    await changePlaylistItems(id, (items) => updateItemById(items, item.id, rekey))
    toastService.success('Lyrics fetched — the deck is updated.')
  } catch (error) {
    console.error('[retryMissingLyrics] failed to refresh:', titleOf(item), error)
    toastService.error('Could not retry this song.')
  }
}
