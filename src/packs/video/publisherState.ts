import { create } from 'zustand'
import type { EncodingSettings, VideoPackResult } from '../../services/packs/video/encodeVideoPack.ts'
import type { VideoEntry } from '../../services/packs/video/videoPackLayout.ts'
import type { HeskFile } from '../../model/records.ts'

export const publisherSteps = ['Import Videos', 'Configure Pack', 'Process Videos', 'Cover', 'Publish'] as const
export type PublisherStep = (typeof publisherSteps)[number]

export interface PublisherState {
  isOpen: boolean
  /** The pack's project; null until one is chosen. */
  outputDir: string | null
  step: PublisherStep
  videos: VideoEntry[]
  packName: string
  description: string
  encodingSettings: EncodingSettings
  processResult: VideoPackResult | null
  hasCover: boolean
  highResPoster: boolean
  /** While the cover is in the editor: as it was before. */
  coverBeforeEditing: HeskFile | null
  /** The step's work that runs now. With a task it goes on when the dialog is closed. */
  work: { text: string; percent?: number; taskId?: string } | null
  error: string | null
  isPublished: boolean
}

/** It outlasts the dialog, which gives way to the editor for the cover and for long work. */
export const usePublisher = create<PublisherState>()(() => ({
  isOpen: false,
  outputDir: null,
  step: 'Import Videos',
  videos: [],
  packName: '',
  description: '',
  encodingSettings: {
    hdMaxBitrate: '12M',
    fourKMaxBitrate: '35M',
    previewMaxBitrate: '600k',
    previewDuration: 5,
    thumbnailOffset: 1,
    outputFps: 30,
  },
  processResult: null,
  hasCover: false,
  highResPoster: false,
  coverBeforeEditing: null,
  work: null,
  error: null,
  isPublished: false,
}))
