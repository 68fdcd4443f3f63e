import type { LiveInputStatus, NewVideoInput, VideoInputConfig } from '../../fills/liveInput.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import type { SliceCreator } from './state.ts'

export interface VideoInputStatus {
  status: LiveInputStatus
  lastFrameAt?: number | undefined
  errorMessage?: string | undefined
}
/** Cameras, screens and network sources by name. They belong to this computer and to no project. */
export interface VideoInputsSlice {
  videoInputs: VideoInputConfig[]
  /** By the id of an input or a renderer's feed; absent until it was opened. */
  videoInputStatus: Record<string, VideoInputStatus>
  addVideoInput(input: NewVideoInput): string
  /** Saves nothing: `persistVideoInputsNow` follows when the edit is done. */
  updateVideoInput(id: string, patch: { [Field in keyof VideoInputConfig]?: VideoInputConfig[Field] | undefined }): void
  removeVideoInput(id: string): void
  reorderVideoInput(id: string, index: number): void
  setVideoInputStatus(id: string, status: VideoInputStatus): void
  persistVideoInputsNow(): void
}

const storageKey = 'hesk.videoInputs'
function readSaved(): VideoInputConfig[] {
  const inputs = readLocal<{ inputs?: unknown }>(storageKey)?.inputs
  const isInput = (one: Partial<VideoInputConfig> | null) => typeof one?.id === 'string' && one.kind && one.opts
  return Array.isArray(inputs) ? (inputs as VideoInputConfig[]).filter(isInput) : []
}

export const createVideoInputsSlice: SliceCreator<VideoInputsSlice> = (set, get) => {
  const save = (videoInputs: VideoInputConfig[]) => {
    set({ videoInputs })
    writeLocal(storageKey, { version: 1, inputs: videoInputs })
  }
  const others = (id: string) => get().videoInputs.filter((input) => input.id !== id)
  return {
    videoInputs: readSaved(),
    videoInputStatus: {},
    addVideoInput(input) {
      const id = input.id ?? crypto.randomUUID()
      save([...others(id), { ...input, id }])
      return id
    },
    updateVideoInput: (id, patch) =>
      set({
        videoInputs: get().videoInputs.map((one) => (one.id === id ? ({ ...one, ...patch } as VideoInputConfig) : one)),
      }),
    removeVideoInput(id) {
      const { [id]: _removed, ...videoInputStatus } = get().videoInputStatus
      set({ videoInputStatus })
      save(others(id))
    },
    reorderVideoInput(id, index) {
      const moved = get().videoInputs.filter((input) => input.id === id)
      save(others(id).toSpliced(Math.max(0, index), 0, ...moved))
    },
    setVideoInputStatus: (id, status) => set({ videoInputStatus: { ...get().videoInputStatus, [id]: status } }),
    persistVideoInputsNow: () => save(get().videoInputs),
  }
}
