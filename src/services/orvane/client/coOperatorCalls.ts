import type { CoOpCommand, CoOpControl, Follower, LiveElsewhere, Pointers } from './records.ts'
import { inSession, request, type ServiceAccess, type SessionAccess } from './request.ts'

const coOp = <Answer = void>(access: SessionAccess, action: string, body: object = {}) =>
  inSession<Answer>(access, 'POST', `/co-op/${action}`, body)
type WithControl = { control: CoOpControl }

export interface JoinAnswer extends WithControl {
  channel: string
  mirror?: { state: unknown }
  shortCode: string
  name?: string
  startedAt?: number
  currentByFormat?: Pointers
  followers?: Follower[]
}
export const listLiveSessions = (access: ServiceAccess) =>
  request<{ sessions: LiveElsewhere[] }>(access, 'GET', '/sessions?status=live')
export const joinLiveSession = (access: SessionAccess) => coOp<JoinAnswer>(access, 'join')
export const requestControl = (access: SessionAccess) => coOp(access, 'request')
export const answerControlRequest = (access: SessionAccess, requestId: string, allow: boolean) =>
  coOp<WithControl>(access, 'answer', { requestId, allow })
export const takeControl = (access: SessionAccess) => coOp<WithControl>(access, 'take')
export const leaveKeepRunning = (access: SessionAccess) => coOp(access, 'leave')
export const becomeHost = (access: SessionAccess) => coOp<WithControl & { publisherKey: string }>(access, 'become-host')
export const setFollowing = (access: SessionAccess, following: boolean, waiting: number) =>
  coOp<{ followers: Follower[] }>(access, 'following', { following, waiting })
export const setOnlyMe = (access: SessionAccess, onlyMe: boolean) => coOp<WithControl>(access, 'only-me', { onlyMe })
export const publishShowState = (access: SessionAccess, state: object) =>
  inSession(access, 'POST', '/co-op/state', { state }, { publishes: true })
export const sendControlCommand = (access: SessionAccess, command: CoOpCommand) =>
  coOp<{ commandId: string }>(access, 'command', { command })
