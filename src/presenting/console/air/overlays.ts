import type { OverlayLeave, StoredMotion } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { overlayLeaveMs, setOverlayTransition } from './overlayBundle.ts'
import { repaintOverlaysOnOutputs } from './posting.ts'

const { getState, setState } = useEditorStore

export interface OverlayTransitions {
  on?: StoredMotion
  off?: StoredMotion
}
/** What the operator took off must be gone soon, however slowly it was designed to leave. */
const LONGEST_LEAVE_MS = 3000

let leaveTimer: ReturnType<typeof setTimeout> | undefined
const hideTimers = new Map<string, ReturnType<typeof setTimeout>>()

const isLeaving = (slideId: string) => slideId in getState().ovcOverlayLeaving
const isOn = (slideId: string) => getState().ovcActiveOverlayIds.includes(slideId) && !isLeaving(slideId)

function repaint(transition?: StoredMotion): Promise<void> {
  setOverlayTransition(transition)
  return repaintOverlaysOnOutputs().finally(() => setOverlayTransition(undefined))
}

function setLeaving(ovcOverlayLeaving: Record<string, OverlayLeave>, gone: readonly string[] = []): void {
  const ovcActiveOverlayIds = getState().ovcActiveOverlayIds.filter((id) => !gone.includes(id))
  setState({ ovcOverlayLeaving, ...(gone.length > 0 && { ovcActiveOverlayIds }) })
  clearTimeout(leaveTimer)
  const next = Math.min(...Object.values(ovcOverlayLeaving).map(({ clearAtHostMs }) => clearAtHostMs))
  if (Number.isFinite(next)) leaveTimer = setTimeout(finishDueOverlayLeaves, Math.max(0, next - Date.now()))
}

function finishDueOverlayLeaves(): void {
  const records = Object.entries(getState().ovcOverlayLeaving)
  const due = records.filter(([, { clearAtHostMs }]) => clearAtHostMs <= Date.now() + 1)
  setLeaving(
    Object.fromEntries(records.filter((record) => !due.includes(record))),
    due.map(([id]) => id),
  )
  if (due[0]) void repaint(due[0][1].offHint)
}

function beginOverlayLeave(ids: string[], leaveMs: number, how: { together?: boolean; offHint?: StoredMotion }) {
  const { together, offHint } = how
  const pending = Object.entries(getState().ovcOverlayLeaving)
  const startAtHostMs = Date.now()
  const others = together ? pending.map(([, { clearAtHostMs }]) => clearAtHostMs) : []
  const clearAtHostMs = Math.max(startAtHostMs + Math.min(leaveMs, LONGEST_LEAVE_MS), ...others)
  setLeaving(
    Object.fromEntries([
      ...ids.map((id) => [id, { startAtHostMs, clearAtHostMs, leaveMs, ...(offHint && { offHint }) }]),
      ...pending.map(([id, record]) => [id, together ? { ...record, clearAtHostMs } : record]),
    ]),
  )
  return repaint()
}

function forgetHideTimer(slideId: string): void {
  clearTimeout(hideTimers.get(slideId))
  hideTimers.delete(slideId)
}
/** For a clear of everything, which sends the picture itself. */
export function resetOverlays(): void {
  for (const slideId of hideTimers.keys()) forgetHideTimer(slideId)
  setLeaving({}, getState().ovcActiveOverlayIds)
}

/** One that is on its way out comes back from where it is. */
export async function ovcToggleOverlay(slideId: string, transitionOverride?: OverlayTransitions): Promise<void> {
  if (consolePorts.relay({ name: 'ov_toggle_overlay', slideId, ...(transitionOverride && { transitionOverride }) }))
    return
  forgetHideTimer(slideId)
  const isShowing = !isOn(slideId)
  const transition = isShowing ? transitionOverride?.on : transitionOverride?.off
  const leaveMs = overlayLeaveMs([slideId])
  const { ovcActiveOverlayIds: active, ovcOverlayLeaving } = getState()
  const { [slideId]: leave, ...stillLeaving } = ovcOverlayLeaving
  const leaves = !isShowing && leaveMs > 0
  if (leave) setLeaving(stillLeaving)
  else if (!leaves)
    setState({ ovcActiveOverlayIds: isShowing ? [...active, slideId] : active.filter((id) => id !== slideId) })
  const painted = leaves ? beginOverlayLeave([slideId], leaveMs, { offHint: transition }) : repaint(transition)
  const details = { ...(leaveMs > 0 && { leaveMs }), ...(transition && { transition }) }
  tellAudience((audience) => audience.overlay({ action: isShowing ? 'show' : 'hide', slideId, ...details }))
  await painted
}

export async function ovcShowOverlayFor(slideId: string, forMs: number, transitions?: OverlayTransitions) {
  const toggled = ovcToggleOverlay(slideId, transitions)
  const hide = () => void (isOn(slideId) && ovcToggleOverlay(slideId, transitions))
  if (isOn(slideId) && forMs > 0) hideTimers.set(slideId, setTimeout(hide, forMs))
  await toggled
}

export async function ovcClearOverlays({ fromSession = false } = {}): Promise<void> {
  if (consolePorts.relay({ name: 'ov_clear_overlays' })) return
  const { ovcActiveOverlayIds: active } = getState()
  const shown = active.filter(isOn)
  const leaveMs = overlayLeaveMs(shown)
  const leaves = leaveMs > 0 || active.some(isLeaving)
  if (!leaves) resetOverlays()
  const painted = leaves ? beginOverlayLeave(shown, leaveMs, { together: true }) : active.length > 0 && repaint()
  if (!fromSession && !leaves) tellAudience((audience) => audience.overlay({ action: 'clear' }))
  for (const slideId of fromSession || !leaves ? [] : shown)
    tellAudience((audience) => audience.overlay({ action: 'hide', slideId, ...(leaveMs > 0 && { leaveMs }) }))
  await painted
}
