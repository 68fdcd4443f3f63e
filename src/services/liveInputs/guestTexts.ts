import type { InputReport } from './openers.ts'

const held = 'Hidden while the window is recorded'
const absent = {
  waiting: { status: 'connecting', message: 'Waiting for the guest to join', label: 'Waiting — send them the link' },
  connecting: { status: 'connecting', message: 'Connecting to the guest', label: 'Connecting…' },
  'hidden-for-recording': { status: 'offline', message: held, label: held },
  dropped: { status: 'offline', message: 'The guest dropped', label: 'Dropped — they can rejoin with the same link' },
} as const
const absenceOf = (state: string) => absent[state in absent ? (state as keyof typeof absent) : 'dropped']

export function guestInputStatus(state: string): InputReport {
  if (state === 'connected') return { status: 'live' }
  const { status, message } = absenceOf(state)
  return { status, message, hidesPicture: true }
}
export function guestConnectionLabel(
  state: string,
  picture: { width: number; height: number; fps: number } | null,
  admittedAt: number | null,
): string {
  if (state !== 'connected') return absenceOf(state).label
  if (admittedAt === null) return 'In the lobby — only you see them'
  const parts = ['Connected', picture && `${picture.width}×${picture.height}`, picture?.fps && `${picture.fps} fps`]
  return parts.filter(Boolean).join(' · ')
}
