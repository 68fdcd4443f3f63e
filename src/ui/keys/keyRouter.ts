import { nameOfKey } from './chords.ts'

/** Answers true when it took the press; then nobody else gets it. */
export type KeyHandler = (event: KeyboardEvent) => boolean

/** In this order: what lies on top of the window is asked first, the commands last. */
const places = ['overlay', 'mode', 'commands'] as const
export type KeyPlace = (typeof places)[number]

const handlers = new Map<KeyPlace, KeyHandler[]>(places.map((place) => [place, []]))

/** Every key that a whole screen listens for goes through here. The latest of one place is asked first. */
export function onKeys(place: KeyPlace, handler: KeyHandler): () => void {
  handlers.get(place)!.unshift(handler)
  return () => {
    handlers.set(
      place,
      handlers.get(place)!.filter((one) => one !== handler),
    )
  }
}

function routeKey(event: KeyboardEvent): void {
  // The half-typed letter of an input method is no command.
  if (event.isComposing) return
  if (!places.some((place) => handlers.get(place)!.some((handler) => handler(event)))) {
    const isSelectAll = (event.ctrlKey || event.metaKey) && nameOfKey(event) === 'a'
    // The browser would mark every word of the window, as on a page.
    if (isSelectAll && !isEditableTarget(event.target)) event.preventDefault()
    return
  }
  event.preventDefault()
  event.stopImmediatePropagation()
}

const editables = [
  'input:not([type=button], [type=checkbox], [type=radio], [type=submit], [type=reset])',
  '[role=separator][tabindex]',
  'textarea, select, [contenteditable]:not([contenteditable=false])',
  ...['slider', 'spinbutton', 'textbox', 'combobox', 'listbox'].map((role) => `[role=${role}]`),
].join(', ')
/** The element takes letters and arrows itself. */
export const isEditableTarget = (target: EventTarget | null): boolean =>
  Boolean((target as HTMLElement | null)?.closest?.(editables))
/** A question or a menu keeps the keys: the slide behind it must not change. */
export const isInDialog = (target: EventTarget | null): boolean =>
  Boolean((target as HTMLElement | null)?.closest?.('[role="dialog"], [role="menu"], [role="listbox"]'))

/** Once, before a screen can listen by itself. */
export function listenForKeys(): () => void {
  window.addEventListener('keydown', routeKey, true)
  return () => window.removeEventListener('keydown', routeKey, true)
}
