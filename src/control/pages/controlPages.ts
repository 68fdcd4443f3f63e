import {
  CONSOLE_PAGE_TYPE,
  type ButtonAction,
  type ControlButton,
  type ControlPage,
  type PageLook,
} from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { readSettingsFile, writeSettingsFile } from '../../services/app/settingsFiles.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { isRecord } from '../../model/equality.ts'
import { defaultLayoutTheme } from '../../hooks/home/homePage.ts'
import { isLayoutNode, type LayoutNode } from '../../hooks/home/layoutTree.ts'

export const controlPagesFile = 'control-pages.json'
const { getState, setState } = useEditorStore

/** Changes are made in what was read, not in the store's copy: whatever is not understood goes back as it came. */
type StoredPages = { pages: unknown[] }
type Stored = Record<string, unknown> & { id: string }
const hasId = (value: unknown): value is Stored => isRecord(value) && typeof value.id === 'string'
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

const toButton = ({ id, label, action, hotkey, designFile, designPicture, hasDesign }: Stored): ControlButton => ({
  id,
  label: textOf(label),
  action: isRecord(action) ? (action as unknown as ButtonAction) : { type: 'none' },
  hotkey: textOf(hotkey),
  designFile: textOf(designFile),
  designPicture: textOf(designPicture).startsWith('data:image/') ? textOf(designPicture) : '',
  hasDesign: hasDesign === true,
})
const firstLayout: LayoutNode = {
  type: 'leaf',
  id: 'buttons',
  components: [{ id: 'buttons', type: 'buttons', config: {} }],
}
const toPage = ({ id, name, type, buttons, layout, theme }: Stored): ControlPage => ({
  id,
  name: type === CONSOLE_PAGE_TYPE ? 'Console' : textOf(name) || 'Page',
  type: textOf(type),
  buttons: Array.isArray(buttons) ? buttons.filter(hasId).map(toButton) : [],
  layout: isLayoutNode(layout) ? layout : firstLayout,
  ...(isRecord(theme) && { theme: { ...defaultLayoutTheme, ...theme } }),
})

async function read(root: string): Promise<StoredPages> {
  const bytes = await readSettingsFile(controlPagesFile, root)
  const file: unknown = bytes ? JSON.parse(new TextDecoder().decode(bytes)) : { pages: [] }
  if (!isRecord(file) || !Array.isArray(file.pages)) throw new Error(`${controlPagesFile} holds no pages`)
  const pages: unknown[] = file.pages
  if (pages.some((page) => hasId(page) && page.type === CONSOLE_PAGE_TYPE)) return { ...file, pages }
  return { ...file, pages: [...pages, { id: 'orvane-console', type: CONSOLE_PAGE_TYPE, buttons: [] }] }
}

function show({ pages }: StoredPages): void {
  const ctrlPages = pages.filter(hasId).map(toPage)
  setState({ ctrlPages })
  if (ctrlPages.some(({ id }) => id === getState().ctrlActivePageId)) return
  getState().ctrlSetActivePage(ctrlPages.find(({ type }) => type === CONSOLE_PAGE_TYPE)!.id)
}

let turns: Promise<unknown> = Promise.resolve()
/** False when the work failed. */
function inTurn(work: (root: string) => Promise<void>): Promise<boolean> {
  const turn = turns.then(getWorkspaceRoot).then(work)
  return (turns = turn.then(
    () => true,
    (error: unknown) => {
      console.warn(`[ctrl] ${controlPagesFile}:`, error)
      return false
    },
  ))
}

/** False when the file can't be read now. */
export const loadControlPages = (): Promise<boolean> => inTurn(async (root) => show(await read(root)))

/** False when it was not saved; the person was told. */
async function changePages(what: string, change: (pages: unknown[]) => unknown[]): Promise<boolean> {
  const isSaved = await inTurn(async (root) => {
    const before = await read(root)
    const file = { ...before, pages: change(before.pages) }
    await writeSettingsFile(controlPagesFile, file, root)
    show(file)
  })
  if (!isSaved) toastService.error(`${what} could not be saved.`)
  return isSaved
}
const changePage = (what: string, pageId: string, patchOf: (page: Stored) => object) =>
  changePages(what, (pages) => {
    const page = pages.filter(hasId).find(({ id }) => id === pageId)
    if (!page) throw new Error(`page ${pageId} was removed meanwhile`)
    return pages.with(pages.indexOf(page), { ...page, ...patchOf(page) })
  })
const changeButtons = (pageId: string, change: (buttons: unknown[]) => unknown[]) =>
  changePage('The buttons', pageId, ({ buttons = [] }) => {
    if (!Array.isArray(buttons)) throw new Error(`page ${pageId} takes no buttons`)
    return { buttons: change(buttons) }
  })

/** Shows it at once. */
export async function ctrlAddPage(name: string): Promise<boolean> {
  const page = { id: crypto.randomUUID(), name, type: 'custom', buttons: [], layout: firstLayout }
  const isSaved = await changePages('The page', (pages) => [...pages, page])
  if (isSaved) getState().ctrlSetActivePage(page.id)
  return isSaved
}
export const ctrlUpdatePage = (pageId: string, patch: Partial<PageLook> & { name?: string }): Promise<boolean> =>
  changePage('The page', pageId, () => patch)
export const ctrlRemovePage = (pageId: string): Promise<boolean> =>
  changePages('The pages', (pages) => pages.filter((page) => !hasId(page) || page.id !== pageId))

export type ButtonFields = Omit<ControlButton, 'id'>

export const ctrlAddButton = (pageId: string, fields: ButtonFields & { id?: string }): Promise<boolean> =>
  changeButtons(pageId, (buttons) => [...buttons, { id: crypto.randomUUID(), ...fields }])

export const ctrlUpdateButton = (pageId: string, buttonId: string, patch: Partial<ButtonFields>): Promise<boolean> =>
  changeButtons(pageId, (buttons) => {
    const button = buttons.filter(hasId).find(({ id }) => id === buttonId)
    if (!button) throw new Error(`button ${buttonId} was removed meanwhile`)
    return buttons.with(buttons.indexOf(button), { ...button, ...patch })
  })

export const ctrlRemoveButton = (pageId: string, buttonId: string): Promise<boolean> =>
  changeButtons(pageId, (buttons) => buttons.filter((button) => !hasId(button) || button.id !== buttonId))
