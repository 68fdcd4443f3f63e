import { useEffect, useState } from 'react'
import { toastService } from '../app/toastService.ts'
import { getPlanningCenter, restoredPlanningCenter } from './PlanningCenterDataProvider.ts'

const connect = (): Promise<void> =>
  getPlanningCenter()
    .connect()
    .catch((error: unknown) => toastService.error((error as Error).message))

/** `connected` is null until it is known. */
export function usePlanningCenterConnection(): { connected: boolean | null; connect: () => Promise<void> } {
  const [connected, setConnected] = useState<boolean | null>(null)
  useEffect(() => {
    const read = () => void restoredPlanningCenter().then((service) => setConnected(service.isConnected()))
    read()
    window.addEventListener('pco-auth-changed', read)
    return () => window.removeEventListener('pco-auth-changed', read)
  }, [])
  return { connected, connect }
}
