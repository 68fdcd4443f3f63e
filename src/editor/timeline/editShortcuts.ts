import type { TimelineTool } from '../../hooks/editorStore/timelineSlice.ts'
import { buildEditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { dissolve, editTiming, snapTime } from '../../motion/timeline/editing.ts'
import { isInDialog, isEditableTarget } from '../../ui/keys/keyRouter.ts'
import { nameOfKey } from '../../ui/keys/chords.ts'
import {
  edBack,
  edForward,
  edPause,
  edSeek,
  edSeekCut,
  edStepFrames,
  edTogglePlay,
  playheadNow,
} from './editPlayback.ts'
import {
  tlBlade,
  tlRemove,
  tlRippleTrim,
  tlSelect,
  tlSetCutTransition,
  tlSetInOut,
  tlSetTool,
  tlSetZoom,
  tlToggleSnapping,
} from './timelineActions.ts'

const { getState } = useEditorStore
export const toolKeys: Record<TimelineTool, string> = { select: 'v', blade: 'b', hand: 'h', zoom: 'z' }

/** Trims the selected clip to the playhead; without one it marks the range. */
function mark(edge: 'in' | 'out'): void {
  const { tlSelection, tlInOut } = getState()
  const [{ blocks, endMs }, now] = [buildEditorTimelineProgram(getState()), playheadNow()]
  const block = tlSelection?.kind === 'clip' && blocks[tlSelection.index]
  if (block) {
    if (now <= block.startMs || now >= block.endMs) return
    const isTrimmed = tlRippleTrim(block.index, edge, now - (edge === 'in' ? block.startMs : block.endMs))
    // What stood at the playhead opens the clip now: the picture stays, and another press cuts off no more.
    if (isTrimmed && edge === 'in') edSeek(block.startMs)
  } else if (edge === 'in') tlSetInOut([now, tlInOut && tlInOut.outMs > now ? tlInOut.outMs : endMs])
  else tlSetInOut([tlInOut && tlInOut.inMs < now ? tlInOut.inMs : 0, now])
}

function defaultTransition(): void {
  const { blocks, file } = buildEditorTimelineProgram(getState())
  const starts = blocks.slice(1).map(({ startMs }) => startMs)
  const own = file?.presentationSettings?.['defaultTransition'] as { type: string } | undefined
  if (starts.length)
    tlSetCutTransition(
      starts.indexOf(snapTime(playheadNow(), starts, Infinity)),
      own && own.type !== 'cut' ? own : dissolve,
    )
}
function removeSelected(): void {
  const { kind, index = 0 } = getState().tlSelection ?? {}
  if (kind === 'clip') tlRemove(index)
  else if (kind) tlSetCutTransition(index, { type: 'cut' })
}
const zoomBy = (steps: number) => () => tlSetZoom(getState().tlZoom * editTiming.zoomStep ** steps)

/** Undo and redo are commands like everywhere. */
const actions = new Map<string, () => void>(
  Object.entries({
    'Mod+b': () => tlBlade(playheadNow()),
    'Mod+t': defaultTransition,
    'Mod+=': zoomBy(1),
    'Mod++': zoomBy(1),
    'Mod+-': zoomBy(-1),
    'Alt+KeyX': () => tlSetInOut(null),
    ArrowLeft: () => edStepFrames(-1),
    ArrowRight: () => edStepFrames(1),
    'Shift+ArrowLeft': () => edStepFrames(-10),
    'Shift+ArrowRight': () => edStepFrames(10),
    ArrowUp: () => edSeekCut(-1),
    ArrowDown: () => edSeekCut(1),
    Home: () => edSeek(0),
    End: () => edSeek(Infinity),
    Escape: () => tlSelect(null),
    Delete: removeSelected,
    Backspace: removeSelected,
    ' ': edTogglePlay,
    j: edBack,
    k: edPause,
    l: edForward,
    s: tlToggleSnapping,
    i: () => mark('in'),
    o: () => mark('out'),
    ...Object.fromEntries(Object.entries(toolKeys).map(([tool, key]) => [key, () => tlSetTool(tool as TimelineTool)])),
  }),
)

function mapEditShortcut({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): (() => void) | undefined {
  const held = `${ctrlKey || metaKey ? 'Mod+' : ''}${altKey ? 'Alt+' : ''}${shiftKey ? 'Shift+' : ''}`
  // Alt makes other letters of the keys.
  return actions.get(held + (altKey ? code : key.length === 1 ? nameOfKey({ key, code }) : key))
}

export function actOnEditKey(event: KeyboardEvent): boolean {
  const { target } = event
  if (isEditableTarget(target) || isInDialog(target) || getState().playlistOverlay) return false
  const act = mapEditShortcut(event)
  act?.()
  return act !== undefined
}
