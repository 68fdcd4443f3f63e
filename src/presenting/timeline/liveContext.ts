import type { EditorState } from '../../hooks/editorStore/state.ts'
import { findPlaylistItem, runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import type { HeskFile } from '../../model/records.ts'
import { resolvePresentationTimeline, type ResolvedTimeline } from '../../motion/timeline/resolveTimeline.ts'
import { formatLength } from '../../services/app/amountTexts.ts'
import type { PresentationItem } from '../../services/playlists/records.ts'

/** The presentation whose timing the console plays and records: the one on air, else the one that is loaded. */
export interface LiveTimelineContext {
  file: HeskFile | null
  fileId: string | null
  item: PresentationItem | null
  itemId: string | null
  playlistId: string | null
  resolved: ResolvedTimeline | null
  trivia: boolean
  canPlay: boolean
}

export function itemOfFile(
  state: EditorState,
  itemId: string | null,
  fileId: string | undefined,
): PresentationItem | null {
  const item = findPlaylistItem(state, itemId)
  return item?.kind === 'item' && item.ref?.source === 'hesk' && item.ref.fileId === fileId ? item : null
}

let last: LiveTimelineContext | undefined
/** The same object for as long as the file and its item are the same. */
export function resolveLiveTimelineContext(state: EditorState): LiveTimelineContext {
  const { ovcLiveSlide: live, ovcActiveItemId: active, ovcSelectedItemId: selected } = state
  const file = live?.file ?? state.ovcActivePresentationFile
  const item = itemOfFile(state, live ? (active ?? selected) : (selected ?? active), file?.id)
  if (last?.file === file && last.item === item) return last
  const resolved = file && resolvePresentationTimeline(file, item)
  const trivia = file?.presentationSettings?.mode === 'trivia'
  return (last = {
    file,
    fileId: file?.id ?? null,
    item,
    itemId: item?.id ?? null,
    playlistId: item && runningPlaylist(state)!.id,
    resolved,
    trivia,
    canPlay: resolved !== null && resolved.from !== 'derived' && resolved.spans.length > 0 && !trivia,
  })
}

export const countCues = (count: number): string => (count === 1 ? '1 cue' : `${count} cues`)

export function timingLabel({ from, arrangement, spans, clearCues, endMs }: ResolvedTimeline): string {
  const home =
    from === 'override' ? "This week's timing" : arrangement ? `Timing of "${arrangement}"` : 'Recorded timing'
  return [home, countCues(spans.length + clearCues.length), formatLength(endMs / 1000)].join(' · ')
}
