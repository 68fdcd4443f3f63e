import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { slidesPanelWidthPx } from './constants.ts'
import { outputDiagnosticsKey } from '../../services/app/outputDiagnostics.ts'

const aidsKey = 'hesk-editor-view-aids'
/** What a person draws over the canvas to place things by. Kept over restarts. */
const defaultAids = {
  rulersVisible: false,
  guidesVisible: true,
  gridVisible: false,
  gridSize: 50,
  thirdsVisible: false,
  centerVisible: false,
  safeAreaVisible: false,
  safeAreaPlatformId: 'broadcast',
}
type ViewAids = typeof defaultAids
const switchKeys = {
  showDeveloperInfo: 'hesk-editor-developer-info',
  showOutputDiagnostics: outputDiagnosticsKey,
  timelineEditModeEnabled: 'hesk-editor-timeline-edit-mode',
}
type Switches = Record<keyof typeof switchKeys, boolean>

/** Screens that are open or not, with nothing else to say. */
const initialFlags = {
  quickExportDialogOpen: false,
  editExportDialogOpen: false,
  shareModalOpen: false,
  submitModalOpen: false,
  checkDesignPanelOpen: false,
  translationModalOpen: false,
  proPresenterExportModalOpen: false,
  multiFormatExportModalOpen: false,
  fullscreenPreviewOpen: false,
}
const closedMediaPanel = {
  mediaPanelOpen: false,
  mediaSelectCallback: null as ((media: unknown) => void) | null,
  mediaDataSourceCallback: null as ((source: unknown) => void) | null,
  mediaPanelKind: 'all',
  mediaPanelTab: 'project',
}
const closedTranslationsGrid = {
  translationsGridOpen: false,
  translationsGridPresentationId: null as string | null,
  translationsGridReviewLanguage: null as string | null,
  translationsGridReviewRestoreLanguage: null as string | null,
}
const closedContentGrid = {
  contentGridOpen: false,
  contentGridPresentationId: null as string | null,
  contentGridSingleRow: false,
}

export interface PlatformConnection {
  id: string
  [field: string]: unknown
}
export interface CloudDestination {
  destination: string
  status: string
  accessToken?: string
  refreshToken?: string
  [field: string]: unknown
}
const initialFields = {
  rightPanelOpen: true,
  rightPanelWidth: 300,
  leftPanelWidth: slidesPanelWidthPx,
  /** Raised to ask the account menu to open. */
  accountMenuOpenRequestId: 0,
  exportModalOpen: false,
  exportModalDefaultFormat: null as string | null,
  trimModalTarget: null as unknown,
  separateLayersDialogTarget: null as unknown,
  savePresentationDialogOpen: false,
  savePresentationOpenInEditor: false,
  presentationMode: false,
  sourceFormat: null as 'propresenter' | null,
  proPresenterProjectId: null as string | null,
  shareCaption: '',
  shareAspectRatio: 'original',
  platformConnections: [] as PlatformConnection[],
  cloudDestinations: [] as CloudDestination[],
}
type Fields = ViewAids &
  Switches &
  typeof initialFlags &
  typeof closedMediaPanel &
  typeof closedTranslationsGrid &
  typeof closedContentGrid &
  typeof initialFields

type Toggle = 'Rulers' | 'Guides' | 'Grid' | 'Thirds' | 'Center' | 'SafeArea'
type AidActions = Record<`set${Toggle}Visible`, (isVisible: boolean) => void> &
  Record<`toggle${Toggle}Visible`, () => void>
type Dialog =
  | 'QuickExportDialog'
  | 'ShareModal'
  | 'SubmitModal'
  | 'CheckDesignPanel'
  | 'TranslationModal'
  | 'ProPresenterExportModal'
  | 'MultiFormatExportModal'
type DialogActions = Record<`open${Dialog}` | `close${Dialog}`, () => void>

export interface UiSlice extends Fields, AidActions, DialogActions {
  setGridSize(size: number): void
  setSafeAreaPlatformId(id: string): void
  setShowDeveloperInfo(isOn: boolean): void
  setShowOutputDiagnostics(isOn: boolean): void
  setTimelineEditModeEnabled(isOn: boolean): void
  setRightPanelOpen(isOpen: boolean): void
  toggleRightPanel(): void
  setLeftPanelWidth(width: number): void
  requestOpenAccountMenu(): void
  openMediaPanel(
    onSelect?: ((media: unknown) => void) | null,
    options?: { onSelectDataSource?: (source: unknown) => void; kind?: string; tab?: string },
  ): void
  closeMediaPanel(): void
  openExportModal(defaultFormat?: string | null): void
  closeExportModal(): void
  edOpenExport(): void
  edCloseExport(): void
  setFullscreenPreviewOpen(isOpen: boolean): void
  openTranslationsGrid(presentationId: string, options?: { language?: string; restoreLanguageCode?: string }): void
  closeTranslationsGrid(): void
  openContentGrid(presentationId: string, options?: { singleRow?: boolean }): void
  closeContentGrid(): void
  openTrimModal(target: unknown): void
  closeTrimModal(): void
  openSeparateLayersDialog(target: unknown): void
  closeSeparateLayersDialog(): void
  /** A presentation that was opened from ProPresenter is being edited. */
  setPresentationMode(isOn: boolean, projectId?: string | null): void
  setShareCaption(caption: string): void
  setShareAspectRatio(ratio: string): void
  addPlatformConnection(connection: PlatformConnection): void
  removePlatformConnection(id: string): void
  updatePlatformConnection(id: string, patch: Partial<PlatformConnection>): void
  updateCloudDestination(record: Partial<CloudDestination> & { destination: string }): void
  disconnectCloudDestination(destination: string): void
  openSavePresentationDialog(opensInEditor?: boolean): void
  closeSavePresentationDialog(): void
}

function aidActions(set: EditorSet, get: EditorGet) {
  const keep = (patch: Partial<ViewAids>) => {
    set(patch)
    const state = get()
    const names = Object.keys(defaultAids) as (keyof ViewAids)[]
    writeLocal(aidsKey, Object.fromEntries(names.map((name) => [name, state[name]])))
  }
  const setter = (aid: keyof ViewAids) => (isVisible: boolean) => keep({ [aid]: isVisible })
  const toggle = (aid: keyof ViewAids) => () => keep({ [aid]: !get()[aid] })
  const actions: AidActions = {
    setRulersVisible: setter('rulersVisible'),
    toggleRulersVisible: toggle('rulersVisible'),
    setGuidesVisible: setter('guidesVisible'),
    toggleGuidesVisible: toggle('guidesVisible'),
    setGridVisible: setter('gridVisible'),
    toggleGridVisible: toggle('gridVisible'),
    setThirdsVisible: setter('thirdsVisible'),
    toggleThirdsVisible: toggle('thirdsVisible'),
    setCenterVisible: setter('centerVisible'),
    toggleCenterVisible: toggle('centerVisible'),
    setSafeAreaVisible: setter('safeAreaVisible'),
    toggleSafeAreaVisible: toggle('safeAreaVisible'),
  }
  return {
    ...actions,
    setGridSize: (size: number) => keep({ gridSize: Math.min(1000, Math.max(2, Math.round(size) || 2)) }),
    setSafeAreaPlatformId: (safeAreaPlatformId: string) => keep({ safeAreaPlatformId }),
  }
}

function switchActions(set: EditorSet) {
  const setter = (name: keyof Switches) => (isOn: boolean) => {
    set({ [name]: isOn })
    writeLocal(switchKeys[name], isOn)
  }
  return {
    setShowDeveloperInfo: setter('showDeveloperInfo'),
    setShowOutputDiagnostics: setter('showOutputDiagnostics'),
    setTimelineEditModeEnabled: setter('timelineEditModeEnabled'),
  }
}

function dialogActions(set: EditorSet) {
  const opener = (flag: keyof typeof initialFlags) => () => set({ [flag]: true })
  const closer = (flag: keyof typeof initialFlags) => () => set({ [flag]: false })
  const actions: DialogActions = {
    openQuickExportDialog: opener('quickExportDialogOpen'),
    closeQuickExportDialog: closer('quickExportDialogOpen'),
    openShareModal: opener('shareModalOpen'),
    closeShareModal: closer('shareModalOpen'),
    openSubmitModal: opener('submitModalOpen'),
    closeSubmitModal: closer('submitModalOpen'),
    openCheckDesignPanel: opener('checkDesignPanelOpen'),
    closeCheckDesignPanel: closer('checkDesignPanelOpen'),
    openTranslationModal: opener('translationModalOpen'),
    closeTranslationModal: closer('translationModalOpen'),
    openProPresenterExportModal: opener('proPresenterExportModalOpen'),
    closeProPresenterExportModal: closer('proPresenterExportModalOpen'),
    openMultiFormatExportModal: opener('multiFormatExportModalOpen'),
    closeMultiFormatExportModal: closer('multiFormatExportModalOpen'),
  }
  return {
    ...actions,
    edOpenExport: () => set({ editExportDialogOpen: true }),
    edCloseExport: () => set({ editExportDialogOpen: false }),
    setFullscreenPreviewOpen: (fullscreenPreviewOpen: boolean) => set({ fullscreenPreviewOpen }),
    openExportModal: (format?: string | null) =>
      set({ exportModalOpen: true, exportModalDefaultFormat: format ?? null }),
    closeExportModal: () => set({ exportModalOpen: false, exportModalDefaultFormat: null }),
    openTrimModal: (trimModalTarget: unknown) => set({ trimModalTarget }),
    closeTrimModal: () => set({ trimModalTarget: null }),
    openSeparateLayersDialog: (separateLayersDialogTarget: unknown) => set({ separateLayersDialogTarget }),
    closeSeparateLayersDialog: () => set({ separateLayersDialogTarget: null }),
    openSavePresentationDialog: (opensInEditor = false) =>
      set({ savePresentationDialogOpen: true, savePresentationOpenInEditor: opensInEditor }),
    closeSavePresentationDialog: () => set({ savePresentationDialogOpen: false }),
  }
}

const panelActions = (
  set: EditorSet,
): Pick<
  UiSlice,
  | 'openMediaPanel'
  | 'closeMediaPanel'
  | 'openTranslationsGrid'
  | 'closeTranslationsGrid'
  | 'openContentGrid'
  | 'closeContentGrid'
> => ({
  openMediaPanel: (onSelect = null, { onSelectDataSource = null, kind = 'all', tab = 'project' } = {}) =>
    set({
      mediaPanelOpen: true,
      mediaSelectCallback: onSelect,
      mediaDataSourceCallback: onSelectDataSource,
      mediaPanelKind: kind,
      mediaPanelTab: tab,
    }),
  closeMediaPanel: () => set(closedMediaPanel),
  openTranslationsGrid: (presentationId, { language = null, restoreLanguageCode = null } = {}) =>
    set({
      translationsGridOpen: true,
      translationsGridPresentationId: presentationId,
      translationsGridReviewLanguage: language,
      translationsGridReviewRestoreLanguage: restoreLanguageCode,
    }),
  closeTranslationsGrid: () => set(closedTranslationsGrid),
  openContentGrid: (contentGridPresentationId, { singleRow = false } = {}) =>
    set({ contentGridOpen: true, contentGridPresentationId, contentGridSingleRow: singleRow }),
  closeContentGrid: () => set(closedContentGrid),
})

/** A record with one entry changed, or added when it has none of that name. */
function withDestination(list: CloudDestination[], record: Partial<CloudDestination> & { destination: string }) {
  const isKnown = list.some((one) => one.destination === record.destination)
  if (!isKnown) return [...list, { status: 'disconnected', ...record }]
  return list.map((one) => (one.destination === record.destination ? { ...one, ...record } : one))
}
function withoutTokens({ accessToken: _access, refreshToken: _refresh, ...record }: CloudDestination) {
  return { ...record, status: 'disconnected' }
}

export const createUiSlice: SliceCreator<UiSlice> = (set, get) => ({
  ...initialFields,
  ...initialFlags,
  ...closedMediaPanel,
  ...closedTranslationsGrid,
  ...closedContentGrid,
  ...defaultAids,
  ...readLocal<Partial<ViewAids>>(aidsKey),
  showDeveloperInfo: readLocal<boolean>(switchKeys.showDeveloperInfo) ?? false,
  showOutputDiagnostics: readLocal<boolean>(switchKeys.showOutputDiagnostics) ?? false,
  timelineEditModeEnabled: readLocal<boolean>(switchKeys.timelineEditModeEnabled) ?? false,
  ...aidActions(set, get),
  ...switchActions(set),
  ...dialogActions(set),
  ...panelActions(set),
  setRightPanelOpen: (rightPanelOpen) => set({ rightPanelOpen }),
  toggleRightPanel: () => set((state) => ({ rightPanelOpen: !state.rightPanelOpen })),
  setLeftPanelWidth: (leftPanelWidth) => set({ leftPanelWidth }),
  requestOpenAccountMenu: () => set((state) => ({ accountMenuOpenRequestId: state.accountMenuOpenRequestId + 1 })),
  setPresentationMode: (presentationMode, projectId = null) =>
    set({
      presentationMode,
      sourceFormat: presentationMode ? 'propresenter' : null,
      proPresenterProjectId: projectId,
    }),
  setShareCaption: (shareCaption) => set({ shareCaption }),
  setShareAspectRatio: (shareAspectRatio) => set({ shareAspectRatio }),
  addPlatformConnection: (connection) =>
    set((state) => ({ platformConnections: [...state.platformConnections, connection] })),
  removePlatformConnection: (id) =>
    set((state) => ({ platformConnections: state.platformConnections.filter((one) => one.id !== id) })),
  updatePlatformConnection: (id, patch) =>
    set((state) => ({
      platformConnections: state.platformConnections.map((one) => (one.id === id ? { ...one, ...patch } : one)),
    })),
  updateCloudDestination: (record) =>
    set((state) => ({ cloudDestinations: withDestination(state.cloudDestinations, record) })),
  disconnectCloudDestination: (destination) =>
    set((state) => ({
      cloudDestinations: state.cloudDestinations.map((one) =>
        one.destination === destination ? withoutTokens(one) : one,
      ),
    })),
})
