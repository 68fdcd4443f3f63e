/** What the page's sound engine does for a guest. It joins with `joinGuestSound`. */
export interface GuestSound {
  /** Sends the guest's voice where the room's sound goes; false when it can't be tapped. */
  attachStream(stream: MediaStream, inputKey: string): boolean
  release(stream: MediaStream): void
  sourcePeakDbfs(inputKey: string): number
  /** Follows the routing that the operator sets up; answers its end. */
  startConfiguration(inputKey: string): () => void
}

/** Until then a guest is seen, but not heard in the room. */
export const guestSound: GuestSound = {
  attachStream: () => false,
  release() {},
  sourcePeakDbfs: () => -Infinity,
  startConfiguration: () => () => {},
}
export const joinGuestSound = (sound: GuestSound): void => void Object.assign(guestSound, sound)
