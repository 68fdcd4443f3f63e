import { waitForAnswer, type RequestAnswer } from './requestLog.ts'
import { workspaceCollab, type WorkspaceCollabController } from './workspaceCollab.ts'
import type { HydrationRequestEntry } from './workspaceRecords.ts'

const hydrationTiming = {
  pollMs: 50,
  /** The host reads the file from disk meanwhile. */
  roomWaitMs: 10_000,
  waitMs: 15_000,
  /** Older requests are refused: whoever asked has given up. */
  maxAgeMs: 60_000,
  pruneMs: 5 * 60_000,
}
export interface SharedFiles {
  fileExists(fileId: string): boolean
  ensureFileShared(fileId: string): Promise<void>
  /** Guests can join the file's room now. */
  isFileRoomLive(fileId: string): boolean
}
type Result = RequestAnswer & { processedAt: number }
type Decision = { kind: 'replay'; result: Result } | { kind: 'refuse'; error: string } | { kind: 'proceed' }

interface Known {
  now: number
  isPeerPresent: boolean
  results: ReadonlyMap<string, Result>
}
function decideHydration(request: HydrationRequestEntry, { now, isPeerPresent, results }: Known): Decision {
  const result = results.get(request.requestId)
  if (result) return { kind: 'replay', result }
  if (now - request.ts > hydrationTiming.maxAgeMs) return { kind: 'refuse', error: 'Request timed out.' }
  if (!isPeerPresent) return { kind: 'refuse', error: 'Whoever asked for this file has left the session.' }
  return { kind: 'proceed' }
}

async function openRoom(files: SharedFiles, fileId: string): Promise<RequestAnswer> {
  if (!files.fileExists(fileId)) return { status: 'error', error: 'This file no longer exists.' }
  await files.ensureFileShared(fileId)
  const end = Date.now() + hydrationTiming.roomWaitMs
  while (!files.isFileRoomLive(fileId) && Date.now() < end)
    await new Promise((resolve) => setTimeout(resolve, hydrationTiming.pollMs))
  return files.isFileRoomLive(fileId) ? { status: 'ok' } : { status: 'error', error: 'This file could not be opened.' }
}

/** On the host: opens the files that guests ask for, until the answer is called. */
export function startFileHydrationProcessor(
  files: SharedFiles,
  controller: WorkspaceCollabController = workspaceCollab,
): () => void {
  const results = new Map<string, Result>()
  const underWay = new Set<string>()

  const answer = (requestId: string, given: RequestAnswer) => {
    const result = { ...given, processedAt: Date.now() }
    results.set(requestId, result)
    underWay.delete(requestId)
    controller.writeHydrationResult(requestId, result)
  }
  const process = () => {
    const now = Date.now()
    for (const request of controller.getHydrationRequestsSnapshot()) {
      const { requestId, peerId } = request
      if (request.status !== 'pending' || underWay.has(requestId)) continue
      const decision = decideHydration(request, { now, isPeerPresent: controller.isPeerPresent(peerId), results })
      if (decision.kind === 'replay') controller.writeHydrationResult(requestId, decision.result)
      else if (decision.kind === 'refuse') answer(requestId, { status: 'error', error: decision.error })
      else {
        underWay.add(requestId)
        openRoom(files, request.fileId).then(
          (result) => answer(requestId, result),
          (error: unknown) =>
            answer(requestId, { status: 'error', error: error instanceof Error ? error.message : String(error) }),
        )
      }
    }
    controller.pruneSettledHydrationRequests(hydrationTiming.pruneMs, now)
  }
  const stop = controller.onHydrationRequestsChanged(process)
  process()
  return stop
}

/** On a guest: asks the host to open a file for co-editing and waits until it has. */
export async function requestFileHydrationAndWait(
  fileId: string,
  options: { controller?: WorkspaceCollabController; timeoutMs?: number } = {},
): Promise<RequestAnswer & { requestId: string }> {
  const { controller = workspaceCollab, timeoutMs = hydrationTiming.waitMs } = options
  const requestId = controller.requestFileHydration(fileId)
  if (!requestId) return { requestId, status: 'error', error: 'Not connected to a collab session as a guest.' }
  const answer = await waitForAnswer({
    find: () => controller.getHydrationRequestsSnapshot().find((entry) => entry.requestId === requestId),
    onChange: controller.onHydrationRequestsChanged,
    isHostPresent: controller.isHostPresent,
    timeoutMs,
  })
  return { requestId, ...answer }
}
