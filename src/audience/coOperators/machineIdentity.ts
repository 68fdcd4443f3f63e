import type { DesktopApi } from '../../../bridge/contract.ts'
import type { CoOperatorIdentity } from '../../services/orvane/client/index.ts'
import { hashOfBytes } from '../../services/orvane/delivery/uploader.ts'
import { readLiveSessionPointer } from '../../services/orvane/livePointer.ts'

const newControllerId = (): string => crypto.randomUUID().replaceAll('-', '').slice(0, 24)
/** Kept in a file, as two computers of a church can have the same name and the same folders. */
async function readControllerId({ fs }: DesktopApi, name: string, folder: string): Promise<string> {
  // Of the time before the file: a session that still runs knows its host by it.
  const earlier = async () => (await hashOfBytes(new TextEncoder().encode(`${name} ${folder}`))).slice(0, 24)
  const path = `${folder}/controller-id`
  try {
    const stored = (await fs.exists(path)) && new TextDecoder().decode((await fs.readFile(path))!).trim()
    if (stored) return stored
    const made = (await readLiveSessionPointer()) ? await earlier() : newControllerId()
    await fs.writeFile(path, new TextEncoder().encode(made))
    return made
  } catch (error) {
    console.warn('[co-operator] could not keep the id of this computer:', error)
    return earlier()
  }
}

let identity: CoOperatorIdentity | null = null
export const ownControllerId = (): string | undefined => identity?.controllerId
async function findIdentity(): Promise<CoOperatorIdentity> {
  const host = globalThis.desktopAPI
  const [name = '', folder = ''] = await Promise.all([host?.recording.getHostname(), host?.getUserDataPath()])
  const controllerId = host ? await readControllerId(host, name, folder) : newControllerId()
  return (identity = { controllerId, name: name.replace(/\.local$/, '') || 'Another Mac' })
}
let finding: Promise<CoOperatorIdentity> | null = null
/** The same at every launch, also after a crash: the service knows its host again by it. */
export const machineIdentity = (): Promise<CoOperatorIdentity> =>
  (finding ??= findIdentity().catch((error: unknown) => {
    finding = null
    throw error
  }))
