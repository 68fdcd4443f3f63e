import type { ProviderVariable } from '../providers/records.ts'
import {
  getPlanningCenter,
  restoredPlanningCenter,
  type PlanningCenterDataProvider,
} from './PlanningCenterDataProvider.ts'

export const isSignedIn = (): boolean => getPlanningCenter().isConnected()

/** The plan's item that is sung; before there is one, texts show the first song. */
let songItemId: string | undefined

/** What texts can be bound to, as the next service's plan says it. Null when nobody is signed in or nothing is planned. */
export async function readPlanVariables(from = restoredPlanningCenter()): Promise<ProviderVariable[] | null> {
  const planningCenter = await from
  if (!planningCenter.isConnected()) return null
  const [next] = await planningCenter.fetchPlans()
  if (!next) return null
  await planningCenter.loadPlan(next.id, next.serviceTypeId)
  return variablesOf(planningCenter)
}

/** From the plan as it was last read: a song that begins can't wait for the network. Null for one of another plan. */
export async function planVariablesDuring(
  itemId: string,
  planningCenter = getPlanningCenter(),
): Promise<ProviderVariable[] | null> {
  songItemId = itemId
  const isPlanned = planningCenter.getCurrentPlan()?.items.some(({ id }) => id === itemId)
  return isPlanned && planningCenter.isConnected() ? variablesOf(planningCenter) : null
}

function variablesOf(planningCenter: PlanningCenterDataProvider): Promise<ProviderVariable[]> {
  const songs = planningCenter.getCurrentPlan()?.items.filter(({ song }) => song) ?? []
  const found = songs.findIndex(({ id }) => id === songItemId)
  const songIndex = found < 0 ? 0 : found
  const fields = planningCenter
    .getFieldCategories()
    .flatMap((category) =>
      category.fields.filter(({ type }) => type !== 'array').map((field) => ({ ...field, category: category.name })),
    )
  return Promise.all(
    fields.map(async ({ path, name, category }) => {
      // Nothing, where the plan says nothing: last week's speaker would be worse.
      const value = (await planningCenter.resolveField(path, { songIndex })) ?? ''
      return { id: path, name, category, shape: 'text', value, priority: value ? 50 : 10 }
    }),
  )
}
