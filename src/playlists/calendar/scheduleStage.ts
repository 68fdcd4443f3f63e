import { deckIdOf, findPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ovcArmDestination, ovcClearAll, ovcDisarmDestination, startOutputs } from '../../presenting/console/index.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { ScheduleEngine, type ScheduleStage } from '../../services/calendar/ScheduleEngine.ts'
import type { Schedule } from '../../services/calendar/schedules.ts'
import { loadScheduleRegistry, recordLastRun, subscribeSchedules } from '../../services/calendar/scheduleStore.ts'
import { deckLoaded } from '../running/consoleLoader.ts'
import { followRunsheet } from '../running/followRunsheet.ts'
import { loadPlaylistItemPresentation } from '../running/loadPresentation.ts'
import { ovcSetSelectedItemId, playFirstSlide, ovcSelectActivePlaylist } from '../running/runsheet.ts'

const { getState } = useEditorStore
const takenOverKey = 'hesk-editor-schedules-taken-over'
const isLoaded = (deckId: string) => getState().ovcActivePresentationFileId === deckId

async function loadPlaylist(playlistId: string): Promise<string> {
  await followRunsheet()
  await getState().refreshPlaylists('')
  const playlist = findPlaylist(getState(), playlistId)
  if (!playlist) throw new Error(`Playlist ${playlistId} could not be loaded from the library.`)
  const name = playlist.name || playlist.id
  const first = playlist.items.find((item) => item.kind === 'item' && deckIdOf(item) && item.ref.source === 'hesk')
  if (!first) throw new Error(`Playlist "${name}" has no loadable presentation items.`)
  await ovcSelectActivePlaylist(playlist.id)
  ovcSetSelectedItemId(first.id)
  await deckLoaded()
  if (!isLoaded(deckIdOf(first)!)) throw new Error(`Playlist "${name}": first presentation could not be loaded.`)
  return deckIdOf(first)!
}

async function loadScheduleContent({ kind, projectId, fileId }: Schedule['content']): Promise<string> {
  await startOutputs()
  if (kind !== 'presentation') return loadPlaylist(fileId)
  if (await loadPlaylistItemPresentation({ projectId, fileId })) return fileId
  throw new Error(`Presentation ${fileId} could not be loaded from the library.`)
}

const stage: ScheduleStage = {
  loadContent: loadScheduleContent,
  findDestination: (id) => getState().ovcWorkspace?.destinations.find((destination) => destination.id === id),
  arm: (id) => ovcArmDestination(id),
  disarm: (id) => ovcDisarmDestination(id),
  deckLoaded: () => getState().ovcActivePresentationFileId,
  playFirstSlide: () => playFirstSlide({ origin: 'schedule' }),
  deckOnAir: () => getState().ovcLiveSlide?.file.id ?? null,
  clearAll: () => ovcClearAll(),
  noteTakenOver: (startMs) => void writeLocal(takenOverKey, startMs),
  takenOverUntil: () => readLocal<number>(takenOverKey) ?? 0,
}

export const scheduleEngine = new ScheduleEngine(
  { loadSchedules: loadScheduleRegistry, subscribeSchedules, recordLastRun },
  stage,
)
