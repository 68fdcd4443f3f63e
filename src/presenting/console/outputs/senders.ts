import type { PopoutOptions } from '../../../../bridge/areas/outputs.ts'
import type { DestinationKind, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../../services/app/workspaceRoot.ts'
import { consolePorts } from '../ports.ts'
import { isLocalDestination } from './destinationKinds.ts'
import { recordingFilePath } from './recordingName.ts'
import { sourceOf } from './renderGroups.ts'

/** Answers what the destination keeps of its start. */
type Start = (destination: OutputDestination) => Promise<Partial<OutputDestination> | void>
interface Sender {
  start: Start
  stop: (destination: OutputDestination) => Promise<unknown> | void
}

function host() {
  const outputs = globalThis.desktopAPI?.orvanePopout
  if (!hasHost() || !outputs) throw new Error('This output requires the desktop app')
  return outputs
}
const withRenderKey = ({ id, opts }: OutputDestination) => ({ ...opts, renderKey: `dest:${id}` })

const openWindow: Start = async ({ id, opts }) => {
  const { width, height } = opts as PopoutOptions
  await host().open(id, { width, height })
}
const coverDisplay: Start = async ({ id, label, opts }) => {
  const { displayId, fullscreen = true, allowEditorDisplay = false } = opts as PopoutOptions
  const { fallback } = await host().open(id, { displayId, fullscreen, allowEditorDisplay })
  if (!fallback) return undefined
  toastService.warning(`"${label}" isn't connected. Its picture opened in a window instead.`)
  return { displayCoverage: { covering: false } }
}
/** Going live also starts a recording that runs already: that one goes on, and so does its time. */
const startOf = ({ alreadyOpen, startedAtMs }: { alreadyOpen: boolean; startedAtMs: number }) =>
  alreadyOpen ? startedAtMs : Date.now()
const record: Start = async (destination) => {
  const outputs = host()
  const sources = useEditorStore.getState().ovcWorkspace?.renderSources ?? []
  const filePath = recordingFilePath(await getWorkspaceRoot(), destination.opts, {
    at: new Date(),
    renderer: sourceOf(destination, sources)?.label ?? '',
    session: consolePorts.audience.sessionLabel() ?? '',
  })
  const take = await outputs.startRecord(destination.id, { ...withRenderKey(destination), filePath })
  return { encoderStartedAtMs: startOf(take), recordingFilePath: take.filePath }
}
const stream: Start = async (destination) => {
  const { url = '', streamKeyRef = '' } = destination.opts as Record<string, string | undefined>
  const running = await host().startRtmp(destination.id, { ...withRenderKey(destination), url, streamKeyRef })
  return { encoderStartedAtMs: startOf(running) }
}
const device = (name: 'Ndi' | 'Decklink' | 'Virtualcam'): Sender => ({
  start: async (destination) => {
    await host()[`start${name}`](destination.id, withRenderKey(destination))
  },
  stop: ({ id }) => host()[`stop${name}`](id),
})
const audience: Sender = {
  start: async (destination) => ({ opts: { ...destination.opts, ...(await consolePorts.audience.arm(destination)) } }),
  stop: (destination) => consolePorts.audience.disarm(destination),
}
const closeWindow = ({ id }: OutputDestination) => globalThis.desktopAPI?.orvanePopout.close(id)

const senders: Record<DestinationKind, Sender> = {
  popout: { start: openWindow, stop: closeWindow },
  'native-display': { start: coverDisplay, stop: closeWindow },
  ndi: device('Ndi'),
  decklink: device('Decklink'),
  virtualcam: device('Virtualcam'),
  record: { start: record, stop: ({ id }) => host().stopRecord(id) },
  rtmp: { start: stream, stop: ({ id }) => host().stopRtmp(id) },
  broadcast: audience,
  'ov-device': audience,
}

export const canStart = (kind: DestinationKind): boolean =>
  isLocalDestination(kind) || consolePorts.outputs.kinds.includes(kind)

export const startOutput: Start = async (destination) => {
  const sender = Object.hasOwn(senders, destination.kind) ? senders[destination.kind] : null
  if (sender !== audience) host()
  if (!sender || (sender !== audience && !canStart(destination.kind)))
    throw new Error('This output type needs a newer version of Hesk Editor')
  return sender.start(destination)
}
export async function stopOutput(destination: OutputDestination): Promise<void> {
  if (canStart(destination.kind)) await senders[destination.kind].stop(destination)
}
