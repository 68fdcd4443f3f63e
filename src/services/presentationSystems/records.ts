/** "freeshow" is FreeShow; every other value means ProPresenter. */
export type BackendType = 'propresenter' | 'freeshow'
export interface Address {
  host: string
  port: number
}
export interface ProgramVersion {
  application: string
}
export interface FoundProgram extends Address {
  version: ProgramVersion
}

export interface Named {
  id: string
  name: string
}
export interface PlaylistNode extends Named {
  children: PlaylistNode[]
}
export interface RemotePlaylistItem extends Named {
  type?: string
  isHidden?: boolean
  presentationUuid?: string
  arrangementName?: string
  headerColor?: unknown
}
export interface RemoteTimer extends Named {
  allowsOverrun?: boolean
  countdownDuration?: number
  elapsedTime?: number
}
export interface RemoteMessage extends Named {
  tokens: { name: string; value: string }[]
}
export interface RemoteProp extends Named {
  isActive: boolean
}
export interface RemoteMacro extends Named {
  /** Each from 0 to 1. */
  color?: { red: number; green: number; blue: number }
}
export interface PresentationDetail {
  name: string
  slideCount: number
  groups: { name: string; slideCount: number; startIndex: number }[]
}
export type TimerOperation = 'start' | 'stop' | 'reset'

export interface ProPresenterStatus {
  current: { presentation: { name: string; uuid: string }; slide: { index: number } }
}
export interface FreeShowStatus {
  presentationName: string
  presentationId: string
  slideIndex: number
}

/** What both programs can be asked. A request that fails reaches the caller. */
export interface PresentationSystem {
  /** A local address that the caller releases, or null. */
  getSlideThumbnail(presentationId: string, slideIndex: number, quality?: number): Promise<string | null>
  triggerSlide(presentationId: string, slideIndex: number): Promise<unknown>
  triggerNext(): Promise<unknown>
  triggerPrevious(): Promise<unknown>
  focusPresentation(presentationId: string): Promise<unknown>
  getPlaylists(): Promise<PlaylistNode[]>
  getPlaylistItems(playlistId: string): Promise<RemotePlaylistItem[]>
  triggerPlaylistItem(id: string, index: number): Promise<unknown>
  /** One layer by its name, "overlays" or "all". */
  clearLayer(layer: string): Promise<unknown>
  getTimers(): Promise<RemoteTimer[]>
  timerOperation(timerId: string, operation: TimerOperation): Promise<unknown>
  getMessages(): Promise<RemoteMessage[]>
  /** Tokens that are not given keep their text. */
  triggerMessage(messageId: string, tokens: Record<string, string>): Promise<unknown>
  clearMessage(messageId: string): Promise<unknown>
  getProps(): Promise<RemoteProp[]>
  triggerProp(propId: string): Promise<unknown>
  clearProp(propId: string): Promise<unknown>
  getMacros(): Promise<RemoteMacro[]>
  triggerMacro(macroId: string): Promise<unknown>
  getLooks(): Promise<Named[]>
  triggerLook(lookId: string): Promise<unknown>
  /** Answers the function that closes the feed. `onError`: the feed is lost. */
  connectStatus(onUpdate: (status: ProPresenterStatus | FreeShowStatus) => void, onError: () => void): () => void
  getPresentationDetail(presentationId: string): Promise<PresentationDetail | null>
  getCollections(): Promise<Named[]>
  getCollectionItems(collectionId: string): Promise<Named[]>
}

/** Both programs describe a timer with these members. */
export interface TimerAnswer {
  allows_overrun?: boolean
  countdown?: { duration?: number }
  elapsed_time?: { duration?: number }
}
export const timerOf = (named: Named, answer: TimerAnswer): RemoteTimer => ({
  ...named,
  allowsOverrun: answer.allows_overrun,
  countdownDuration: answer.countdown?.duration,
  elapsedTime: answer.elapsed_time?.duration,
})

/** Groups in play order, each with the index of its first slide. */
export function withStartIndexes<Group extends { slideCount: number }>(groups: Group[]) {
  let slideCount = 0
  const placed = groups.map((group) => ({ ...group, startIndex: (slideCount += group.slideCount) - group.slideCount }))
  return { groups: placed, slideCount }
}

export const requestLimitMs = 5000

/** Throws for a host name that would lead the request somewhere else than to that host and port. */
export function originOf({ host, port }: Address): string {
  const name = host.trim()
  if (/^[\w.-]+$|^\[[\da-f:.]+\]$/i.test(name)) return `http://${name}:${port}`
  if (/^[\da-f]*:[\da-f]*:[\da-f:.]*$/i.test(name)) return `http://[${name}]:${port}`
  throw new Error(`"${host}" is not the name of a computer.`)
}
