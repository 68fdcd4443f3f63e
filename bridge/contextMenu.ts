const editable = 'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type=range], [type=color])'

/** Elsewhere the browser's own menu would offer to go back, to load the page again or to save it. */
export function keepMenuForText(): void {
  addEventListener('contextmenu', (event) => {
    const target = event.composedPath()[0]
    const isText = target instanceof Element && target.closest(editable) !== null
    if (!isText && !getSelection()?.toString()) event.preventDefault()
  })
}
