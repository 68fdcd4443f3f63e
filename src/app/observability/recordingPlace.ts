import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'

const homeOf = (documents: string) => documents.replace(/[\\/]$/, '').replace(/[\\/]Documents$/, '')
async function readHomeFolder(): Promise<string | null> {
  const documents = await globalThis.desktopAPI?.getDocumentsPath?.()
  return documents ? homeOf(documents) || null : null
}
/** "/home/anna" is not inside "/home/ann". */
function shorten(path: string, home: string | null): string {
  if (!home || !path.startsWith(home)) return path
  const rest = path.slice(home.length)
  return rest === '' || /^[\\/]/.test(rest) ? `~${rest}` : path
}

export async function getDisplayWorkspaceRoot(): Promise<string> {
  const root = await getWorkspaceRoot()
  return shorten(root, await readHomeFolder().catch(() => null))
}

let homeFolder: string | null = null
export async function cacheHomeFolder(): Promise<void> {
  homeFolder = await readHomeFolder().catch(() => null)
}
export const abbreviateHomePath = (path: string): string => shorten(path, homeFolder)

export async function getMachineHostname(): Promise<string> {
  const recording = globalThis.desktopAPI?.recording
  return (await recording?.getHostname?.().catch(() => null)) || 'unknown'
}
