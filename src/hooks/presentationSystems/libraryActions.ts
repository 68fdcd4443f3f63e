import { findLibraryFolder, listProPresenterLibraries } from '../../services/proPresenter/network/libraries.ts'
import { listThemeGroups } from '../../services/proPresenter/network/themes.ts'
import type { ProPresenterLibraryActions } from '../editorStore/presentationSystemsSlice.ts'
import type { EditorGet, EditorSet, EditorState } from '../editorStore/state.ts'

async function folderOfFirstLibrary({ ppHost, ppPort, ppStatus, ppLibraries }: EditorState): Promise<string | null> {
  if (ppStatus !== 'connected' || !ppLibraries[0]) return null
  const folder = await findLibraryFolder(ppHost, ppPort, ppLibraries[0].id).catch(() => null)
  // ProPresenter may run on another computer: a folder of that name made here would never be seen by it.
  const isElsewhere = folder && (await globalThis.desktopAPI?.proPresenter?.pathExists(folder)) === false
  return isElsewhere ? null : folder
}

export const createLibraryActions = (set: EditorSet, get: EditorGet): ProPresenterLibraryActions => ({
  async loadPPLibraries() {
    const ppLibraries = await listProPresenterLibraries(get().ppHost, get().ppPort).catch(() => null)
    if (!ppLibraries || get().ppStatus === 'disconnected') return
    set({ ppLibraries })
    const folder = get().ppLibraryPath ?? (await folderOfFirstLibrary(get()))
    if (folder && !get().ppLibraryPath) set({ ppLibraryPath: folder })
  },
  async detectPPLibraries() {
    const ppDetectedLibraries = (await globalThis.desktopAPI?.proPresenter?.detectLibraries().catch(() => null)) ?? []
    set({ ppDetectedLibraries })
    return ppDetectedLibraries
  },
  async resolvePPLibraryPath() {
    const known = get().ppLibraryPath
    if (known) return known
    const folder = (await folderOfFirstLibrary(get())) ?? (await get().detectPPLibraries())[0]?.path ?? null
    if (folder && !get().ppLibraryPath) get().setPPLibraryPath(folder)
    return get().ppLibraryPath
  },
  async loadPPThemes() {
    const { ppHost: host, ppPort: port, ppStatus } = get()
    if (ppStatus !== 'connected') return
    const groups = await listThemeGroups({ host, port }).catch(() => null)
    set({ ppThemeGroups: groups ?? get().ppThemeGroups ?? [] })
  },
})
