import { controlCollab, type ControlCollabController } from './controlCollab.ts'
import { waitForAnswer, type RequestAnswer } from './requestLog.ts'

export const redemptionTiming = {
  /** Older requests are refused: whoever asked has given up. */
  maxAgeMs: 60_000,
  /** Answered ones are kept this long. */
  pruneMs: 5 * 60_000,
  waitMs: 15_000,
}

/** On the host: answers guests who type a support code, until the answer is called. */
export function startSupportCodeRedemption(controller: ControlCollabController = controlCollab): () => void {
  const taken = new Set<string>()
  const answer = (id: string, result: RequestAnswer) =>
    controller.writeCodeRedemptionResult(id, { ...result, processedAt: Date.now() })

  const process = () => {
    const now = Date.now()
    for (const { redemptionId: id, status, ts, peerId, code } of controller.getCodeRedemptionsSnapshot()) {
      if (status !== 'pending' || taken.has(id)) continue
      taken.add(id)
      if (now - ts > redemptionTiming.maxAgeMs) {
        answer(id, { status: 'error', error: 'Support code request timed out.' })
        continue
      }
      void controller
        .decideAndApplyCodeRedemption(peerId, code)
        .then(({ status: decided, error }) => answer(id, { status: decided, ...(error && { error }) }))
    }
    controller.pruneSettledCodeRedemptions(redemptionTiming.pruneMs, now)
  }
  const stop = controller.onCodeRedemptionsChanged(process)
  process()
  return stop
}

/** On a guest: shows the host a support code and waits for its answer. */
export async function redeemSupportCode(
  code: string,
  options: { controller?: ControlCollabController; timeoutMs?: number } = {},
): Promise<RequestAnswer & { redemptionId: string }> {
  const { controller = controlCollab, timeoutMs = redemptionTiming.waitMs } = options
  const redemptionId = controller.submitCodeRedemption(code)
  if (!redemptionId) return { redemptionId, status: 'error', error: 'Not connected to a collab session as a guest.' }
  const answer = await waitForAnswer({
    find: () => controller.getCodeRedemptionsSnapshot().find((entry) => entry.redemptionId === redemptionId),
    onChange: controller.onCodeRedemptionsChanged,
    isHostPresent: () => controller.isHostPresent(),
    timeoutMs,
  })
  return { redemptionId, ...answer }
}
