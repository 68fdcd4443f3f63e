import type { OverlayLeave, StoredMotion } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { overlayLeaveLimit } from '../../../motion/editing/transitions.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { listOverlays, overlayLeaveMs, setOverlayTransition } from './overlayBundle.ts'
import { repaintOverlaysOnOutputs } from './posting.ts'

const { getState, setState } = useEditorStore

export interface OverlayTransitions {
  on?: StoredMotion
  off?: StoredMotion
}

let leaveTimer: ReturnType<typeof setTimeout> | undefined
const hideTimers = new Map<string, ReturnType<typeof setTimeout>>()

const isLeaving = (slideId: string) => slideId in getState().ovcOverlayLeaving
export const isOverlayOn = (slideId: string) => getState().ovcActiveOverlayIds.includes(slideId) && !isLeaving(slideId)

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
  for (const id of ids) forgetHideTimer(id)
  const pending = Object.entries(getState().ovcOverlayLeaving)
  const startAtHostMs = Date.now()
  const others = together ? pending.map(([, { clearAtHostMs }]) => clearAtHostMs) : []
  const clearAtHostMs = Math.max(startAtHostMs + Math.min(leaveMs, overlayLeaveLimit), ...others)
  setLeaving(
    Object.fromEntries([
      ...ids.map((id) => [id, { startAtHostMs, clearAtHostMs, leaveMs, ...(offHint && { offHint }) }]),
      ...pending.map(([id, record]) => [id, together ? { ...record, clearAtHostMs } : record]),
    ]),
  )
  return repaint()
}

/** It goes by itself, which nobody would see to after a crash of this page. */
export const isTimedOverlay = (slideId: string): boolean => hideTimers.has(slideId)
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
  forgetHideTimer(slideId)
  if (
    consolePorts.relay({
      id: 'ov_toggle_overlay',
      args: { slideId, ...(transitionOverride && { transitionOverride }) },
    })
  )
    return
  await toggleOverlay(slideId, transitionOverride)
}

/** For a change that the live session ordered: it is not told back. */
export async function ovcOverlayVisibilityFromSession(slideId: string, isVisible: boolean): Promise<void> {
  const isKnown = listOverlays(getState()).some(({ slide }) => slide.id === slideId)
  if (isKnown && isOverlayOn(slideId) !== isVisible) await toggleOverlay(slideId, undefined, { fromSession: true })
}
export async function ovcOverlayLeaveFromSession(slideId: string, leaveMs: number): Promise<void> {
  if (!isOverlayOn(slideId)) return
  await (leaveMs > 0 ? beginOverlayLeave([slideId], leaveMs, {}) : ovcOverlayVisibilityFromSession(slideId, false))
}

async function toggleOverlay(slideId: string, transitionOverride?: OverlayTransitions, { fromSession = false } = {}) {
  const isShowing = !isOverlayOn(slideId)
  if (!isShowing) forgetHideTimer(slideId)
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
  if (!fromSession)
    tellAudience((audience) => audience.overlay({ action: isShowing ? 'show' : 'hide', slideId, ...details }))
  await painted
}

/** Where another machine plays the press, the overlay is on only once that machine tells so. */
export function hideOverlayAfter(slideId: string, forMs: number, transitions?: OverlayTransitions): void {
  forgetHideTimer(slideId)
  const hide = () => void (isOverlayOn(slideId) && ovcToggleOverlay(slideId, transitions))
  if (forMs > 0) hideTimers.set(slideId, setTimeout(hide, forMs))
}
export async function ovcShowOverlayFor(slideId: string, forMs: number, transitions?: OverlayTransitions) {
  const isShowing = !isOverlayOn(slideId)
  const toggled = ovcToggleOverlay(slideId, transitions)
  hideOverlayAfter(slideId, isShowing ? forMs : 0, transitions)
  await toggled
}

export async function ovcClearOverlays({ fromSession = false } = {}): Promise<void> {
  if (!fromSession && consolePorts.relay({ id: 'ov_clear_overlays' })) return
  const { ovcActiveOverlayIds: active } = getState()
  const shown = active.filter(isOverlayOn)
  const leaveMs = overlayLeaveMs(shown)
  const leaves = leaveMs > 0 || active.some(isLeaving)
  if (!leaves) resetOverlays()
  const painted = leaves ? beginOverlayLeave(shown, leaveMs, { together: true }) : active.length > 0 && repaint()
  tellAudience((audience) => audience.hideJoinCode())
  if (!fromSession && !leaves) tellAudience((audience) => audience.overlay({ action: 'clear' }))
  for (const slideId of fromSession || !leaves ? [] : shown)
    tellAudience((audience) => audience.overlay({ action: 'hide', slideId, ...(leaveMs > 0 && { leaveMs }) }))
  await painted
}
