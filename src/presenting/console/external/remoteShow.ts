import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { presentationSystemApi as api } from '../../../services/presentationSystems/presentationSystemApi.ts'
import type { BackendType, Named } from '../../../services/presentationSystems/records.ts'
import { consolePorts } from '../ports.ts'
import { backendAt, ctrlTriggerSlide } from '../tools/showTools.ts'

interface LinkedCopy {
  uuid: string
  name: string
  path: string
}
interface RemoteShow {
  /** The console shows and fires the slides of ProPresenter or FreeShow in place of its own. */
  isExternal: boolean
  /** "playlist:" or "library:" and an id. */
  source: string
  ctrlActivePresentation: Named | null
  /** What the other program says that it shows. */
  onAir: { id: string; index: number } | null
  /** By presentation: its copy for the announcements layer. */
  links: Record<string, LinkedCopy>
  ctrlLinkedActiveSlideIndex: number
}

const nothingChosen = { source: '', ctrlActivePresentation: null, onAir: null, ctrlLinkedActiveSlideIndex: -1 }
export const useRemoteShow = create<RemoteShow>()(
  persist((): RemoteShow => ({ isExternal: false, links: {}, ...nothingChosen }), {
    name: 'ctrl_remote_show',
    partialize: ({ isExternal, source, links }) => ({ isExternal, source, links }),
  }),
)
const getState = () => useRemoteShow.getState()
const setState = (change: Partial<RemoteShow>) => void useRemoteShow.setState(change)

/** Null goes back to the program's own slides. */
export function chooseSlideSource(type: BackendType | null): void {
  const store = useEditorStore.getState()
  if (type && type !== store.ctrlBackendType) {
    store.setCtrlBackendType(type)
    setState(nothingChosen)
  }
  setState({ isExternal: type !== null })
}

const RECONNECT_MS = 3000
/** Until what it answers is called. The grid goes along when the other program changes to another presentation. */
export function followRemoteStatus(type: string): () => void {
  let retry: ReturnType<typeof setTimeout> | undefined
  let close = () => {}
  const note = (id: string, name: string, index: number) => {
    const isOther = id && id !== getState().onAir?.id
    setState({ onAir: id ? { id, index } : null })
    if (isOther) setState({ ctrlActivePresentation: { id, name }, ctrlLinkedActiveSlideIndex: -1 })
  }
  const open = () => {
    close = api.connectStatus(
      ...backendAt(type),
      (status) =>
        'current' in status
          ? note(status.current.presentation.uuid, status.current.presentation.name, status.current.slide.index)
          : note(status.presentationId, status.presentationName, status.slideIndex),
      () => {
        setState({ onAir: null })
        retry = setTimeout(open, RECONNECT_MS)
      },
    )
  }
  open()
  return () => {
    clearTimeout(retry)
    close()
  }
}

export async function ctrlTriggerLinkedSlide(index: number): Promise<void> {
  const { ctrlActivePresentation: shown, links } = getState()
  const link = shown && links[shown.id]
  if (consolePorts.audience.isViewer()) return toastService.info('Not available in remote control')
  if (!link) return
  setState({ ctrlLinkedActiveSlideIndex: index })
  await ctrlTriggerSlide(link.uuid, index)
}

/** ProPresenter needs this long to find a new file in its library. */
const LIBRARY_SCAN_MS = 2000
const loadFiles = () => import('../../../services/proPresenter/libraryFiles.ts')

export async function linkAnnouncements({ id, name }: Named): Promise<void> {
  const { createLinkedProFile, findProPresenterFileByUuid } = await loadFiles()
  const found = await findProPresenterFileByUuid(id, name)
  const copy = found && (await createLinkedProFile(found.path))
  if (!copy) return toastService.error(`No copy of "${name}" could be made: its file must be on this computer.`)
  await new Promise((resolve) => setTimeout(resolve, LIBRARY_SCAN_MS))
  setState({ links: { ...getState().links, [id]: copy } })
}
export async function unlinkAnnouncements({ id }: Named): Promise<void> {
  const { [id]: copy, ...links } = getState().links
  setState({ links })
  if (copy && !(await (await loadFiles()).deleteLinkedProFile(copy.path)))
    toastService.warning(`"${copy.name}" is still in ProPresenter's library.`)
}
