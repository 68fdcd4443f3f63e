import { hasHost } from '../app/hasHost.ts'
import { createDirectClient } from './directClient.ts'
import { planFieldCategories, readPlanField, type FieldContext } from './planFields.ts'
import { proxyClient } from './proxyClient.ts'
import type { PcoUser, PlanDetails, PlanningCenterClient, PlanSummary, SongMeta } from './records.ts'

type Status = 'disconnected' | 'connecting' | 'connected'
interface CachedData {
  plans?: PlanSummary[]
  currentPlan?: PlanDetails
}

/** The window's one connection to Planning Center: every screen asks it, never the client. */
export class PlanningCenterDataProvider {
  readonly id = 'pco'
  readonly name = 'Planning Center'
  readonly description = 'Connect to Planning Center Online for service plans, songs, and team data'
  readonly icon = 'calendar'
  readonly requiresAuth = true

  private readonly api: PlanningCenterClient
  private status: Status = 'disconnected'
  private user: PcoUser | null = null
  private cachedData: CachedData = {}

  constructor({ isDirect = hasHost() } = {}) {
    this.api = isDirect ? createDirectClient((planId) => this.getPlans().find(({ id }) => id === planId)) : proxyClient
  }

  getStatus = (): Status => this.status
  isConnected = (): boolean => this.status === 'connected'
  getUser = (): PcoUser | null => this.user

  async connect(): Promise<void> {
    this.status = 'connecting'
    try {
      const user = await this.api.signIn()
      if (!user) throw new Error('Authentication cancelled or failed')
      this.become(user)
    } catch (error) {
      this.become(null)
      throw error
    }
  }
  /** Connects without asking when somebody signed in before. Call it before the first use in a window. */
  async tryRestoreSession(): Promise<boolean> {
    const status = await this.api.getStatus().catch(() => null)
    if (!status?.authenticated || !status.user) return false
    this.become(status.user)
    return true
  }
  async disconnect(): Promise<void> {
    await this.api.disconnect()
    // The next account may be another church's.
    this.api.invalidateSongCatalog()
    this.cachedData = {}
    this.become(null)
  }

  getPlans = (): PlanSummary[] => this.cachedData.plans ?? []
  async fetchPlans(count = 10): Promise<PlanSummary[]> {
    const plans = await this.guarded((api) => api.getPlans)(count)
    this.cachedData = { ...this.cachedData, plans }
    return plans
  }
  getCurrentPlan = (): PlanDetails | undefined => this.cachedData.currentPlan
  async loadPlan(planId: string, serviceTypeId?: string): Promise<PlanDetails> {
    const currentPlan = await this.getPlanDetails(planId, serviceTypeId)
    this.cachedData = { ...this.cachedData, currentPlan }
    return currentPlan
  }
  async refresh(): Promise<void> {
    if (!this.isConnected()) return
    await this.fetchPlans()
    const plan = this.getCurrentPlan()?.plan
    if (plan) await this.loadPlan(plan.id, plan.serviceTypeId)
  }
  getCachedData = (): CachedData => ({ ...this.cachedData })
  setCachedData = (data: CachedData): void => void (this.cachedData = data)

  getFieldCategories = () => planFieldCategories
  async resolveField(path: string, context: FieldContext = {}): Promise<string | undefined> {
    if (!this.isConnected()) return undefined
    const plan = this.getCurrentPlan() ?? (context.planId ? await this.loadPlan(context.planId) : undefined)
    return plan && readPlanField(plan, path, context)
  }

  getPlanDetails = this.guarded((api) => api.getPlanDetails)
  getUpcomingCalendarEvents = this.guarded((api) => api.getUpcomingCalendarEvents)
  createPlanItem = this.guarded((api) => api.createPlanItem)
  updatePlanItem = this.guarded((api) => api.updatePlanItem)
  reorderPlanItems = this.guarded((api) => api.reorderPlanItems)
  deletePlanItem = this.guarded((api) => api.deletePlanItem)
  getLiveStatus = this.guarded((api) => api.getLiveStatus)
  toggleLiveControl = this.guarded((api) => api.toggleLiveControl)
  advanceLiveNext = this.guarded((api) => api.goToNextLiveItem)
  advanceLivePrevious = this.guarded((api) => api.goToPreviousLiveItem)
  searchSongs = this.guarded((api) => api.searchSongs)
  getSongDetails = this.guarded((api) => api.getSongDetails)
  saveChordChart = this.guarded((api) => api.updateArrangement)
  createSongOnPCO = (title: string, chordChart: string, meta: SongMeta = {}) =>
    this.guarded((api) => api.createSong)(title, { ...meta, chordChart })
  invalidateSongCatalog = (): void => this.api.invalidateSongCatalog()

  private guarded<Given extends unknown[], Result>(
    pick: (api: PlanningCenterClient) => (...given: Given) => Promise<Result>,
  ): (...given: Given) => Promise<Result> {
    return async (...given) => {
      if (!this.isConnected()) throw new Error('Not connected to Planning Center')
      return pick(this.api)(...given)
    }
  }

  private become(user: PcoUser | null): void {
    const wasConnected = this.user !== null
    this.user = user
    this.status = user ? 'connected' : 'disconnected'
    if (wasConnected !== this.isConnected()) globalThis.dispatchEvent?.(new Event('pco-auth-changed'))
  }
}

let provider: PlanningCenterDataProvider | undefined
export const getPlanningCenter = (): PlanningCenterDataProvider => (provider ??= new PlanningCenterDataProvider())

/** With the sign-in of an earlier day taken up again; its calls fail by themselves where there is none. */
export async function restoredPlanningCenter(): Promise<PlanningCenterDataProvider> {
  const planningCenter = getPlanningCenter()
  if (!planningCenter.isConnected()) await planningCenter.tryRestoreSession()
  return planningCenter
}
