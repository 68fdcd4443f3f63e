import { isSectionHeader } from './items.ts'
import type { Playlist, PlaylistItem } from './records.ts'

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** "m:ss" */
export function formatLength(seconds = 0): string {
  const whole = Math.max(0, Math.floor(seconds))
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}
/** As a length, with the hours in front once there are some. */
export function formatTotal(seconds: number): string {
  if (seconds < 3600) return formatLength(seconds)
  return `${Math.floor(seconds / 3600)}:${formatLength(seconds % 3600).padStart(5, '0')}`
}

/** "m:ss", "h:mm:ss", or minutes alone; nothing typed is no length. Null for anything else. */
export function parseLength(text: string): number | null {
  const parts = text.trim().split(':')
  if (parts.length === 1) return /^\d{0,3}$/.test(parts[0]!) ? Number(parts[0]) * 60 : null
  if (!/^\d{0,3}(:[0-5]?\d){1,2}$/.test(text.trim())) return null
  return parts.reduce((seconds, part) => seconds * 60 + Number(part), 0)
}

export function lengthFromFields(minutes: string, seconds: string): number {
  const read = (text: string) => Math.max(0, Math.floor(Number(text)) || 0)
  return read(minutes) * 60 + Math.min(59, read(seconds))
}

/** A section's bar keeps the length that it had as a timed item, but takes no time. */
const plannedSeconds = (item: PlaylistItem) => (isSectionHeader(item) ? 0 : (item.lengthSec ?? 0))

export interface Timetable {
  /** "HH:MM" by row; empty while the service has no start. */
  starts: ReadonlyMap<string, string>
  ends: string | null
  totalSec: number
}
export function timetableOf({ items, serviceStart }: Pick<Playlist, 'items' | 'serviceStart'>): Timetable {
  const [, hours, minutes] = /^(\d\d?):(\d\d)/.exec(serviceStart ?? '') ?? []
  const clockAfter = (seconds: number) => {
    const minute = Number(hours) * 60 + Number(minutes) + Math.floor(seconds / 60)
    return `${twoDigits(Math.floor(minute / 60) % 24)}:${twoDigits(minute % 60)}`
  }
  const starts = new Map<string, string>()
  let totalSec = 0
  for (const item of items) {
    if (hours) starts.set(item.id, clockAfter(totalSec))
    totalSec += plannedSeconds(item)
  }
  return { starts, ends: hours ? clockAfter(totalSec) : null, totalSec }
}

/** The time on this machine's clock, as a playlist keeps its start. */
export function serviceStartOf(instant: string | undefined): string | undefined {
  const time = new Date(instant ?? '')
  return Number.isNaN(time.getTime()) ? undefined : `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}
