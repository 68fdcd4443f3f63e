import {
  CONSOLE_PAGE_TYPE,
  type ButtonAction,
  type ControlButton,
  type ControlPage,
} from '../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { readSettingsFile, writeSettingsFile } from '../services/app/settingsFiles.ts'
import { toastService } from '../services/app/toastService.ts'
import { getWorkspaceRoot } from '../services/app/workspaceRoot.ts'
import { isRecord } from '../services/projectFolder/model/equality.ts'

export const controlPagesFile = 'control-pages.json'
const { getState, setState } = useEditorStore

/** Changes are made in what was read, not in the store's copy: whatever is not understood goes back as it came. */
type StoredPages = { pages: unknown[] }
type Stored = Record<string, unknown> & { id: string }
const hasId = (value: unknown): value is Stored => isRecord(value) && typeof value.id === 'string'
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

const toButton = ({ id, label, action }: Stored): ControlButton => ({
  id,
  label: textOf(label),
  action: isRecord(action) ? (action as unknown as ButtonAction) : { type: 'none' },
})
const toPage = ({ id, type, buttons }: Stored): ControlPage => ({
  id,
  type: textOf(type),
  buttons: Array.isArray(buttons) ? buttons.filter(hasId).map(toButton) : [],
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
async function changeButtons(pageId: string, change: (buttons: unknown[]) => unknown[]): Promise<boolean> {
  const isSaved = await inTurn(async (root) => {
    const file = await read(root)
    const page = file.pages.filter(hasId).find(({ id }) => id === pageId)
    const buttons = page?.buttons ?? []
    if (!page || !Array.isArray(buttons)) throw new Error(`page ${pageId} takes no buttons`)
    page.buttons = change(buttons)
    await writeSettingsFile(controlPagesFile, file, root)
    show(file)
  })
  if (!isSaved) toastService.error('The buttons could not be saved.')
  return isSaved
}

export type ButtonFields = Omit<ControlButton, 'id'>

export const ctrlAddButton = (pageId: string, fields: ButtonFields): Promise<boolean> =>
  changeButtons(pageId, (buttons) => [...buttons, { id: crypto.randomUUID(), ...fields }])

export const ctrlUpdateButton = (pageId: string, buttonId: string, patch: Partial<ButtonFields>): Promise<boolean> =>
  changeButtons(pageId, (buttons) => {
    const button = buttons.filter(hasId).find(({ id }) => id === buttonId)
    if (!button) throw new Error(`button ${buttonId} was removed meanwhile`)
    return buttons.with(buttons.indexOf(button), { ...button, ...patch })
  })

export const ctrlRemoveButton = (pageId: string, buttonId: string): Promise<boolean> =>
  changeButtons(pageId, (buttons) => buttons.filter((button) => !hasId(button) || button.id !== buttonId))
