import { findArrangement } from '../../content/songs/arrangements.ts'
import type { TimingTarget } from '../../hooks/editorStore/liveTimelineSlice.ts'
import { changePlaylistItems } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { HeskFile, PresentationTimeline } from '../../model/records.ts'
import { toastService } from '../../services/app/toastService.ts'
import { updateItemById } from '../../services/playlists/items.ts'
import { replaceDeck } from '../console/deck/deck.ts'
import { storeInFile } from '../console/deck/deckEdits.ts'
import { tlDiscardRecording } from './recording.ts'

const { getState, setState } = useEditorStore

export type TimingPlace = 'deck' | 'arrangement' | 'week'
type Timing = PresentationTimeline | undefined
/** Answers the timing that it took the place of; null when nothing was stored. */
type Store = (target: TimingTarget, timeline: Timing) => Promise<{ prior: Timing } | null>

const withTiming = <Holder extends { timeline?: PresentationTimeline }>(
  { timeline: _prior, ...holder }: Holder,
  timeline: Timing,
) => ({ ...holder, ...(timeline && { timeline }) }) as Holder

const storeForWeek: Store = async ({ playlistId, itemId, fileId, arrangement }, timeline) => {
  let found: { prior: Timing } | null = null
  if (!playlistId || !itemId) return null
  const isSaved = await changePlaylistItems(playlistId, (items) =>
    updateItemById(items, itemId, (row) => {
      if (row.kind !== 'item') return row
      const { timingOverride, ...item } = row
      found = { prior: timingOverride?.timeline }
      return timeline ? { ...item, timingOverride: { timeline, fileId, arrangement } } : item
    }),
  )
  return isSaved ? found : null
}

async function mergeIntoConsole(fileId: string, change: (file: HeskFile) => HeskFile): Promise<void> {
  const { ovcActivePresentationFile: deck, ovcLiveSlide: live } = getState()
  if (live?.file.id === fileId) setState({ ovcLiveSlide: { ...live, file: change(live.file) } })
  if (deck?.id === fileId) await replaceDeck(change(deck), { rerenders: false })
}

/** Written once: through the editor when that holds the file, so that no autosave undoes it. */
const writeDeckTimeline: Store = async ({ fileId, openFileId: storeFileId, filePath, arrangement }, timeline) => {
  let found: { prior: Timing } | null = null
  const change = <File extends Partial<HeskFile>>(file: File): File | null => {
    const home = arrangement ? findArrangement(file.arrangements, arrangement) : file
    found ??= home ? { prior: home.timeline } : null
    if (home === file) return withTiming(file, timeline)
    const arrangements = file.arrangements?.map((one) => (one === home ? withTiming(one, timeline) : one))
    return home ? { ...file, arrangements } : null
  }
  const inEditor = (id: string) => {
    const { timeline: held, arrangements } = getState().files.find((file) => file.id === id) ?? {}
    const changed = change({ timeline: held, arrangements })
    if (changed && arrangement) getState().setFileArrangements(id, changed.arrangements ?? [])
    else if (changed) getState().setFileTimeline(id, timeline)
  }
  if (!(await storeInFile(change, inEditor, { fileId: storeFileId ?? fileId, filePath })) || !found) return null
  await mergeIntoConsole(fileId, (file) => change(file) ?? file)
  return found
}

const failed = () => toastService.error('Timing could not be saved.')

/** Never fails. When it answers false the take stays, for another place. */
export async function tlSaveRecording(place: TimingPlace): Promise<boolean> {
  const { timeline, target: recorded } = getState().tlRecording ?? {}
  if (!timeline || !recorded) return false
  const target = place === 'deck' ? { ...recorded, arrangement: null } : recorded
  const store = (timing: Timing) =>
    (place === 'week' ? storeForWeek : writeDeckTimeline)(target, timing).catch((error: unknown) => {
      console.error('[timeline] deck timing write failed:', target.filePath, error)
      return null
    })
  const stored = await store(timeline)
  if (!stored) {
    failed()
    return false
  }
  tlDiscardRecording()
  const where = place === 'week' ? 'this week' : target.arrangement ? `"${target.arrangement}"` : 'the presentation'
  const onClick = () => void store(stored.prior).then((undone) => undone ?? failed())
  toastService.successWithAction(`Timing saved to ${where}.`, { label: 'Undo', onClick })
  return true
}
