import { create } from 'zustand'
import { readLocalText, writeLocalText } from '../../services/app/localValues.ts'

const keys = {
  forceRelay: 'hesk.liveGuests.forceRelay',
  mixPair: 'hesk.liveGuests.returnMixPair',
  stunServers: 'hesk.liveGuests.stunServers',
}
const publicStunServers = 'stun:stun.l.google.com:19302 stun:stun.cloudflare.com:3478'

/** For when the service names none. */
export const fallbackIceServers = (): { urls: string }[] =>
  (readLocalText(keys.stunServers) ?? publicStunServers)
    .split(/\s+/)
    .filter(Boolean)
    .map((urls) => ({ urls }))

function readReturnMixPair(): number {
  const channel = Number(readLocalText(keys.mixPair))
  return channel >= 0 && channel % 2 === 0 ? channel : 0
}

/** Of this computer. `returnChannel`: the first of the two mix channels that guests hear, counted from 0. */
export const useCallSettings = create(() => ({
  forceRelay: readLocalText(keys.forceRelay) === '1',
  returnChannel: readReturnMixPair(),
}))
useCallSettings.subscribe(({ forceRelay, returnChannel }) => {
  writeLocalText(keys.forceRelay, forceRelay ? '1' : '0')
  writeLocalText(keys.mixPair, String(returnChannel))
})
