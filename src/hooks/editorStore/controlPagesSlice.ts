import { writeLocalText } from '../../services/app/localValues.ts'
import type { PlaylistRef } from '../../services/playlists/records.ts'
import type { SliceCreator } from './state.ts'

/** Stored buttons can be of more types, and have more fields, than this program knows. */
export interface ButtonAction {
  type: string
  localAction?: string
  ppAction?: string
  ppTarget?: string
  presentationRef?: PlaylistRef
  presentationName?: string
  httpUrl?: string
}
export interface ControlButton {
  id: string
  label: string
  action: ButtonAction
}
export interface ControlPage {
  id: string
  type: string
  buttons: ControlButton[]
}

/** The pages are read and changed in `src/control`. */
export interface ControlPagesSlice {
  ctrlPages: ControlPage[]
  ctrlActivePageId: string | null
  ctrlSetActivePage(pageId: string): void
}

export const CONSOLE_PAGE_TYPE = 'orvane'
export const lastControlPageKey = 'hesk-editor-last-ctrl-page'

export const createControlPagesSlice: SliceCreator<ControlPagesSlice> = (set) => ({
  ctrlPages: [],
  ctrlActivePageId: null,
  ctrlSetActivePage(pageId) {
    set({ ctrlActivePageId: pageId })
    writeLocalText(lastControlPageKey, pageId)
  },
})
