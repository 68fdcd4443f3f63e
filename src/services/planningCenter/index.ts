export { getPlanningCenter, restoredPlanningCenter } from './PlanningCenterDataProvider.ts'
export type * from './records.ts'
