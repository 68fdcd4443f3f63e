import { updateConfig } from '../../services/app/config.ts'
import { editorTuning } from './constants.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'

export interface ModeSlice {
  editorMode: string
  /** Whose contents the Projects screen shows in place of its list. */
  viewingProject: { name: string; path: string } | null
  setViewingProject(project: ModeSlice['viewingProject']): void
  setEditorMode(mode: string): void
}

export const lastEditorModeKey = 'hesk-editor-last-mode'
const holdsEngines = (mode: string) => mode === 'design' || mode === 'timeline'

function rememberMode(mode: string): void {
  try {
    localStorage.setItem(lastEditorModeKey, mode)
  } catch {
    // The mode changes all the same; only the next start won't know it.
  }
  updateConfig({ lastEditorMode: mode }).catch(() => {})
}

/** Answers whether another screen still holds one. */
async function endEngines(): Promise<boolean> {
  const registry = await import('../../renderer/engine/registry.ts')
  await registry.destroyRenderEngine()
  await registry.destroySharedEngine()
  return registry.hasLiveRenderEngines()
}

async function releaseEngines(get: EditorGet): Promise<void> {
  // The user may be back before the old mode's screens are gone.
  if (holdsEngines(get().editorMode)) return
  // A preview window may still draw with what the caches hold.
  if (await endEngines().catch(() => false)) return
  const { clearImageCache } = await import('../../renderer/canvas2d/pictures.ts')
  clearImageCache()
}

function setEditorMode(set: EditorSet, get: EditorGet, wanted: string): void {
  const mode = wanted === 'canvas' ? 'design' : wanted
  const previous = get().editorMode
  set({ editorMode: mode, ...(previous === 'projects' && mode !== 'projects' && { viewingProject: null }) })
  rememberMode(mode)
  if (holdsEngines(previous) && !holdsEngines(mode))
    setTimeout(() => void releaseEngines(get).catch(() => {}), editorTuning.engineReleaseMs)
}

export const createModeSlice: SliceCreator<ModeSlice> = (set, get) => ({
  editorMode: 'home',
  viewingProject: null,
  setViewingProject: (viewingProject) => set({ viewingProject }),
  setEditorMode: (mode) => setEditorMode(set, get, mode),
})
