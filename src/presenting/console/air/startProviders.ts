import { startPlanProvider } from '../../../hooks/providers/planProvider.ts'
import { startTakeawayProvider } from '../../../hooks/providers/takeawayProvider.ts'
import { startClockProvider, startTimerProvider } from '../../../hooks/providers/timeProviders.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import {
  macroRegistry,
  outputDemandGate,
  ProviderRegistry,
  showControlPorts,
} from '../../../services/providers/index.ts'
import { onWorkspaceRootChanged } from '../../../services/app/workspaceRoot.ts'
import { consolePorts } from '../ports.ts'
import { followDeckTimers } from './adoptTimers.ts'
import { demandOf } from './liveValueDemand.ts'
import { addConsoleActions, localProvider } from './localProvider.ts'
import { startPlaybackProvider } from './playbackProvider.ts'
import { ctrlRerenderActiveHeskSlide, ovcRepostLiveTokens } from './posting.ts'

const { getState, subscribe } = useEditorStore

/** The console's own pictures tick also while no output is on. */
function followConsoleDemand(): () => void {
  let held = { key: '', ends: [] as (() => void)[] }
  const unsubscribe = subscribe((state, before) => {
    const followed = ['ctrlActiveRenderState', 'ovcFeedRenderStates', 'editorMode'] as const
    if (followed.every((field) => state[field] === before[field])) return
    const { ctrlActiveRenderState, ovcFeedRenderStates, editorMode } = getState()
    const shown = editorMode === 'control' ? [ctrlActiveRenderState, ...Object.values(ovcFeedRenderStates)] : []
    const kinds = [...new Set(shown.flatMap((one) => [...demandOf(one)]))].sort()
    if (kinds.join() === held.key) return
    const { ends } = held
    held = { key: kinds.join(), ends: kinds.map((kind) => outputDemandGate.holdDemand(kind)) }
    for (const end of ends) end()
  })
  return () => [unsubscribe, ...held.ends].forEach((end) => end())
}

/** The providers that are built in, and the road of their values to the screens. Answers the end of it. */
export function startProviders(): () => void {
  outputDemandGate.attachStore(useEditorStore)
  showControlPorts.relay = (command) => consolePorts.relay(command)
  addConsoleActions()
  const ends = [
    ProviderRegistry.register(localProvider),
    startClockProvider(),
    startTimerProvider(),
    startPlaybackProvider(),
    startTakeawayProvider(),
    startPlanProvider(),
    followConsoleDemand(),
    followDeckTimers(),
    outputDemandGate.onRepaint(() => {
      void ovcRepostLiveTokens()
      ctrlRerenderActiveHeskSlide()
    }),
  ]
  return () => ends.forEach((end) => end())
}

/** Lists of actions show the macros by their names. */
export function followMacros(): void {
  void macroRegistry.load()
  onWorkspaceRootChanged(() => void macroRegistry.load())
}
