import { pcoRead, pcoRequest } from './pcoSession.ts'
import { pathWithIds, pcoSettings } from './pcoSettings.ts'
import type { CreatedSong, PcoSongDetails, PcoSongSummary, SongMeta } from './records.ts'
import { toArrangement, toSongSummary, type Answer, type ListAnswer } from './resources.ts'

const maxCatalogPages = 10
const songPath = (songId: string) => pathWithIds`/services/v2/songs/${songId}`
const arrangementPath = (songId: string, id: string) => songPath(songId) + pathWithIds`/arrangements/${id}`

async function readSongs(query: string): Promise<ListAnswer> {
  const answer = await pcoRead<ListAnswer>(`/services/v2/songs?${query}`)
  if (!answer) throw new Error('Failed to search songs')
  return answer
}

async function readCatalog(): Promise<PcoSongSummary[]> {
  const songs: PcoSongSummary[] = []
  let offset: unknown = 0
  for (let page = 0; page < maxCatalogPages && typeof offset === 'number'; page++) {
    const { data = [], meta } = await readSongs(`per_page=100&order=title&offset=${offset}`)
    songs.push(...data.map(toSongSummary))
    offset = meta?.next?.offset
  }
  return songs
}

/** Searches a copy of the catalogue: typing asks Planning Center nothing. */
export function createSongSearch() {
  let songCatalogCache: { at: number; songs: PcoSongSummary[] } | null = null
  let songCatalogInFlight: Promise<PcoSongSummary[]> | null = null
  async function songCatalog(): Promise<PcoSongSummary[]> {
    if (songCatalogCache && Date.now() - songCatalogCache.at < pcoSettings.songCatalogLifetimeMs)
      return songCatalogCache.songs
    const songs = await (songCatalogInFlight ??= readCatalog().finally(() => (songCatalogInFlight = null)))
    songCatalogCache = { at: Date.now(), songs }
    return songs
  }
  async function searchSongsDirectly(text: string): Promise<PcoSongSummary[]> {
    if (!text) return ((await readSongs('per_page=25&order=-last_scheduled_at')).data ?? []).map(toSongSummary)
    const holds = (field = '') => field.toLowerCase().includes(text.toLowerCase())
    return (await songCatalog()).filter(({ title, author }) => holds(title) || holds(author))
  }
  return { searchSongs: searchSongsDirectly, invalidateSongCatalog: () => void (songCatalogCache = null) }
}

export async function getSongDetailsDirectly(songId: string): Promise<PcoSongDetails> {
  const [song, listed] = await Promise.all([
    pcoRead<Answer>(songPath(songId)),
    pcoRead<ListAnswer>(`${songPath(songId)}/arrangements`),
  ])
  if (!song?.data) throw new Error('Failed to fetch song')
  const arrangements = (listed?.data ?? []).map(toArrangement)
  const chosen = arrangements.findLast(({ isDefault }) => isDefault) ?? arrangements[0]
  if (!chosen) return { ...toSongSummary(song.data), arrangements }
  const { id: arrangementId, name: arrangementName, isDefault: _isDefault, ...content } = chosen
  return { ...toSongSummary(song.data), arrangements, arrangementId, arrangementName, ...content }
}

const ccliAttribute = (text = '') => (/^\s*\d+\s*$/.test(text) ? Number(text) : undefined)

/** Planning Center refuses names of sections that it doesn't know; the chart matters more than they do. */
async function sendArrangement(path: string, method: string, chordChart: string | undefined, meta: SongMeta) {
  const { key, bpm, arrangementName: name, meter, sequence } = meta
  const attributes = { chord_chart: chordChart, chord_chart_key: key, bpm, name, meter }
  const answer = await pcoRequest(path, method, { type: 'Arrangement', attributes: { ...attributes, sequence } })
  return answer.status === 422 && sequence ? pcoRequest(path, method, { type: 'Arrangement', attributes }) : answer
}

async function send(path: string, method: string, data: object): Promise<void> {
  const answer = await pcoRequest(path, method, data)
  if (!answer.ok) throw new Error(`Planning Center answered ${answer.status}`)
}
const addKey = (path: string, key: string) =>
  send(`${path}/keys`, 'POST', { type: 'Key', attributes: { starting_key: key } })

async function setKey(path: string, key: string): Promise<void> {
  const keys = await pcoRead<ListAnswer>(`${path}/keys`)
  if (!keys) throw new Error('The keys could not be read')
  const id = keys.data?.[0]?.id
  if (!id) return addKey(path, key)
  await send(path + pathWithIds`/keys/${id}`, 'PATCH', { type: 'Key', id, attributes: { starting_key: key } })
}

async function setCredits(songId: string, { ccliNumber, author, copyright }: SongMeta): Promise<void> {
  const attributes = { ccli_number: ccliAttribute(ccliNumber), author, copyright }
  if (Object.values(attributes).every((value) => value === undefined)) return
  await send(songPath(songId), 'PATCH', { type: 'Song', id: songId, attributes })
}

export async function updateArrangementDirectly(songId: string, id: string, chordChart: string, meta: SongMeta = {}) {
  const path = arrangementPath(songId, id)
  const answer = await sendArrangement(path, 'PATCH', chordChart, meta)
  if (!answer.ok) throw new Error('Failed to update arrangement')
  const { data = { id } } = (await answer.json()) as Answer
  const warn = (what: string) => (error: unknown) => console.warn(`[pcoDataSource] ${what} (non-fatal):`, error)
  if (meta.key) await setKey(path, meta.key).catch(warn('Key sub-resource update failed'))
  await setCredits(songId, meta).catch(warn('song-level attribute update failed'))
  return { success: true, arrangement: toArrangement(data) }
}

export async function createSongDirectly(
  title: string,
  meta: SongMeta & { chordChart?: string } = {},
): Promise<CreatedSong> {
  const attributes = { title, author: meta.author || undefined, ccli_number: ccliAttribute(meta.ccliNumber) }
  const answer = await pcoRequest('/services/v2/songs', 'POST', { type: 'Song', attributes })
  const id = answer.ok ? ((await answer.json()) as Answer).data?.id : undefined
  if (!id) throw new Error(`Failed to create song: ${answer.status}`)
  const named = { ...meta, arrangementName: meta.arrangementName || 'Default' }
  const made = await sendArrangement(`${songPath(id)}/arrangements`, 'POST', meta.chordChart, named)
  const arrangementId = made.ok ? ((await made.json()) as Answer).data?.id : undefined
  if (arrangementId && meta.key) await addKey(arrangementPath(id, arrangementId), meta.key).catch(() => {})
  return { id, title, arrangementId }
}
