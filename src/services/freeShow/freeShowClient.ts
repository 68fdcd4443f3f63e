import { defaultFreeShowPort } from '../presentationSystems/connectionSettings.ts'
import {
  originOf,
  requestLimitMs,
  timerOf,
  withStartIndexes,
  type Address,
  type FoundProgram,
  type ProgramVersion,
  type RemoteTimer,
  type TimerAnswer,
} from '../presentationSystems/records.ts'
import { isRecord } from '../../model/equality.ts'

const probeLimitMs = 2000

/** The answer as JSON, as text when it is none, and null when it is empty. */
export async function freeShowRequest<Answer = unknown>(
  host: string,
  port: number,
  action: string,
  fields: object = {},
  timeoutMs = requestLimitMs,
): Promise<Answer | string | null> {
  const response = await fetch(`${originOf({ host, port })}/`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ action, ...fields }),
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (!response.ok) throw new Error(`FreeShow API error: ${response.status}`)
  const text = await response.text()
  try {
    return text ? (JSON.parse(text) as Answer) : null
  } catch {
    return text
  }
}

export const probeFreeShow = (host: string, port: number): Promise<ProgramVersion | null> =>
  freeShowRequest(host, port, 'get_output', {}, probeLimitMs).then(
    // Text is the page of some other server.
    (answer) => (typeof answer === 'string' ? null : { application: 'FreeShow' }),
    () => null,
  )

export async function discoverFreeShow(saved: Address): Promise<FoundProgram | null> {
  for (const address of [saved, { host: 'localhost', port: defaultFreeShowPort }]) {
    const version = await probeFreeShow(address.host, address.port)
    if (version) return { ...address, version }
  }
  return null
}

/** FreeShow lists things either in a list or in an object whose keys are their ids. */
export function entriesOf<Entry>(answer: unknown): (Entry & { id: string; name: string })[] {
  const entries: unknown[] = Array.isArray(answer)
    ? answer
    : Object.entries(isRecord(answer) ? answer : {}).map(([id, entry]) => ({ ...(entry as object), id }))
  return entries.filter(isRecord).map((entry) => ({ id: '', name: '', ...(entry as Entry) }))
}

interface Show {
  name?: string
  settings?: { activeLayout?: string }
  slides?: Record<string, { group?: string | null; color?: string; children?: string[] }>
  layouts?: Record<string, { slides?: (string | { id: string })[] }>
}

function outlineOf(id: string, { name = '', settings, slides = {}, layouts = {} }: Show) {
  const order = (layouts[settings?.activeLayout ?? ''] ?? Object.values(layouts)[0])?.slides ?? []
  const byName = new Map<string, { name: string; color: string | undefined; slideCount: number }>()
  for (const entry of order) {
    const slide = slides[typeof entry === 'object' ? entry.id : entry]
    if (!slide) continue
    const groupName = slide.group ?? 'Ungrouped'
    const group = byName.get(groupName) ?? { name: groupName, color: slide.color, slideCount: 0 }
    group.slideCount += 1 + (slide.children?.length ?? 0)
    byName.set(groupName, group)
  }
  const { groups, slideCount } = withStartIndexes([...byName.values()])
  return { id, name, groups, slideCount: slideCount || order.length }
}

export async function getFreeShowShow(host: string, port: number, id: string) {
  try {
    const answer = await freeShowRequest<Show & { show?: Show }>(host, port, 'get_show', { id })
    return answer && typeof answer === 'object' ? outlineOf(id, answer.show ?? answer) : null
  } catch {
    return null
  }
}

/** A local address that the caller releases. */
export async function getFreeShowSlideThumbnail(host: string, port: number, showId: string, index: number) {
  try {
    type Answer = { thumbnail?: string; data?: string }
    const answer = await freeShowRequest<Answer>(host, port, 'get_slide_thumbnail', { showId, index })
    const image = typeof answer === 'string' ? answer : (answer?.thumbnail ?? answer?.data)
    if (!image) return null
    const picture = await fetch(image.startsWith('data:') ? image : `data:image/png;base64,${image}`)
    return URL.createObjectURL(await picture.blob())
  } catch {
    return null
  }
}

export const getFreeShowTimers = async (host: string, port: number): Promise<RemoteTimer[]> =>
  entriesOf<TimerAnswer>(await freeShowRequest(host, port, 'get_timers')).map((timer) =>
    timerOf({ id: timer.id, name: timer.name }, timer),
  )
