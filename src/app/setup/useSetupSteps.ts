import { useState } from 'react'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { setUpWorkspace } from '../../projects/workspace/setUpWorkspace.ts'
import { markAnswered, markCompleted, markSkipped, readSetupAssistantState } from './setupState.ts'
import { setupSteps as steps, type SetupStep } from './steps.ts'

export type SetupVariant = 'boot' | 'dialog'
interface Options {
  variant: SetupVariant
  initialSection?: string | undefined
  onComplete: () => void
}

/** At first start from the beginning; asked for later, at what is still to do. */
export function firstStepIndex(list: readonly SetupStep[], { variant, initialSection }: Omit<Options, 'onComplete'>) {
  const asked = list.findIndex(({ id }) => id === initialSection)
  if (asked >= 0) return asked
  if (variant === 'boot') return 0
  const { completed = [] } = readSetupAssistantState()
  const next = list.findIndex(({ id }) => !completed.includes(id))
  return next < 0 ? list.length - 1 : next
}

export function useSetupSteps({ variant, initialSection, onComplete }: Options) {
  const [index, setIndex] = useState(() => firstStepIndex(steps, { variant, initialSection }))
  const [furthest, setFurthest] = useState(index)
  const [completed, setCompleted] = useState<readonly string[]>(() =>
    variant === 'boot' ? [] : (readSetupAssistantState().completed ?? []),
  )
  const [isBusy, setBusy] = useState(false)
  const [problem, setProblem] = useState('')
  const goTo = (next: number) => {
    setIndex(next)
    setFurthest(Math.max(furthest, next))
    setProblem('')
  }
  const finish = () => {
    markAnswered()
    onComplete()
  }
  const complete = (id: string) => {
    markCompleted(id)
    setCompleted((known) => [...new Set([...known, id])])
  }
  const step = steps[index]!
  const next = () => {
    complete(step.id)
    if (index === steps.length - 1) finish()
    else goTo(index + 1)
  }
  const skipStep = () => {
    markSkipped([step.id])
    goTo(index + 1)
  }
  /** Without a workspace nothing works: that much is set up even for who skips everything. */
  const skipAll = async () => {
    if (isBusy) return
    if (step.id === 'workspace' && !completed.includes('workspace')) {
      setBusy(true)
      const failure = await setUpWorkspace(await getWorkspaceRoot())
      setBusy(false)
      if (failure) return setProblem(failure)
      markCompleted('workspace')
      markSkipped(steps.slice(1).map(({ id }) => id))
    } else {
      const left = steps.slice(index).filter(({ id }) => !completed.includes(id))
      markSkipped(left.map(({ id }) => id))
    }
    finish()
  }
  const back = () => goTo(Math.max(0, index - 1))
  return { steps, step, index, furthest, completed, isBusy, setBusy, problem, goTo, next, back, skipStep, skipAll }
}
