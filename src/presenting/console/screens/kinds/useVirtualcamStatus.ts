import { useEffect, useEffectEvent, useState } from 'react'
import type { VirtualcamStatus } from '../../../../../bridge/areas/outputs.ts'

export type VirtualcamReadiness = 'unavailable' | 'not-installed' | 'awaiting-approval' | 'ready' | 'error'
const poll = { waitingMs: 1000, restingMs: 3000 }

export function readinessOf(status: VirtualcamStatus | null): VirtualcamReadiness {
  if (!status?.available) return 'unavailable'
  if (status.deviceAvailable) return 'ready'
  if (status.state === 'failed' || status.errorCode || status.blockedReason) return 'error'
  return ['awaiting-approval', 'reboot-required', 'activated'].includes(status.state)
    ? 'awaiting-approval'
    : 'not-installed'
}

export function useVirtualcamStatus({
  isArmed,
  onReady,
}: {
  isArmed: boolean
  onReady: (status: VirtualcamStatus) => void
}) {
  const [status, setStatus] = useState<VirtualcamStatus | null>(null)
  const [action, setAction] = useState({ busy: false, failure: '' })
  const readiness = readinessOf(status)
  const isWaiting = readiness === 'awaiting-approval' || (isArmed && readiness === 'ready' && !status?.feeding)
  // Also asked at once when an action has ended.
  useEffect(() => {
    const refresh = () => void globalThis.desktopAPI?.orvanePopout.virtualcamStatus().then(setStatus, () => {})
    if (action.busy) return undefined
    refresh()
    const timer = setInterval(refresh, isWaiting ? poll.waitingMs : poll.restingMs)
    return () => clearInterval(timer)
  }, [isWaiting, action])
  const tellReady = useEffectEvent(() => onReady(status!))
  useEffect(() => {
    if (readiness === 'ready') tellReady()
  }, [readiness])

  function run(work: () => Promise<{ ok: boolean; message?: string }>): void {
    setAction({ busy: true, failure: '' })
    void work()
      .catch(({ message }: Error) => ({ ok: false, message }))
      .then(({ ok, message }) => setAction({ busy: false, failure: ok ? '' : message || 'Could not reach the camera' }))
  }
  return { status, readiness, ...action, run }
}
