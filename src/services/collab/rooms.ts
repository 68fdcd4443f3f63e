import { sessionRoomPrefix } from '../../../bridge/collabRooms.ts'

/** The rooms of a session all begin with its base room, so that every peer finds them. */
export const baseRoomFor = (projectId: string | null): string =>
  sessionRoomPrefix + encodeURIComponent(projectId || crypto.randomUUID())
export const controlRoomOf = (roomId: string): string => `${roomId}/control`
export const workspaceRoomOf = (roomId: string): string => `${roomId}/workspace`
export const fileRoomOf = (roomId: string, fileId: string): string => `${roomId}/file/${encodeURIComponent(fileId)}`

/** Null for a room that belongs to no session. */
const baseRoomOf = (listedRoom: string): string | null =>
  listedRoom.startsWith(sessionRoomPrefix) ? (listedRoom.split('/')[0] ?? null) : null

/** The base room of the session with the most peers; of equal ones the first. */
export function busiestBaseRoom(rooms: readonly { roomId: string; clients: number }[]): string | null {
  let [best, most] = [null as string | null, 0]
  for (const { roomId, clients } of rooms) {
    const base = baseRoomOf(roomId)
    if (base && clients > most) [best, most] = [base, clients]
  }
  return best
}
