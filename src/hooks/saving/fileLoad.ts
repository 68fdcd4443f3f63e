import { create } from 'zustand'

interface FileLoad {
  fileId: string | null
  state: 'reading' | 'unreadable' | 'loaded'
}
/** How far the file that was opened last has come. Until it is loaded its slides are not missing, only not there yet. */
export const useFileLoad = create<FileLoad>()(() => ({ fileId: null, state: 'loaded' }))
export const noteFileLoad = (fileId: string, state: FileLoad['state']): void => useFileLoad.setState({ fileId, state })
/** Before that, a new slide would belong to nothing, and go with the next reading. */
export const isStillToLoad = (fileId: string | null): boolean => {
  const load = useFileLoad.getState()
  return load.fileId === fileId && load.state !== 'loaded'
}
