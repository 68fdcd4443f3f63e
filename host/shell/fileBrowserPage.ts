export interface Place {
  name: string
  path: string
}
export interface FolderEntry {
  name: string
  isFolder: boolean
  /** When it was changed, in words. */
  changed: string
}
export interface FileBrowserView {
  title: string
  mainButton: string
  fieldLabel: string
  places: Place[]
  /** From the top folder to the one that is shown. */
  trail: Place[]
  entries: FolderEntry[]
  text: string
  problem: string
  choosesFolder: boolean
  choosesSeveral: boolean
  makesFolders: boolean
}
export type FileBrowserAction =
  | { kind: 'cancel' }
  | { kind: 'go' | 'make-folder'; to: string; text: string }
  | { kind: 'choose'; names: string[]; text: string }

export const fileBrowserStyles = `
  body { height: 100vh; display: grid; grid-template: auto auto minmax(0, 1fr) auto auto / 150px minmax(0, 1fr); column-gap: 12px }
  h1, footer { grid-column: 1 / -1 }
  aside { grid-row: 2 / 5; overflow: auto }
  aside button { display: block; width: 100%; padding: 6px 10px; text-align: left; font-weight: 400;
    overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
  aside button[aria-current=true] { background: #3a3a3a }
  nav { display: flex; align-items: center; margin-bottom: 6px; overflow-x: auto; white-space: nowrap; scrollbar-width: none }
  nav button { min-width: 24px; flex: none; padding: 4px 6px; font-weight: 400; color: #ccc }
  nav button:last-child { color: #fff; font-weight: 600 }
  nav span { color: #888 }
  ul { margin: 0; padding: 4px; overflow: auto; background: #1e1e1e; border: 1px solid #3e3e42; border-radius: 6px }
  ul:empty::after { content: 'Nothing to choose in this folder'; display: block; padding: 40px; text-align: center; color: #888 }
  li { display: flex; align-items: center; gap: 10px; padding: 5px 8px; border-radius: 4px; content-visibility: auto;
    contain-intrinsic-size: auto 20px }
  li:hover { background: #2a2a2a }
  li[aria-selected=true] { background: #4a9eff40 }
  li::before { content: ''; flex: none; width: 16px; height: 16px; background: #aaa;
    clip-path: polygon(15% 0, 60% 0, 88% 28%, 88% 100%, 15% 100%) }
  li.folder::before { background: #4a9eff; clip-path: polygon(0 10%, 38% 10%, 50% 25%, 100% 25%, 100% 90%, 0 90%) }
  li span { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap }
  li small { color: #888 }
  label { display: flex; align-items: center; gap: 10px; margin-top: 10px; color: #ccc }
  footer { align-items: center; flex-wrap: nowrap }
  footer p { flex: 1; margin: 0; color: #ff9800 }`

/** Runs in the dialog's blank page, sent as text: it may use nothing from outside itself. */
export function drawFileBrowser(view: FileBrowserView): Promise<FileBrowserAction> {
  let answer: (action: FileBrowserAction) => void = () => {}
  const add = <T extends keyof HTMLElementTagNameMap>(parent: Element, tag: T, textContent = '') =>
    parent.appendChild(Object.assign(document.createElement(tag), { textContent }))
  const addButton = (parent: Element, text: string, onclick: () => void) =>
    Object.assign(add(parent, 'button', text), { onclick })
  const { body } = document
  body.setAttribute('role', 'dialog')
  body.setAttribute('aria-label', view.title)
  add(body, 'h1', view.title)
  const [places, trail, list] = [add(body, 'aside'), add(body, 'nav'), add(body, 'ul')]
  const label = add(body, 'label', view.fieldLabel)
  const field = Object.assign(add(label, 'input'), { value: view.text, spellcheck: false })
  const footer = add(body, 'footer')
  const go = (to: string) => answer({ kind: 'go', to, text: field.value })

  for (const { name, path } of view.places)
    addButton(places, name, () => go(path)).ariaCurrent = String(path === view.trail.at(-1)?.path)
  for (const [index, { name, path }] of view.trail.entries()) {
    if (index) add(trail, 'span', '›')
    addButton(trail, name, () => go(path))
  }
  trail.scrollLeft = trail.scrollWidth

  let marked: number[] = []
  const mark = (indices: number[]) => {
    for (const index of marked) list.children[index]!.ariaSelected = 'false'
    marked = indices
    for (const index of marked) list.children[index]!.ariaSelected = 'true'
    list.children[marked.at(-1) ?? -1]?.scrollIntoView({ block: 'nearest' })
    const entries = marked
      .map((index) => view.entries[index]!)
      .filter(({ isFolder }) => isFolder === view.choosesFolder)
    if (entries.length) field.value = entries.map(({ name }) => name).join(', ')
  }
  const choose = () => {
    const entries = marked.map((index) => view.entries[index]!)
    if (entries.length === 1 && entries[0]!.isFolder && !view.choosesFolder) return go(entries[0]!.name)
    const names = entries.filter(({ isFolder }) => isFolder === view.choosesFolder).map(({ name }) => name)
    answer({ kind: 'choose', names, text: field.value })
  }
  const markByClick = (index: number, { ctrlKey, metaKey, shiftKey }: MouseEvent) => {
    const first = marked[0] ?? index
    if (!view.choosesSeveral || !(ctrlKey || metaKey || shiftKey)) return mark([index])
    if (shiftKey)
      return mark(
        Array.from({ length: Math.abs(index - first) + 1 }, (_, step) => first + step * Math.sign(index - first)),
      )
    mark(marked.includes(index) ? marked.filter((other) => other !== index) : [...marked, index])
  }
  Object.assign(list, { role: 'listbox', ariaLabel: 'Files and folders' })
  for (const [index, { name, isFolder, changed }] of view.entries.entries()) {
    const row = Object.assign(add(list, 'li'), { role: 'option', ariaLabel: name, className: isFolder ? 'folder' : '' })
    add(row, 'span', name)
    add(row, 'small', changed)
    row.onmousedown = (event) => (event.preventDefault(), markByClick(index, event))
    row.ondblclick = () => (isFolder ? go(name) : choose())
  }
  field.oninput = () => mark([])

  const askForFolderName = (button: HTMLElement) => {
    const name = Object.assign(document.createElement('input'), {
      value: 'New folder',
      ariaLabel: 'Name of the new folder',
    })
    const make = () => answer({ kind: 'make-folder', to: name.value.trim(), text: field.value })
    const create = addButton(footer, 'Create folder', make)
    name.onkeydown = (event) => event.key === 'Enter' && (event.stopPropagation(), make())
    button.replaceWith(name, create)
    name.select()
  }
  if (view.makesFolders) {
    const button: HTMLElement = addButton(footer, 'New folder', () => askForFolderName(button))
  }
  add(footer, 'p', view.problem).role = 'alert'
  addButton(footer, 'Cancel', () => answer({ kind: 'cancel' }))
  addButton(footer, view.mainButton, choose).className = 'main'

  onkeydown = ({ key, target }) => {
    const step = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
    const next = (marked.at(-1) ?? -1) + step
    if (step && view.entries[next]) mark([next])
    if (key === 'Escape') answer({ kind: 'cancel' })
    if (key === 'Enter' && !(target instanceof HTMLButtonElement)) choose()
  }
  field.focus()
  field.select()
  return new Promise((resolve) => (answer = resolve))
}
