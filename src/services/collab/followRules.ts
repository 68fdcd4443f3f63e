import type { VariantKey } from '../../model/variantKeys.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import type { CollabRole } from './controlRecords.ts'

/** Orders what peers do: by time, then by who did it. */
export interface Stamp {
  ts: number
  origin: string
}
const isNewer = (stamp: Stamp, than: Stamp): boolean =>
  stamp.ts > than.ts || (stamp.ts === than.ts && stamp.origin > than.origin)
export const nextStamp = (last: Stamp, origin: string): Stamp => ({ ts: Math.max(Date.now(), last.ts + 1), origin })

export interface EditorPlace {
  fileId: string | null
  slideId: string | null
  languageCode: string
  formatId: string
  snapshotId: string
  editorMode: string
}
/** What a peer looks at, with the stamp of its last navigation. */
export interface ActiveContext extends EditorPlace {
  navTs: number
  navOrigin: string
}
export interface SelectionPresence {
  slideId: string | null
  variantKey: VariantKey | null
  layerIds: string[]
  selTs: number
  selOrigin: string
}
export const stampOfContext = ({ navTs: ts, navOrigin: origin }: ActiveContext): Stamp => ({ ts, origin })
export const stampOfSelection = ({ selTs: ts, selOrigin: origin }: SelectionPresence): Stamp => ({ ts, origin })

const placeKeys = ['fileId', 'slideId', 'languageCode', 'formatId', 'snapshotId', 'editorMode'] as const
export const isSamePlace = (a: EditorPlace, b: EditorPlace): boolean => placeKeys.every((key) => a[key] === b[key])

export interface FollowTracker {
  seen: Map<number, ActiveContext | null>
  /** A guest first goes to where the others are. */
  hasLanded: boolean
}
export interface FollowInputs {
  tracker: FollowTracker
  mode: CollabRole
  peerId: number
  context: ActiveContext | null
  lastStamp: Stamp
  local: EditorPlace
  followEnabled: boolean
}
/** The peer's context when this window should go there. */
export function shouldFollowRemoteContext(inputs: FollowInputs): ActiveContext | null {
  const { tracker, mode, peerId, context, lastStamp, local, followEnabled } = inputs
  const [wasSeen, previous] = [tracker.seen.has(peerId), tracker.seen.get(peerId)]
  tracker.seen.set(peerId, context)
  if (!context) return null
  if (mode === 'join' && !tracker.hasLanded) tracker.hasLanded = true
  else if (!wasSeen || jsonValuesEqual(previous, context) || !isNewer(stampOfContext(context), lastStamp)) return null
  return followEnabled && !isSamePlace(context, local) ? context : null
}

const modesThatFollow = new Set(['design', 'document', 'timeline', 'control', 'website'])
export interface NavigationInputs {
  remote: EditorPlace
  local: EditorPlace
  /** Of the file that the window will show. */
  slideIds: ReadonlySet<string>
  formatIds: ReadonlySet<string>
  fileIds: ReadonlySet<string>
  mode: CollabRole
  mayShowWebsite: boolean
}
export interface Navigation {
  apply: Partial<EditorPlace>
  /** What differs but isn't here. */
  skipped: ('fileId' | 'slideId' | 'formatId')[]
}
export function decideFollowNavigation(inputs: NavigationInputs): Navigation {
  const { remote, local, mode } = inputs
  const apply: Partial<EditorPlace> = {}
  const skipped: Navigation['skipped'] = []
  const known = { fileId: inputs.fileIds, slideId: inputs.slideIds, formatId: inputs.formatIds }
  for (const key of ['fileId', 'slideId', 'formatId'] as const) {
    const value = remote[key]
    if (value === null || value === local[key]) continue
    if (!known[key].has(value)) skipped.push(key)
    else if (key !== 'fileId' || mode === 'join') apply[key] = value
  }
  for (const key of ['languageCode', 'snapshotId'] as const) if (remote[key] !== local[key]) apply[key] = remote[key]
  const wanted = remote.editorMode
  const isAllowed = wanted === 'control' ? mode === 'join' : wanted !== 'website' || inputs.mayShowWebsite
  if (wanted !== local.editorMode && modesThatFollow.has(wanted) && modesThatFollow.has(local.editorMode) && isAllowed)
    apply.editorMode = wanted
  return { apply, skipped }
}

export interface SelectionInputs {
  followEnabled: boolean
  selection: SelectionPresence
  local: { slideId: string | null; variantKey: VariantKey | null }
  lastStamp: Stamp
}
/** A selection only means something on the slide that it was made on. */
export const shouldApplySelection = ({ followEnabled, selection, local, lastStamp }: SelectionInputs): boolean =>
  followEnabled &&
  local.slideId !== null &&
  selection.slideId === local.slideId &&
  selection.variantKey === local.variantKey &&
  isNewer(stampOfSelection(selection), lastStamp)

const peerColors = ['#E57373', '#64B5F6', '#81C784', '#FFB74D', '#BA68C8', '#4DD0E1', '#F06292', '#AED581']
export const peerColor = (clientId: number): string => peerColors[clientId % peerColors.length]!
