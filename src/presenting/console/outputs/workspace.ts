import type {
  ConsoleViewPreferences,
  OutputDestination,
  PresentingWorkspace,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../../../services/app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../../../services/app/workspaceRoot.ts'
import { isRecord } from '../../../model/equality.ts'
import { generateUuid } from '../../../model/ids.ts'
import { createBus, migrateWorkspaceRenderSources, reconcileBuses } from './upkeep.ts'
import { soundList, soundText } from '../../../services/projectFolder/storage/soundRecords.ts'

const fileName = 'presenting.json'
const { getState, setState } = useEditorStore

/** One picture, the program, and the bus that drives it. */
export function createDefaultWorkspace(): PresentingWorkspace {
  const id = generateUuid()
  return {
    renderSources: [{ id, label: 'Program', intent: null }],
    buses: [createBus('Main', [id])],
    destinations: [],
    programRenderSourceId: id,
    diagramPositions: {},
    activePlaylistRef: null,
    layerVisibilityByFormat: {},
    backgroundMotionByFormat: {},
    ui: {},
  }
}

/** Strangers would see it. */
export const isPublic = ({ kind }: OutputDestination) => kind === 'rtmp' || kind === 'broadcast'

/** Nothing runs yet, and what strangers would see never comes back on by itself. */
function restoreDestination(stored: OutputDestination): OutputDestination {
  const {
    errorMessage: _error,
    recovering: _lost,
    displayCoverage: _covering,
    encoderStartedAtMs: _start,
    ...kept
  } = stored
  return { ...kept, status: 'not-armed', ...(isPublic(stored) && { armedIntent: false }) }
}

function withBuses(workspace: PresentingWorkspace): PresentingWorkspace {
  return { ...workspace, buses: reconcileBuses(workspace.buses, workspace.renderSources).buses }
}

function complete(stored: Partial<PresentingWorkspace>): PresentingWorkspace {
  const fresh = createDefaultWorkspace()
  const renderSources = stored.renderSources?.length ? stored.renderSources : fresh.renderSources
  const program = renderSources.find(({ id }) => id === stored.programRenderSourceId) ?? renderSources[0]!
  const read = {
    ...fresh,
    ...stored,
    renderSources,
    programRenderSourceId: program.id,
    // What a bus showed by itself is not kept: its screens would stay dark.
    buses: (stored.buses ?? []).map((bus) => ({ ...bus, mode: 'follow' as const })),
    destinations: (stored.destinations ?? []).map(restoreDestination),
  }
  return withBuses(migrateWorkspaceRenderSources(read) ?? read)
}

/** One wrong value in the file must not keep every output off. */
function soundWorkspace(stored: Record<string, unknown>): Partial<PresentingWorkspace> {
  const names = [
    ['renderSources', 'label', 'Program'],
    ['buses', 'name', 'Main'],
    ['destinations', 'label', 'Output'],
  ] as const
  for (const [list, field, name] of names) {
    const entries = soundList(stored, list).filter(({ id }) => typeof id === 'string')
    for (const entry of entries) soundText(Object.assign(entry, { [field]: entry[field] ?? name }), field, name)
    stored[list] = entries
  }
  for (const bus of soundList(stored, 'buses')) if (!Array.isArray(bus.renderSourceIds)) bus.renderSourceIds = []
  for (const output of soundList(stored, 'destinations')) if (!isRecord(output.opts)) output.opts = {}
  for (const field of ['diagramPositions', 'layerVisibilityByFormat', 'backgroundMotionByFormat', 'ui'])
    if (!isRecord(stored[field])) delete stored[field]
  return stored
}

/** Null when there is none, and when what is there is no record of a workspace: that is kept beside it. */
async function readStored(): Promise<Partial<PresentingWorkspace> | null> {
  const fs = globalThis.desktopAPI?.fs
  if (!fs) return null
  const bytes = await readSettingsFile(fileName)
  if (!bytes) return null
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (isRecord(value)) return soundWorkspace(value)
  } catch {
    // Told below.
  }
  const path = await settingsPathOf(fileName)
  console.warn(`[ovc] ${path} is damaged; a copy stays beside it.`)
  await fs.writeFile(`${path}.damaged`, bytes)
  return null
}

let canSave = false
let writes: Promise<unknown> = Promise.resolve()

/** Resolves when the newest change lies on the disk. */
export function saveWorkspace(): Promise<unknown> {
  if (!canSave) return Promise.resolve()
  writes = writes.then(() => writeSettingsFile(fileName, getState().ovcWorkspace!))
  writes = writes.catch((error: unknown) => console.error('[ovc] The outputs could not be saved:', error))
  return writes
}

/** The one way to change the workspace: every change is saved. */
export function changeWorkspace(change: (workspace: PresentingWorkspace) => Partial<PresentingWorkspace>): void {
  const workspace = getState().ovcWorkspace ?? createDefaultWorkspace()
  setState({ ovcWorkspace: withBuses({ ...workspace, ...change(workspace) }) })
  void saveWorkspace()
}

let starting: Promise<void> | null = null
async function restore(): Promise<void> {
  let stored: Partial<PresentingWorkspace> | null = null
  try {
    stored = await readStored()
    canSave = true
  } catch (error) {
    // Saving would replace outputs that are only out of reach.
    console.error('[ovc] The outputs could not be read:', error)
  }
  const wasPublic = (stored?.destinations ?? []).filter((one) => isPublic(one) && one.armedIntent)
  setState({
    ovcWorkspace: stored ? complete(stored) : createDefaultWorkspace(),
    ovcRestoredPublicDisarmed: wasPublic.map(({ label }) => label),
  })
}
/** Reads the outputs, once. */
export const startWorkspace = (): Promise<void> => (starting ??= restore())
// Another workspace has its own outputs: these here must not be written over them.
onWorkspaceRootChanged(() => {
  if (!starting) return
  canSave = false
  starting = restore()
})

export const ovcSetWorkspaceUi = (ui: Partial<ConsoleViewPreferences>): void =>
  changeWorkspace((workspace) => ({ ui: { ...workspace.ui, ...ui } }))
