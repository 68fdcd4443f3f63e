import { getPlanningCenter } from '../../planningCenter/index.ts'
import type { PcoLiveStatus } from '../../planningCenter/records.ts'

interface LiveTarget {
  serviceTypeId: string
  planId: string
  targetPcoItemId: string
  /** True once a newer item was asked for. */
  isStale?: () => boolean
}

/** Negative: backwards. Numbers of a plan can have gaps, so items are counted. Before the first one it stands at -1. */
function stepsTo({ currentItemId, itemSequenceById }: PcoLiveStatus, targetId: string): number {
  const inOrder = Object.keys(itemSequenceById).sort((a, b) => itemSequenceById[a]! - itemSequenceById[b]!)
  return inOrder.indexOf(targetId) - inOrder.indexOf(currentItemId ?? '')
}

/** Moves Planning Center Live to an item. Whatever fails is logged and ends it: the room must not notice. */
export async function advancePcoLiveToItem(target: LiveTarget): Promise<void> {
  const { serviceTypeId, planId, targetPcoItemId, isStale = () => false } = target
  const pco = getPlanningCenter()
  let doing = 'failed to read live status:'
  try {
    const status = await pco.getLiveStatus(serviceTypeId, planId)
    if (isStale()) return
    if (!Object.hasOwn(status.itemSequenceById, targetPcoItemId))
      return console.warn(`[pco-live] target item ${targetPcoItemId} not found in the live plan's items`)
    doing = 'failed to take control before advancing:'
    if (!status.hasController) await pco.toggleLiveControl(serviceTypeId, planId)
    const steps = stepsTo(status, targetPcoItemId)
    for (let step = 1; step <= Math.abs(steps) && !isStale(); step++) {
      doing = `step ${step}/${Math.abs(steps)} failed, stopping:`
      await (steps > 0 ? pco.advanceLiveNext : pco.advanceLivePrevious)(serviceTypeId, planId)
    }
  } catch (error) {
    console.warn(`[pco-live] ${doing}`, error)
  }
}
