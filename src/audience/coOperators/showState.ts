import type { DeckSyncEntry, ShowDeck, ShowState } from '../../hooks/editorStore/audienceRecords.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { isRecord } from '../../model/equality.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { sessionClock } from '../session/access.ts'
import { listServiceRows } from '../session/decks.ts'

const MOST_DECKS = 60

export interface LocalDeck {
  name?: string
  rev?: number
  conflicts: string[]
}
/** This machine's copy. The time that is stored in the file stands for its revision: it is the same on every machine. */
export function localDeck({ fileId, projectId }: Pick<ShowDeck, 'fileId' | 'projectId'>): LocalDeck | null {
  const entry = getLibraryService().resolveFileRef({ fileId, projectId })?.meta
  return entry ? { name: entry.name, rev: entry.modifiedAt, conflicts: entry.conflicts ?? [] } : null
}

function listShowDecks(state: EditorState): ShowDeck[] {
  const live = state.ovcLiveSlide?.file
  const wanted: ShowDeck[] = [
    ...(live && !live.id.startsWith('pp:') ? [{ fileId: live.id, name: live.name }] : []),
    ...listServiceRows(state),
  ]
  return wanted
    .filter(({ fileId }, index) => wanted.findIndex((other) => other.fileId === fileId) === index)
    .slice(0, MOST_DECKS)
    .map(({ fileId, projectId, name }) => ({ fileId, projectId, name, rev: localDeck({ fileId, projectId })?.rev }))
}

/** Two computers' clocks differ: instants travel in the service's time. Whole tenths, or the text would change by itself. */
const inServiceTime = (localMs: number | null) => localMs && Math.round(sessionClock.fromLocal(localMs) / 100) * 100

export function buildHostMirror(state: EditorState, lastCommand?: ShowState['lastCommand']): ShowState {
  const { ovcLiveSlide: live, tlTransport: transport } = state
  const playlist = runningPlaylist(state)
  const next = live?.order.slice(live.stepIndex + 1).find(({ tier }) => tier !== 'overlay')
  const { ovcPresentationTimerLiveItemId: liveItemId, ovcPresentationTimerFrozen: frozen } = state
  return {
    v: 1,
    playlist: playlist ? { fileId: playlist.id, name: playlist.name } : null,
    live: live && {
      itemId: state.ovcActiveItemId,
      fileId: live.file.id,
      slideId: live.slideId,
      stepIndex: live.stepIndex,
      buildStep: live.buildStep,
      name: live.entry.name,
    },
    next: next ? { slideId: next.id, name: next.name } : null,
    overlays: state.ovcActiveOverlayIds.filter((id) => !(id in state.ovcOverlayLeaving)),
    timers: { liveItemId, startedAt: inServiceTime(state.ovcPresentationTimerStartedAt), frozen },
    outputs: (state.ovcWorkspace?.destinations ?? []).map(({ id, label, kind, status }) => ({
      id,
      label,
      kind,
      status,
    })),
    autoAdvanceNextAt: inServiceTime(state.ovcAutoAdvanceNextAt),
    transport: transport && {
      playing: transport.playing,
      cueId: transport.cueId,
      playheadMs: transport.playheadMs,
      at: inServiceTime(transport.at)!,
      source: transport.source,
    },
    decks: listShowDecks(state),
    background: state.ovcLiveBackground !== null,
    ...(lastCommand && { lastCommand }),
  }
}

const withText = <T>(value: unknown, field: string): T | null =>
  isRecord(value) && typeof value[field] === 'string' ? (value as T) : null
const listWith = <T>(value: unknown, field: string): T[] =>
  Array.isArray(value) ? value.flatMap((one) => withText<T>(one, field) ?? []) : []
const localTime = (value: unknown) => (typeof value === 'number' ? sessionClock.toLocal(value) : null)

/** What another machine sent, as far as it is sound, with its instants in this computer's time. */
export function parseShowState(value: unknown): ShowState | null {
  if (!isRecord(value)) return null
  const { overlays, timers, transport, decks, background } = value
  const { liveItemId = null, startedAt, frozen } = (isRecord(timers) ? timers : {}) as Partial<ShowState['timers']>
  const isTransport =
    isRecord(transport) && Number.isFinite(transport['playheadMs']) && Number.isFinite(transport['at'])
  const lastCommand = withText<ShowState['lastCommand']>(value['lastCommand'], 'commandId')
  return {
    v: 1,
    playlist: withText(value['playlist'], 'fileId'),
    live: withText(value['live'], 'slideId'),
    next: withText(value['next'], 'slideId'),
    overlays: Array.isArray(overlays) ? overlays.filter((id) => typeof id === 'string') : [],
    timers: { liveItemId, startedAt: localTime(startedAt), frozen: isRecord(frozen) ? frozen : {} },
    outputs: listWith(value['outputs'], 'label'),
    autoAdvanceNextAt: localTime(value['autoAdvanceNextAt']),
    ...('transport' in value && {
      transport: isTransport ? ({ ...transport, at: localTime(transport['at']) } as ShowState['transport']) : null,
    }),
    ...(Array.isArray(decks) && { decks: listWith<ShowDeck>(decks, 'fileId') }),
    ...(typeof background === 'boolean' && { background }),
    ...(lastCommand && { lastCommand }),
  }
}

export function deckSyncEntry({ fileId, rev, ...deck }: ShowDeck, local: LocalDeck | null): DeckSyncEntry {
  const name = deck.name || local?.name || 'This presentation'
  if (local?.conflicts.length)
    return { fileId, name, state: 'conflict', text: `${name} has a conflicted copy in Dropbox` }
  const isBehind = !local || (rev !== undefined && (local.rev ?? -1) < rev)
  return isBehind
    ? { fileId, name, state: 'waiting', text: `${name} — waiting for Dropbox` }
    : { fileId, name, state: 'current' }
}
