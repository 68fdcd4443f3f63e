const control = 'button, a, label, [role=button], [role=option], [role^=menuitem], [role=tab], [role=treeitem]'

/**
 * Browsers drop a click when what lay under the pointer was replaced before the button came up: a tile whose picture
 * arrives at that moment. The person pressed it all the same.
 */
export function keepPresses(page: Document): void {
  let pressed: { on: Element; under: Element } | null = null
  const onPress = ({ button, target }: MouseEvent) => {
    const on = button === 0 && target instanceof Element ? target.closest(control) : null
    pressed = on && { on, under: target as Element }
  }
  const onRelease = (release: MouseEvent) => {
    const press = pressed
    pressed = null
    if (!press || press.under.isConnected || !press.on.contains(release.target as Node)) return
    const { detail, clientX, clientY, ctrlKey, shiftKey, altKey, metaKey } = release
    const how = { detail, clientX, clientY, ctrlKey, shiftKey, altKey, metaKey, bubbles: true, cancelable: true }
    const send = (type: string) => press.on.dispatchEvent(new MouseEvent(type, { ...how, view: window }))
    // As a browser does: once the button is up everywhere.
    setTimeout(() => {
      send('click')
      if (detail === 2) send('dblclick')
    })
  }
  page.addEventListener('mousedown', onPress, true)
  page.addEventListener('mouseup', onRelease, true)
}
