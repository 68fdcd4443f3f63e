import type { SubScene } from '../engine/SubScene.ts'
import type { BuiltLayer } from '../engine/types.ts'

/** Layers of the outgoing slide that still draw live: what they are made of must stay. */
export const leavingLayers = ({ transition, textBuilds }: SubScene): { id: string; built: BuiltLayer }[] => [
  ...(transition.transitionCarry?.layers ?? []),
  ...[...textBuilds.retiringSets.values()].flatMap((set) => set.layers),
]
