import type {
  ConsoleViewPreferences,
  OutputDestination,
  PresentingWorkspace,
  RenderSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../../../services/app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../../../services/app/workspaceRoot.ts'
import { isRecord } from '../../../services/projectFolder/model/equality.ts'
import { generateUuid } from '../../../services/projectFolder/model/ids.ts'
import { ovcRerenderLiveSlide } from '../air/activation.ts'
import { consolePorts } from '../ports.ts'

const fileName = 'presenting.json'
const { getState, setState } = useEditorStore

/** One picture, the program, and the bus that drives it. */
export function createDefaultWorkspace(): PresentingWorkspace {
  const id = generateUuid()
  const none = { slideId: null }
  return {
    renderSources: [{ id, label: 'Program' }],
    buses: [
      { id: generateUuid(), name: 'Main', renderSourceIds: [id], preview: none, program: { ...none }, mode: 'follow' },
    ],
    destinations: [],
    programRenderSourceId: id,
    diagramPositions: {},
    activePlaylistRef: null,
    layerVisibilityByFormat: {},
    backgroundMotionByFormat: {},
    ui: {},
  }
}

const isPublic = ({ kind }: OutputDestination) => kind === 'rtmp' || kind === 'broadcast'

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

function complete(stored: Partial<PresentingWorkspace>): PresentingWorkspace {
  const fresh = createDefaultWorkspace()
  const hasProgram = stored.renderSources?.some(({ id }) => id === stored.programRenderSourceId)
  if (!hasProgram || !stored.buses?.length) return { ...fresh, ui: stored.ui ?? {} }
  return { ...fresh, ...stored, destinations: (stored.destinations ?? []).map(restoreDestination) }
}

/** Null when there is none, and when what is there is no record of a workspace: that is kept beside it. */
async function readStored(): Promise<Partial<PresentingWorkspace> | null> {
  const fs = globalThis.desktopAPI?.fs
  if (!fs) return null
  const bytes = await readSettingsFile(fileName)
  if (!bytes) return null
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (isRecord(value)) return value as Partial<PresentingWorkspace>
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
  setState({ ovcWorkspace: { ...workspace, ...change(workspace) } })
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

export async function ovcSetRenderSourceIntent(
  id: string,
  intent: RenderSource['intent'],
  { layoutMode }: Pick<RenderSource, 'layoutMode'> = {},
): Promise<void> {
  const next = { intent: intent ?? null, ...(layoutMode && { layoutMode }) }
  changeWorkspace(({ renderSources }) => ({
    renderSources: renderSources.map((source) => (source.id === id ? { ...source, ...next } : source)),
  }))
  await ovcRerenderLiveSlide()
  await consolePorts.audience.contentChanged()
}
export const ovcSetWorkspaceUi = (ui: Partial<ConsoleViewPreferences>): void =>
  changeWorkspace((workspace) => ({ ui: { ...workspace.ui, ...ui } }))
