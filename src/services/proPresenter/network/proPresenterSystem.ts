import {
  originOf,
  requestLimitMs,
  timerOf,
  withStartIndexes,
  type Address,
  type PlaylistNode,
  type PresentationSystem,
  type ProPresenterStatus,
  type RemoteMacro,
  type RemoteMessage,
  type RemotePlaylistItem,
  type TimerAnswer,
} from '../../presentationSystems/records.ts'
import {
  askProPresenter,
  fetchProPresenterPicture,
  getProPresenterPresentation,
  namedOf,
  path,
  requestProPresenter,
  slideThumbnailRoute,
  type Identified,
} from './requests.ts'

interface NodeAnswer extends Identified {
  children?: NodeAnswer[]
}
const nodeOf = (node: NodeAnswer): PlaylistNode => ({ ...namedOf(node), children: (node.children ?? []).map(nodeOf) })

interface ItemAnswer extends Identified {
  type?: string
  is_hidden?: boolean
  header_color?: unknown
  presentation_info?: { presentation_uuid?: string; arrangement_name?: string }
}
const itemOf = (item: ItemAnswer): RemotePlaylistItem => ({
  ...namedOf(item),
  type: item.type,
  isHidden: item.is_hidden,
  presentationUuid: item.presentation_info?.presentation_uuid,
  arrangementName: item.presentation_info?.arrangement_name,
  headerColor: item.header_color,
})

interface MessageAnswer extends Identified {
  tokens?: { name: string; text?: { text?: string } }[]
}
const messageOf = (message: MessageAnswer): RemoteMessage => ({
  ...namedOf(message),
  tokens: (message.tokens ?? []).map(({ name, text }) => ({ name, value: text?.text ?? '' })),
})

async function triggerMessage(address: Address, id: string, tokens: Record<string, string>): Promise<void> {
  const response = await fetch(originOf(address) + path`/v1/message/${id}/trigger`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(Object.entries(tokens).map(([name, text]) => ({ name, text: { text } }))),
    signal: AbortSignal.timeout(requestLimitMs),
  })
  if (!response.ok) throw new Error(`ProPresenter API error: ${response.status}`)
}

const propOf = (prop: Identified & { is_active?: boolean }) => ({ ...namedOf(prop), isActive: prop.is_active === true })
const macroOf = ({ color, ...macro }: Identified & Pick<RemoteMacro, 'color'>) => ({
  ...namedOf(macro),
  ...(color && { color }),
})

const layerSets: Record<string, string[]> = {
  all: ['slide', 'media', 'props', 'messages', 'audio'],
  overlays: ['props', 'messages'],
}

function statusOf(update: string): ProPresenterStatus {
  type Update = { presentation_index?: { index?: number; presentation_id?: Identified } | null }
  const { index = 0, presentation_id: presentation = {} } = (JSON.parse(update) as Update).presentation_index ?? {}
  const { id: uuid, name } = namedOf(presentation)
  return { current: { presentation: { name, uuid }, slide: { index } } }
}

/** One answer that never ends: a blank line follows each update. */
async function readStatus(address: Address, signal: AbortSignal, onUpdate: (status: ProPresenterStatus) => void) {
  const response = await fetch(`${originOf(address)}/v1/presentation/slide_index?chunked=true`, { signal })
  if (!response.ok || !response.body) return
  const reader = response.body.pipeThrough(new TextDecoderStream()).getReader()
  let rest = ''
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    const updates = (rest + piece.value).split(/\r?\n\r?\n/)
    rest = updates.pop()!
    for (const update of updates) if (update.trim()) onUpdate(statusOf(update))
  }
}

const followStatus =
  (address: Address): PresentationSystem['connectStatus'] =>
  (onUpdate, onError) => {
    const feed = new AbortController()
    const lose = () => {
      if (feed.signal.aborted) return
      feed.abort()
      onError()
    }
    readStatus(address, feed.signal, onUpdate).then(lose, lose)
    return () => feed.abort()
  }

async function detailOf(address: Address, uuid: string) {
  const answer = await getProPresenterPresentation(address, uuid)
  if (!answer) return null
  const groups = (answer.groups ?? []).map(({ name = '', slides = [] }) => ({ name, slideCount: slides.length }))
  return { name: namedOf(answer).name, ...withStartIndexes(groups) }
}

export function proPresenterAt(address: Address): PresentationSystem {
  const ask = <Answer>(route: string) => askProPresenter<Answer>(address, route)
  /** The list may be the answer itself or one member of it. */
  const list = async <Entry extends Identified>(route: string, member = 'items'): Promise<Entry[]> => {
    const answer = await ask<Entry[] | Record<string, Entry[]>>(route)
    return Array.isArray(answer) ? answer : (answer?.[member] ?? [])
  }
  const names = async (route: string, member?: string) => (await list(route, member)).map((entry) => namedOf(entry))
  const step = (route: string) => requestProPresenter(address, route).then(() => {})
  return {
    getSlideThumbnail: (uuid, index, quality) =>
      fetchProPresenterPicture(address, slideThumbnailRoute(uuid, index, quality)),
    triggerSlide: (uuid, index) => ask(path`/v1/presentation/${uuid}/${index}/trigger`),
    triggerNext: () => step('/v1/trigger/next'),
    triggerPrevious: () => step('/v1/trigger/previous'),
    focusPresentation: (uuid) => ask(path`/v1/presentation/${uuid}/focus`),
    getPlaylists: async () => (await list<NodeAnswer>('/v1/playlists')).map(nodeOf),
    getPlaylistItems: async (id) => (await list<ItemAnswer>(path`/v1/playlist/${id}`)).map(itemOf),
    triggerPlaylistItem: (id, index) => ask(path`/v1/playlist/${id}/${index}/trigger`),
    clearLayer: (layer) => Promise.all((layerSets[layer] ?? [layer]).map((one) => ask(path`/v1/clear/layer/${one}`))),
    getTimers: async () =>
      (await list<Identified & TimerAnswer>('/v1/timers')).map((timer) => timerOf(namedOf(timer), timer)),
    timerOperation: (id, operation) => ask(path`/v1/timer/${id}/${operation}`),
    getMessages: async () => (await list<MessageAnswer>('/v1/messages')).map(messageOf),
    triggerMessage: (id, tokens) => triggerMessage(address, id, tokens),
    clearMessage: (id) => ask(path`/v1/message/${id}/clear`),
    getProps: async () => (await list('/v1/props')).map(propOf),
    triggerProp: (id) => ask(path`/v1/prop/${id}/trigger`),
    clearProp: (id) => ask(path`/v1/prop/${id}/clear`),
    getMacros: async () => (await list('/v1/macros')).map(macroOf),
    triggerMacro: (id) => ask(path`/v1/macro/${id}/trigger`),
    getLooks: () => names('/v1/looks'),
    triggerLook: (id) => ask(path`/v1/look/${id}/trigger`),
    connectStatus: followStatus(address),
    getPresentationDetail: (uuid) => detailOf(address, uuid),
    getCollections: () => names('/v1/macro_collections', 'collections'),
    getCollectionItems: (id) => names(path`/v1/macro_collection/${id}`, 'macros'),
  }
}
