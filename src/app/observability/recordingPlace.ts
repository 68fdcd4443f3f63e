import type { EditorState } from '../../hooks/editorStore/state.ts'
import { resolveThemeForContent } from '../../model/themeResolution.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'

/** The folder for documents has a name in the person's language. */
const homeOf = (documents: string) =>
  /^(?:\/home|\/Users|[a-z]:\\Users)[\\/][^\\/]+/i.exec(documents)?.[0] ??
  documents.replace(/[\\/]$/, '').replace(/[\\/]Documents$/, '')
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

type Known = string | null
interface EditorContext {
  /** The path of the project's folder. */
  projectId: Known
  fileId: Known
  slideId: Known
  mode: Known
  activeThemeId: Known
  activeBrandId: Known
  activeFormatId: Known
}
export interface EditorContextSummary extends EditorContext {
  projectName: Known
  fileName: Known
  /** From 0. */
  slideIndex: number | null
}

type Told = Pick<EditorState, 'currentProjectName' | 'files' | 'slides' | 'themes'>
/** Where the editor stands, in plain values. */
export function summarizeEditorContext(state: Told, context: EditorContext): EditorContextSummary {
  const { files, slides, themes } = state
  const { projectId, fileId, slideId } = context
  const file = files.find(({ id }) => id === fileId)
  const slide = slides.find(({ id }) => id === slideId)
  const ofFile = slides.filter((one) => fileId && one.fileId === fileId).toSorted((a, b) => a.order - b.order)
  const index = ofFile.findIndex(({ id }) => id === slideId)
  const { themeId } = resolveThemeForContent({
    slide: slide ?? null,
    file: file ?? null,
    globalActiveThemeId: context.activeThemeId,
    ...(themes.length > 0 && { themeExists: (id) => themes.some((theme) => theme.id === id) }),
  })
  return {
    ...context,
    projectId: projectId && abbreviateHomePath(projectId),
    projectName: state.currentProjectName || null,
    fileName: file?.name ?? null,
    slideIndex: index < 0 ? null : index,
    activeThemeId: themeId,
  }
}
