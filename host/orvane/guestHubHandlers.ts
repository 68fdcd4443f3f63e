import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'
import { GuestHub } from './guestHub.ts'

const isText = (value: unknown): value is string => typeof value === 'string'
const isOff = () => process.env.ORVANE_DISABLE_GUESTS === '1'

/** What pages ask and report about remote guests. What lacks a field that it needs is ignored. */
export function registerGuestHubHandlers(host: Host): void {
  const { router, shell } = host
  const { guests, liveInputs } = desktopApi
  const { guest } = liveInputs
  const hub = new GuestHub(host)
  const followed = new WeakSet<Win>()
  host.atShutdown('window', hub.closeAll)
  function guestHubTargetFor(win: Win): Win {
    if (followed.has(win)) return win
    followed.add(win)
    // A page that is loaded anew asks for what it shows again.
    for (const event of ['closed', 'newPage'] as const) win.on(event, () => hub.unsubscribeAll(win))
    return win
  }

  router.handle(guests.openSlot, (_from, config) => {
    if (isOff() || !config?.sessionCode || !config.slot) return false
    void hub.openSlot(config)
    return true
  })
  router.handle(guests.closeSlot, (_from, session, slot) => hub.closeSlot(session, slot))
  router.handle(guests.callStats, (_from, session, slot) => hub.callStats(session, slot))
  router.listen(guests.setCaptureHold, (_from, isHeld) => hub.setCaptureHold(Boolean(isHeld)))
  router.listen(guests.setAdmitted, (_from, session, slot, at) =>
    hub.setSlotAdmitted(session, slot, typeof at === 'number' ? at : null),
  )
  router.listen(guests.sendNote, (_from, session, slot, note) => note && hub.sendNote(session, slot, note))
  router.listen(guests.setReturnFeedSource, (_from, session, slot, source) => {
    if (source) hub.sendReturnFeedSource(session, slot, source)
  })
  router.listen(guests.programFeed.sendFrame, ({ win }, data, width, height) => {
    if (data && width && height) hub.pushProgramFrame(win, { data, width, height })
  })
  router.listen(guests.sendReturnAudio, ({ win }, block) => {
    if (!block?.data) return
    if (hub.isRoomFacing(win)) hub.relayGuestVoice(win, block)
    else hub.relayProgramReturn(block)
  })

  // From the page of a guest's own window, by which the host knows whose they are.
  router.handle(guests.hubConfig, ({ win }) => hub.configForWebContents(win))
  router.listen(guests.reportHubState, ({ win }, state, hasAudio) => {
    if (state) hub.reportState(win, state, hasAudio)
  })
  router.listen(guests.reportHubLevel, ({ win }, peak) => typeof peak === 'number' && hub.reportLevel(win, peak))
  router.listen(guests.reportHubStats, ({ win }, stats) => stats && hub.reportCallStats(win, stats))
  router.listen(guests.reportNoteAck, ({ win }, id) => {
    const inputKey = hub.keyOf(win)
    if (inputKey && isText(id)) broadcastToAllWindows(shell, guest.onNoteAck, { inputKey, id })
  })
  router.listen(guests.reportIntake, ({ win }, intake) => {
    const inputKey = hub.keyOf(win)
    const given = Object.entries(intake ?? {}).filter(
      ([name, value]) => ['name', 'title', 'org'].includes(name) && isText(value),
    )
    if (inputKey) broadcastToAllWindows(shell, guest.onIntake, { inputKey, ...Object.fromEntries(given) })
  })
  router.listen(guests.reportGuestNote, ({ win }, note) => {
    const inputKey = hub.keyOf(win)
    if (!inputKey || !isText(note?.id) || !isText(note.text) || !note.text) return
    broadcastToAllWindows(shell, guest.onGuestNote, { inputKey, id: note.id, text: note.text })
  })

  router.handle(guest.subscribe, ({ win }, session, slot) => {
    if (session) hub.subscribe(guestHubTargetFor(win), session, slot)
  })
  router.handle(guest.unsubscribe, ({ win }, session, slot) => hub.unsubscribe(win, session, slot))
  router.listen(guest.ack, ({ win }, inputKey, seq) => hub.ack(win, inputKey, seq))
}
