/** A field that has done its work gives the keys back: with the focus it would keep them, undo among them. */
export function releaseFocus(field: HTMLElement): void {
  const dialog = field.closest<HTMLElement>('[role=dialog]')
  field.blur()
  // Without the focus the window around the field would miss the next Escape.
  dialog?.focus()
}
