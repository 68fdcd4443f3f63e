import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isRecord } from '../../model/equality.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { getSessionRecord, type SessionRecord } from '../../services/orvane/client/index.ts'
import { sessionAccess } from '../session/access.ts'

const EXTENSION = '.json'

export class RecordPrivacyError extends Error {
  constructor(path: readonly (string | number)[], reason: string) {
    super(`The record tells of people, at ${path.join('.')}: ${reason}`)
  }
}
const forbiddenKeys = new Set([
  'playerId',
  'userId',
  'clientId',
  'deviceId',
  'displayName',
  'username',
  'email',
  'phoneNumber',
  'ip',
])
const freeTextKeys = new Set(['text', 'message', 'answer', 'name'])
const identityLists = new Set(['players', 'participants', 'people'])
const personalData: [RegExp, string][] = [
  [/\S+@\S+\.\S+/, 'an email address'],
  [/\+?\d[\d ()-]{8,}/, 'a phone number'],
]

/** A record lies in a shared folder for years: it must hold nothing about anyone who was there. */
export function assertRecordPrivacy(value: unknown, path: (string | number)[] = [], isInIdentityList = false): void {
  const refuse = (reason: string, at = path) => {
    throw new RecordPrivacyError(at, reason)
  }
  const personal =
    isInIdentityList && typeof value === 'string' && personalData.find(([pattern]) => pattern.test(value))
  if (personal) refuse(`value looks like ${personal[1]}`)
  if (Array.isArray(value))
    return value.forEach((entry, index) => assertRecordPrivacy(entry, [...path, index], isInIdentityList))
  if (!isRecord(value)) return
  for (const [key, entry] of Object.entries(value)) {
    const at = [...path, key]
    if (forbiddenKeys.has(key)) refuse(`forbidden key "${key}"`, at)
    if (key === 'label' && ('operatorNo' in value || /operator/i.test(path.join()))) refuse('operator label', at)
    if (isInIdentityList && /(id|name)$/i.test(key)) refuse(`identity-shaped key "${key}"`, at)
    if (freeTextKeys.has(key) && typeof entry === 'string' && path[0] !== 'runOfShow')
      refuse(`free-text field "${key}"`, at)
    assertRecordPrivacy(entry, at, isInIdentityList || (identityLists.has(key) && Array.isArray(entry)))
  }
}

/** Ids come from the service and from files of other computers, and become names in the workspace. */
function plainName(id: string): string {
  if (!/^[\p{L}\p{N}][\p{L}\p{N} _.-]{0,120}$/u.test(id)) throw new Error(`"${id}" can't be the name of a file.`)
  return id
}
const folderOf = async (playlistId: string) =>
  `${await getWorkspaceRoot()}/Session Records/${plainName(playlistId || 'No playlist')}`

export async function saveSessionRecord(
  sessionId: string,
  playlistId = runningPlaylist(useEditorStore.getState())?.id ?? '',
): Promise<void> {
  const fs = globalThis.desktopAPI?.fs
  const giveUp = (line: string) => (error: unknown) => {
    console.warn(line, sessionId, error)
    toastService.warning(`The session's record could not be saved: ${errorText(error)}`)
  }
  const record = await getSessionRecord(sessionAccess(sessionId)).catch(giveUp('[sessionRecord] fetch failed'))
  if (!record) return
  try {
    assertRecordPrivacy(record)
    const [folder, name] = [await folderOf(playlistId), plainName(sessionId)]
    await fs?.mkdir(folder)
    await fs?.writeFile(`${folder}/${name}${EXTENSION}`, new TextEncoder().encode(JSON.stringify(record, null, 2)))
  } catch (error) {
    giveUp('[sessionRecord] write failed')(error)
  }
}

async function readSessionRecord(path: string): Promise<SessionRecord | null> {
  try {
    const record = JSON.parse(
      new TextDecoder().decode((await globalThis.desktopAPI!.fs.readFile(path))!),
    ) as SessionRecord
    const { meta, totals, runOfShow, timeline } = record
    const isWhole =
      meta.startedAt &&
      totals.attendees &&
      isRecord(totals.peakReceivers) &&
      [totals.polls, runOfShow, timeline].every(Array.isArray)
    return isWhole ? record : null
  } catch {
    return null
  }
}

interface SessionRecordSummary {
  startedAt: number
  endedAt?: number
  slideChanges: number
  /** Of all kinds together. */
  peakReceivers: number
  firstItemName: string | undefined
}
export const summarizeSessionRecord = ({ meta, totals, runOfShow }: SessionRecord): SessionRecordSummary => ({
  ...meta,
  slideChanges: totals.slideChanges,
  peakReceivers: Object.values(totals.peakReceivers).reduce((sum, count) => sum + count, 0),
  firstItemName: runOfShow[0]?.name,
})

/** Newest first, without those that can't be read. */
export async function listSessionRecords(playlistId: string): Promise<SessionRecord[]> {
  const { fs } = globalThis.desktopAPI!
  const folder = await folderOf(playlistId)
  const entries = (await fs.exists(folder)) ? await fs.readdir(folder) : []
  const files = entries.filter(({ name, isDirectory }) => !isDirectory && name.endsWith(EXTENSION))
  const records = await Promise.all(files.map(({ name }) => readSessionRecord(`${folder}/${name}`)))
  return records.filter((record) => record !== null).toSorted((a, b) => b.meta.startedAt - a.meta.startedAt)
}
