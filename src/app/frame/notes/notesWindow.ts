import { readLocal, writeLocal } from '../../../services/app/localValues.ts'
import { joined } from '../../../ui/requests/joined.ts'

export interface WindowBox {
  x: number
  y: number
  w: number
  h: number
}
interface NotesWindow extends WindowBox {
  isOpen: boolean
}
const notesWindowSize = { minWidth: 260, minHeight: 180, maxWidth: 900, maxHeight: 900 }
/** What stays in sight, so that the window can be pulled back. */
const leastVisible = { width: 80, height: 40 }
const storageKey = 'hesk-editor-notes-window'

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), Math.max(least, most))

/** In the program's window, whatever size that has now. */
export function placeInViewport<T extends { x: number; y: number }>(box: T, viewport = currentViewport()): T {
  const x = clamp(box.x, 0, viewport.width - leastVisible.width)
  return { ...box, x, y: clamp(box.y, 0, viewport.height - leastVisible.height) }
}
const currentViewport = () => ({
  width: globalThis.innerWidth || 1280,
  height: globalThis.innerHeight || 800,
})
export const withSize = <T extends WindowBox>(box: T, w: number, h: number): T => ({
  ...box,
  w: clamp(w, notesWindowSize.minWidth, notesWindowSize.maxWidth),
  h: clamp(h, notesWindowSize.minHeight, notesWindowSize.maxHeight),
})

function stored(): NotesWindow {
  const first = { isOpen: false, x: currentViewport().width - 400, y: 72, w: 360, h: 320 }
  const kept = readLocal<Partial<NotesWindow>>(storageKey)
  const isWhole = kept && ['x', 'y', 'w', 'h'].every((key) => Number.isFinite(kept[key as keyof WindowBox]))
  return isWhole ? { ...first, ...kept } : first
}
/** Outlives changes of the mode, and restarts. */
export const notesWindow = joined<NotesWindow>(stored())

export function changeNotesWindow(change: Partial<NotesWindow>): void {
  notesWindow.join(change)
  writeLocal(storageKey, notesWindow())
}
/** Whole, where the program's window is large enough: that may have become smaller since. */
export function bringNotesIntoView(change: Partial<NotesWindow> = {}): void {
  const { x, y, w, h } = notesWindow()
  const { width, height } = currentViewport()
  changeNotesWindow({ ...change, x: clamp(x, 0, width - w), y: clamp(y, 0, height - h) })
}
export const toggleNotesWindow = (): void =>
  notesWindow().isOpen ? changeNotesWindow({ isOpen: false }) : bringNotesIntoView({ isOpen: true })
