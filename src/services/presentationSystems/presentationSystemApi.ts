import { freeShowAt } from '../freeShow/freeShowSystem.ts'
import type { HeskRef, PlaylistItem, PlaylistType, ProPresenterRef } from '../playlists/records.ts'
import { proPresenterAt } from '../proPresenter/network/proPresenterSystem.ts'
import type { PresentationSystem } from './records.ts'

type Operation = keyof PresentationSystem

const routed =
  <Name extends Operation>(name: Name) =>
  (backend: string, host: string, port: number, ...args: Parameters<PresentationSystem[Name]>) => {
    const system = (backend === 'freeshow' ? freeShowAt : proPresenterAt)({ host, port })
    return Reflect.apply(system[name], system, args) as ReturnType<PresentationSystem[Name]>
  }

/** The one door to the program that the user chose: each operation takes its type, host and port first. */
export const presentationSystemApi = {
  getSlideThumbnail: routed('getSlideThumbnail'),
  triggerSlide: routed('triggerSlide'),
  triggerNext: routed('triggerNext'),
  triggerPrevious: routed('triggerPrevious'),
  focusPresentation: routed('focusPresentation'),
  getPlaylists: routed('getPlaylists'),
  getPlaylistItems: routed('getPlaylistItems'),
  triggerPlaylistItem: routed('triggerPlaylistItem'),
  clearLayer: routed('clearLayer'),
  getTimers: routed('getTimers'),
  timerOperation: routed('timerOperation'),
  getMessages: routed('getMessages'),
  triggerMessage: routed('triggerMessage'),
  clearMessage: routed('clearMessage'),
  getProps: routed('getProps'),
  triggerProp: routed('triggerProp'),
  clearProp: routed('clearProp'),
  getMacros: routed('getMacros'),
  triggerMacro: routed('triggerMacro'),
  getLooks: routed('getLooks'),
  triggerLook: routed('triggerLook'),
  connectStatus: routed('connectStatus'),
  getPresentationDetail: routed('getPresentationDetail'),
  getCollections: routed('getCollections'),
  getCollectionItems: routed('getCollectionItems'),
} satisfies Record<Operation, unknown>

export interface PlaylistActivators {
  triggerPPPresentation: (ref: ProPresenterRef) => void
  renderHeskPresentation: (ref: HeskRef) => void
}

/** Hands a row's presentation to the program that plays it. */
export function activatePlaylistItem(
  item: PlaylistItem,
  playlistType: PlaylistType,
  { triggerPPPresentation, renderHeskPresentation }: PlaylistActivators,
): void {
  if (item.kind !== 'item') return
  const { ref } = item
  if (ref.source === 'pp') return triggerPPPresentation(ref)
  if (playlistType !== 'propresenter') return renderHeskPresentation(ref)
  console.warn('[renderDispatcher] Hesk-source items in PP playlists are deferred (need auto-exporter)', ref)
}
