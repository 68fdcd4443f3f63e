import type { PageLink } from '../../../bridge/pageClient.ts'
import type { FromSideRoad, ToSideRoad } from './sideRoad.worker.ts'

let worker: Worker | undefined

/**
 * A thread that talks to the host beside this page. What comes all the time, such as sound, goes this way: on a busy page
 * it would queue up before the operator's clicks. Null where the page has no host.
 */
export function openSideRoad(): { send(message: ToSideRoad, transfer?: Transferable[]): void } | null {
  const { host } = globalThis as { host?: PageLink }
  if (!host?.sideAddress) return null
  if (!worker) {
    const started = (worker = new Worker(new URL('./sideRoad.worker.ts', import.meta.url), { type: 'module' }))
    const connect = () => started.postMessage({ address: host.sideAddress!() } satisfies ToSideRoad)
    started.addEventListener('message', ({ data }: MessageEvent<FromSideRoad>) => data.kind === 'lost' && connect())
    connect()
  }
  const road = worker
  return { send: (message, transfer = []) => road.postMessage(message, transfer) }
}
