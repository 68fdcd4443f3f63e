import type { Address, FreeShowStatus, PresentationSystem } from '../presentationSystems/records.ts'
import {
  entriesOf,
  freeShowRequest,
  getFreeShowShow,
  getFreeShowSlideThumbnail,
  getFreeShowTimers,
} from './freeShowClient.ts'

const statusIntervalMs = 1000
const timerActions = { start: 'id_start_timer', stop: 'id_pause_timer', reset: 'id_stop_timer' }
const layerNames: Record<string, string> = { media: 'background', props: 'overlays', messages: 'overlays' }

/** FreeShow tells nothing by itself, so it is asked for as long as somebody listens. */
function followOutput({ host, port }: Address, onUpdate: (status: FreeShowStatus) => void, onError: () => void) {
  let isOpen = true
  let timer: ReturnType<typeof setTimeout> | undefined
  let last: FreeShowStatus | undefined
  const ask = async () => {
    const output = await freeShowRequest<{ slide?: { id?: string; index?: number } }>(host, port, 'get_output')
    const { id = '', index = 0 } = (typeof output === 'object' && output?.slide) || {}
    const isSameShow = last?.presentationId === id
    const name = isSameShow ? last?.presentationName : id && (await getFreeShowShow(host, port, id))?.name
    if (!isOpen) return
    if (!isSameShow || last?.slideIndex !== index)
      onUpdate((last = { presentationName: name ?? '', presentationId: id, slideIndex: index }))
    timer = setTimeout(askOrGiveUp, statusIntervalMs)
  }
  const askOrGiveUp = () => void ask().catch(() => isOpen && onError())
  askOrGiveUp()
  return () => {
    isOpen = false
    clearTimeout(timer)
  }
}

export function freeShowAt({ host, port }: Address): PresentationSystem {
  const send = (action: string, fields?: object) => freeShowRequest(host, port, action, fields).then(() => {})
  const list = async <Entry>(action: string) => entriesOf<Entry>(await freeShowRequest(host, port, action))
  const names = async (action: string) => (await list(action)).map(({ id, name }) => ({ id, name }))
  const triggerSlide = (showId: string, index: number) => send('index_select_slide', { showId, index })
  const showOverlay = (id: string) => send('id_select_overlay', { id })
  const clearOverlay = (id: string) => send('clear_overlay', { id })
  const none = () => Promise.resolve([])
  return {
    getSlideThumbnail: (showId, index) => getFreeShowSlideThumbnail(host, port, showId, index),
    triggerSlide,
    triggerPlaylistItem: triggerSlide,
    triggerNext: () => send('next_slide'),
    triggerPrevious: () => send('previous_slide'),
    focusPresentation: (id) => send('id_select_show', { id }),
    getPlaylists: async () => (await names('get_projects')).map((project) => ({ ...project, children: [] })),
    async getPlaylistItems(playlistId) {
      const [projects, shows] = await Promise.all([list<{ shows?: unknown }>('get_projects'), names('get_shows')])
      const items = entriesOf<{ type?: string }>(projects.find(({ id }) => id === playlistId)?.shows)
      return items.map(({ id, name, type = 'show' }) => ({
        id,
        name: shows.find((show) => show.id === id)?.name ?? name,
        type,
        ...(type === 'show' && { presentationUuid: id }),
      }))
    },
    clearLayer: (layer) => send(`clear_${layerNames[layer] ?? layer}`),
    getTimers: () => getFreeShowTimers(host, port),
    timerOperation: (id, operation) => send(timerActions[operation], { id }),
    getMessages: async () => (await names('get_overlays')).map((overlay) => ({ ...overlay, tokens: [] })),
    triggerMessage: showOverlay,
    clearMessage: clearOverlay,
    getProps: none,
    triggerProp: showOverlay,
    clearProp: clearOverlay,
    getMacros: () => names('get_actions'),
    triggerMacro: (id) => send('run_action', { id }),
    getLooks: none,
    triggerLook: (outputStyle) => send('change_output_style', { outputStyle }),
    connectStatus: (onUpdate, onError) => followOutput({ host, port }, onUpdate, onError),
    getPresentationDetail: (id) => getFreeShowShow(host, port, id),
    getCollections: none,
    getCollectionItems: none,
  }
}
