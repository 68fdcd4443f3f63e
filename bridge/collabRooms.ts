/** What host and pages must agree on about rooms of the collaboration relay. */
export const sessionRoomPrefix = 'hesk-collab-'

/** The relay closes a peer with this code when the host shares another copy of the file: it has to fetch that one. */
export const replacedCode = 4410

export interface RelayPlace {
  port: number
  roomId: string
  /** Opens the relay's doors for as long as the program runs. */
  token: string
}
