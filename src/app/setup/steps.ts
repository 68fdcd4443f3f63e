import { lazy, type ComponentType } from 'react'

export interface StepProps {
  onNext: () => void
  onBack: () => void
  /** Nothing may be skipped or closed meanwhile. */
  isBusy: boolean
  setBusy: (isBusy: boolean) => void
}
export interface SetupStep {
  id: string
  label: string
  Step: ComponentType<StepProps>
  mayBeSkipped?: true
}
const from = (load: () => Promise<ComponentType<StepProps>>) => lazy(async () => ({ default: await load() }))

export const setupSteps: readonly SetupStep[] = [
  {
    id: 'workspace',
    label: 'Workspace',
    Step: from(async () => (await import('./WorkspaceStep.tsx')).WorkspaceStep),
  },
  { id: 'brand', label: 'Brand', Step: from(async () => (await import('./BrandStep.tsx')).BrandStep) },
  {
    id: 'permissions',
    label: 'Permissions',
    Step: from(async () => (await import('./PermissionsStep.tsx')).PermissionsStep),
    mayBeSkipped: true,
  },
  {
    id: 'connections',
    label: 'Connections',
    Step: from(async () => (await import('./ConnectionsStep.tsx')).ConnectionsStep),
    mayBeSkipped: true,
  },
  { id: 'ready', label: 'Ready', Step: from(async () => (await import('./ReadyStep.tsx')).ReadyStep) },
]
