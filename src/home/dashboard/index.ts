export { DashboardMode } from './DashboardMode.tsx'
