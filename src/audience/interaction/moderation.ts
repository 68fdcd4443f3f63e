import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { isOverlayOn } from '../../presenting/console/forAudience/index.ts'
import { ovcToggleOverlay } from '../../presenting/console/index.ts'
import * as service from '../../services/orvane/client/index.ts'
import { isSessionLive, isStillLive, liveAccess, logFailure } from '../session/access.ts'
import { QUESTION_OVERLAY_ID } from './overlaySlides.ts'

const { getState, setState } = useEditorStore

const newestReads = { ovChatQueue: 0, ovQuestionQueue: 0 }
async function readQueue(
  field: keyof typeof newestReads,
  list: (access: service.SessionAccess) => Promise<{ items: object[] }>,
) {
  if (!isSessionLive()) return
  const [access, own] = [liveAccess(), ++newestReads[field]]
  const { items } = (await list(access).catch(logFailure('[ov] a moderation queue was not read:'))) ?? {}
  const isNews = items && own === newestReads[field] && !jsonValuesEqual(items, getState()[field])
  if (isNews && isStillLive(access.sessionId)) setState({ [field]: items })
}
export const ovRefreshChatQueue = (): Promise<void> => readQueue('ovChatQueue', service.listModerationChat)
export const ovRefreshQuestionQueue = (): Promise<void> => readQueue('ovQuestionQueue', service.listModerationQuestions)

/** The row changes at once, and goes back when the service refuses. */
async function decide<Answer>(field: keyof typeof newestReads, eventId: string, change: object, call: Promise<Answer>) {
  const before = getState()[field]
  newestReads[field]++
  setState({ [field]: before.map((item) => (item.eventId === eventId ? { ...item, ...change } : item)) })
  try {
    return await call
  } catch (error) {
    if (isSessionLive()) setState({ [field]: before })
    throw error
  } finally {
    void (field === 'ovChatQueue' ? ovRefreshChatQueue() : ovRefreshQuestionQueue())
  }
}

export async function ovModerateChatMessage(eventId: string, action: 'approve' | 'reject'): Promise<void> {
  const status = action === 'approve' ? 'approved' : 'rejected'
  await decide('ovChatQueue', eventId, { status }, service.decideModerationChat(liveAccess(), eventId, action))
}

/** An approved question goes on the screens, until it is cleared or the next is approved. */
export async function ovModerateQuestion(
  eventId: string,
  action: 'approve' | 'dismiss' | 'clear',
  showName = true,
): Promise<void> {
  const change = action === 'approve' ? { status: 'approved', showName } : { status: 'dismissed' }
  const call = service.decideModerationQuestion(
    liveAccess(),
    eventId,
    action,
    action === 'approve' ? showName : undefined,
  )
  const { item } = (await decide('ovQuestionQueue', eventId, change, call)) ?? {}
  if (action === 'dismiss') return
  const authorName = (showName && item?.displayName) || null
  const approved = { eventId, text: item?.text ?? '', authorName, approvedAt: item?.decidedAt ?? Date.now() }
  setState({ ovCurrentQuestion: action === 'approve' ? approved : null })
  if (isOverlayOn(QUESTION_OVERLAY_ID) !== (action === 'approve')) await ovcToggleOverlay(QUESTION_OVERLAY_ID)
}

export const ovSendChatMessage = async (text: string): Promise<void> => service.sendChatMessage(liveAccess(), text)
export const ovDeleteChatMessage = async (id: string): Promise<void> => service.deleteChatMessage(liveAccess(), id)

const moderatePlayer =
  (call: typeof service.mutePlayer, status?: 'muted' | 'banned') => async (playerId: string, seconds?: number) => {
    await call(liveAccess(), playerId, seconds)
    const { [playerId]: _before, ...others } = getState().ovModeratedPlayers
    const until = seconds && Date.now() + seconds * 1000
    setState({ ovModeratedPlayers: status ? { ...others, [playerId]: { status, until } } : others })
  }
export const ovMutePlayer = moderatePlayer(service.mutePlayer, 'muted')
export const ovUnmutePlayer = moderatePlayer(service.unmutePlayer)
export const ovBanPlayer = moderatePlayer(service.banPlayer, 'banned')
export const ovUnbanPlayer = moderatePlayer(service.unbanPlayer)

export const ovRandomizerStart = async (durationMs?: number): Promise<void> =>
  service.randomizerStart(liveAccess(), durationMs)
export const ovRandomizerClear = async (): Promise<void> => service.randomizerClear(liveAccess())
