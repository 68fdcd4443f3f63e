import { freeShowAt } from '../freeShow/freeShowSystem.ts'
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
