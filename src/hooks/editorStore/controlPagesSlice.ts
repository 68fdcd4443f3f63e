import { writeLocalText } from '../../services/app/localValues.ts'
import type { PlaylistRef } from '../../services/playlists/records.ts'
import type { SliceCreator } from './state.ts'
import type { QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import type { HeskSlide, TextBuildSpec } from '../../model/records.ts'
import type { ProviderBinding } from '../../services/providers/records.ts'
import type { LayoutTheme } from '../home/homePage.ts'
import type { LayoutNode } from '../home/layoutTree.ts'
import type { StoredMotion } from './consoleRecords.ts'

/** What an overlay is made of, each time that it is needed. */
export interface PourSpec extends QuickCreateSubmission {
  textBuild?: TextBuildSpec
}
/** Stored buttons can be of more types, and have more fields, than this program knows. */
export interface ButtonAction {
  type: string
  localAction?: string
  /** The id of its macro or overlay. */
  localTarget?: string
  binding?: ProviderBinding
  pourSpec?: PourSpec
  /** Its overlay goes by itself after this long. */
  showForMs?: number
  transition?: { on?: StoredMotion; off?: StoredMotion }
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
  /** Keys that press it while the Present screen is shown. */
  hotkey?: string
  /** Its design among the Library's files, and a small picture of that. */
  designFile?: string
  designPicture?: string
  hasDesign?: boolean
}
export interface PageLook {
  layout: LayoutNode
  theme?: LayoutTheme
}
/** The way back from the designer to the console. */
export interface ReturnContext {
  presentationName: string
  /** What the editor had open: without a playlist, that is what the console presents. */
  openedBefore: { projectPath: string; filePath: string | null } | null
  /** The file that was opened from the console, and its project: a copied one has files with the same ids. */
  fileId: string | null
  projectPath: string | null
}
export interface ControlPage extends PageLook {
  id: string
  name: string
  type: string
  buttons: ControlButton[]
}

/** The pages are read and changed in `src/control`. */
export interface ControlPagesSlice {
  ctrlPages: ControlPage[]
  ctrlActivePageId: string | null
  /** The active page while its layout is edited; nothing is saved before "Save". */
  ctrlLayoutDraft: PageLook | null
  ctrlOverlayLibrarySlides: readonly HeskSlide[]
  ctrlOverlayLibraryPath: string | null
  ctrlPouredOverlaySlides: Readonly<Record<string, HeskSlide>>
  ctrlReturnContext: ReturnContext | null
  ctrlEditingButtonId: string | null
  ctrlEditingButtonPageId: string | null
  ctrlSetActivePage(pageId: string): void
  /** Starts editing, or cancels it. The console's own page has no layout. */
  ctrlToggleEditLayout(): void
  ctrlSetPouredOverlaySlide(slideId: string, slide: HeskSlide): void
}

export const CONSOLE_PAGE_TYPE = 'orvane'
export const lastControlPageKey = 'hesk-editor-last-ctrl-page'

/** The page that is shown in place of the console, if any. */
export const ownControlPage = ({ ctrlPages, ctrlActivePageId }: ControlPagesSlice): ControlPage | undefined =>
  ctrlPages.find(({ id, type }) => id === ctrlActivePageId && type !== CONSOLE_PAGE_TYPE)

export const createControlPagesSlice: SliceCreator<ControlPagesSlice> = (set, get) => ({
  ctrlPages: [],
  ctrlActivePageId: null,
  ctrlLayoutDraft: null,
  ctrlOverlayLibrarySlides: [],
  ctrlOverlayLibraryPath: null,
  ctrlPouredOverlaySlides: {},
  ctrlReturnContext: null,
  ctrlEditingButtonId: null,
  ctrlEditingButtonPageId: null,
  ctrlToggleEditLayout() {
    const page = get().ctrlLayoutDraft ? undefined : ownControlPage(get())
    set({ ctrlLayoutDraft: page ? { layout: page.layout, ...(page.theme && { theme: page.theme }) } : null })
  },
  ctrlSetPouredOverlaySlide: (slideId, slide) =>
    set((state) => ({ ctrlPouredOverlaySlides: { ...state.ctrlPouredOverlaySlides, [slideId]: slide } })),
  ctrlSetActivePage(pageId) {
    if (pageId !== get().ctrlActivePageId) set({ ctrlActivePageId: pageId, ctrlLayoutDraft: null })
    writeLocalText(lastControlPageKey, pageId)
  },
})
