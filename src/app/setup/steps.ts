import { lazy, type ComponentType } from 'react'
import { offeredAccounts } from '../settings/cloudAccounts.ts'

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
  isThere?: () => boolean
  mayBeSkipped?: true
}
const from = (load: () => Promise<ComponentType<StepProps>>) => lazy(async () => ({ default: await load() }))

const steps: readonly SetupStep[] = [
  {
    id: 'workspace',
    label: 'Workspace',
    Step: from(async () => (await import('./WorkspaceStep.tsx')).WorkspaceStep),
  },
  {
    id: 'connections',
    label: 'Connections',
    Step: from(async () => (await import('./ConnectionsStep.tsx')).ConnectionsStep),
    isThere: () => offeredAccounts().length > 0,
    mayBeSkipped: true,
  },
  { id: 'ready', label: 'Ready', Step: from(async () => (await import('./ReadyStep.tsx')).ReadyStep) },
]
/** In their order, as far as this edition has them. */
export const listSteps = (): SetupStep[] => steps.filter(({ isThere }) => isThere?.() ?? true)
