import type { LocalServerStatus } from '../../../bridge/areas/media.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'

export type ServerName = 'renderApi' | 'controlApi'
interface LocalServerWords {
  needsHost: string
  intro: string
  offText: string
  label: string
}

export const localServerWords: Record<ServerName, LocalServerWords> = {
  renderApi: {
    label: 'Render API',
    needsHost: 'The render API needs the desktop app.',
    intro:
      'Let other programs on this computer ask Hesk Editor to fill in a design and send back a finished image — no account needed, ever.',
    offText: 'Nothing is listening. Turn this on to accept render requests.',
  },
  controlApi: {
    label: 'Control API',
    needsHost: 'The control API needs the desktop app.',
    intro: `Let a Stream Deck (via Bitfocus Companion's built-in "Generic HTTP Request" action) take and preview scenes on a bus — no separate module to install.`,
    offText: 'Nothing is listening. Turn this on so a Stream Deck can drive it.',
  },
}

export const localServer = (name: ServerName) => globalThis.desktopAPI?.[name]
/** Whether this edition's host has the server at all. */
export const hasLocalServer = async (name: ServerName): Promise<boolean> =>
  (await localServer(name)
    ?.status?.()
    .catch(() => null)) != null

const wantedKey = 'hesk-editor-control-api-on'
export const rememberControlApi = (isOn: boolean): void => void writeLocal(wantedKey, isOn)
/** A Stream Deck is to work again after every start. */
export async function startWantedServers(): Promise<void> {
  if (readLocal(wantedKey) === true) await localServer('controlApi')?.start()
}

/** As a person would type it into a terminal. */
export const renderExample = ({ port, token }: LocalServerStatus): string =>
  [
    `curl -s -X POST http://127.0.0.1:${port}/v1/render \\`,
    `  -H 'Content-Type: application/json' -H 'Accept: image/png' \\`,
    `  -H 'X-Hesk-Local-Token: ${token}' \\`,
    `  -d '{"file":"/path/to/your.hesk","role":"title","fields":{"title":"Welcome Home"}}' \\`,
    `  -o welcome.png`,
  ].join('\n')

/** With what is loaded now: the names of buses and slides stand nowhere else. */
export function controlExample({ port, token }: LocalServerStatus): string {
  const { ovcWorkspace, ovcActivePresentationFile: deck, ovcActiveSlideId } = useEditorStore.getState()
  const slideId = ovcActiveSlideId ?? deck?.slides[0]?.id ?? '…'
  const sceneRef = {
    projectId: getLibraryService().resolveFileRef({ fileId: deck?.id ?? '' })?.meta.projectId ?? '…',
    fileId: deck?.id ?? '…',
    slideId,
  }
  const post = (route: string, body: object) => [
    `curl -s -X POST http://127.0.0.1:${port}/control/${route} \\`,
    `  -H 'X-Hesk-Local-Token: ${token}' \\`,
    `  -d '${JSON.stringify(body)}'`,
  ]
  const { buses = [], destinations = [] } = ovcWorkspace ?? {}
  const busId = buses.at(-1)?.id ?? '…'
  const names = [
    ...buses.map(({ id, name }) => `busId of ${name}: ${id}`),
    ...destinations.map(({ id, label }) => `destinationId of ${label}: ${id}`),
  ]
  const notes = names.map((line) => `# ${line.replace(/\s/g, ' ')}`)
  return [...post('preview', { busId, sceneRef }), ...post('take', { busId }), ...notes].join('\n')
}
