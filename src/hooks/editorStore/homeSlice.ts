import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import type { CalendarEvent } from '../../services/calendar/events.ts'
import { listDownloadedPacks, listWorkspaceProjects } from '../../services/projectFolder/project/workspaceListings.ts'
import {
  buildDefaultHomeLayout,
  defaultLayoutTheme,
  readHomePage,
  writeHomePage,
  type HomePage,
  type LayoutTheme,
} from '../home/homePage.ts'
import * as tree from '../home/layoutTree.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'

export interface HomeCalendarCache {
  pcoConnected: boolean
  plans: CalendarEvent[]
  error: string | null
  fetchedAt: number
}

interface LayoutActions {
  homeSplitZone(zoneId: string, direction: tree.Split['direction']): void
  homeRemoveZone(zoneId: string): void
  homeResizeZone(splitKey: string, ratio: number): void
  homeUpdateZoneConfig(zoneId: string, patch: Parameters<typeof tree.configureZone>[2]): void
  homeUpdateZoneBackground(zoneId: string, isShown: boolean): void
  homeAddComponent(zoneId: string, widget: tree.Widget): void
  homeRemoveComponent(zoneId: string, widgetId: string): void
  /** Also within one zone. */
  homeMoveComponent(fromZoneId: string, widgetId: string, toZoneId: string, index: number): void
  homeDuplicateComponent(zoneId: string, widgetId: string): void
  homeUpdateComponentConfig(zoneId: string, widgetId: string, config: tree.WidgetConfig): void
}

export interface HomeSlice extends LayoutActions {
  homePage: HomePage
  homeEditingLayout: boolean
  /** What cancelling puts back. */
  homeLayoutSnapshot: tree.LayoutNode | null
  homeActivePackSlug: string | null
  homeCalendarCache: HomeCalendarCache | null
  /** Without a stored page, an empty workspace leads with the packs. */
  homeInitLayout(): Promise<void>
  homeSavePages(): void
  /** Starts editing, or cancels it. */
  homeToggleEditLayout(): void
  homeSaveLayout(): void
  homeUpdateTheme(patch: Partial<LayoutTheme>): void
  openHomePackPreview(slug: string): void
  closeHomePackPreview(): void
  setHomeCalendarCache(cache: HomeCalendarCache): void
}

async function isWorkspaceEmpty(): Promise<boolean> {
  const root = await getWorkspaceRoot()
  const lists = await Promise.all([listWorkspaceProjects(root), listDownloadedPacks(root)])
  return lists.every((list) => list.length === 0)
}

function layoutActions(set: EditorSet, get: EditorGet): LayoutActions {
  type Operation<Values extends unknown[]> = (root: tree.LayoutNode, ...values: Values) => tree.LayoutNode
  const inMemory =
    <Values extends unknown[]>(operation: Operation<Values>) =>
    (...values: Values) =>
      set(({ homePage }) => ({ homePage: { ...homePage, layout: operation(homePage.layout, ...values) } }))
  const saved =
    <Values extends unknown[]>(operation: Operation<Values>) =>
    (...values: Values) => {
      inMemory(operation)(...values)
      get().homeSavePages()
    }
  return {
    homeSplitZone: saved(tree.splitZone),
    homeRemoveZone: saved(tree.removeZone),
    homeResizeZone: inMemory(tree.resizeSplit),
    homeUpdateZoneConfig: saved(tree.configureZone),
    homeUpdateZoneBackground: inMemory(tree.setZoneBackground),
    homeAddComponent: saved(tree.addWidget),
    homeRemoveComponent: saved(tree.removeWidget),
    homeMoveComponent: saved(tree.moveWidget),
    homeDuplicateComponent: saved(tree.duplicateWidget),
    homeUpdateComponentConfig: saved(tree.configureWidget),
  }
}

export const createHomeSlice: SliceCreator<HomeSlice> = (set, get) => ({
  ...layoutActions(set, get),
  homePage: readHomePage() ?? { id: 'home', layout: buildDefaultHomeLayout() },
  homeEditingLayout: false,
  homeLayoutSnapshot: null,
  homeActivePackSlug: null,
  homeCalendarCache: null,
  async homeInitLayout() {
    // What is being edited is newer than what is stored.
    const isChosen = () => get().homeEditingLayout || readHomePage() !== null
    if (isChosen() || !(await isWorkspaceEmpty().catch(() => false)) || isChosen()) return
    set({ homePage: { id: 'home', layout: buildDefaultHomeLayout({ leadWithPacks: true }) } })
  },
  homeSavePages() {
    if (!writeHomePage(get().homePage)) toastService.error('The layout of the home screen could not be saved.')
  },
  homeToggleEditLayout() {
    const { homeEditingLayout, homeLayoutSnapshot, homePage } = get()
    if (!homeEditingLayout) return set({ homeEditingLayout: true, homeLayoutSnapshot: homePage.layout })
    set({ homePage: { ...homePage, layout: homeLayoutSnapshot ?? homePage.layout } })
    get().homeSaveLayout()
  },
  homeSaveLayout() {
    set({ homeEditingLayout: false, homeLayoutSnapshot: null })
    get().homeSavePages()
  },
  homeUpdateTheme: (patch) =>
    set(({ homePage }) => ({
      homePage: { ...homePage, theme: { ...defaultLayoutTheme, ...homePage.theme, ...patch } },
    })),
  openHomePackPreview: (homeActivePackSlug) => set({ homeActivePackSlug }),
  closeHomePackPreview: () => set({ homeActivePackSlug: null }),
  setHomeCalendarCache: (homeCalendarCache) => set({ homeCalendarCache }),
})
