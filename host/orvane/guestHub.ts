import type { GuestNote, GuestSlotConfig, GuestStateEvent, ReturnAudioBlock } from '../../bridge/areas/liveInputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import {
  guestInputKey,
  type GuestCallStats,
  type GuestSlotState,
  type ReturnFeedSource,
} from '../../bridge/guestSlots.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows, sendIfAlive } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'
import { createFrameDistributor, type FrameDistributor } from './frameDistributor.ts'
import { watchPhotos } from './windowFrames.ts'

const GUEST_HUB_WIDTH = 1280
const GUEST_HUB_HEIGHT = 720
const GUEST_RETURN_PROGRAM_PRODUCER = 'program'
/** A page that crashes again this soon stays away until the guest is invited anew. */
const CRASH_LOOP_MS = 30_000
const { guests } = desktopApi
const { guest: guestInputs } = desktopApi.liveInputs

interface GuestSlotEntry {
  key: string
  config: GuestSlotConfig
  win: Win | null
  hasLostWindow: boolean
  crashedAt: number
  frames: FrameDistributor
  stopCapture: (() => void) | null
  state: GuestSlotState
  stateBeforeHold: GuestSlotState | null
  hasAudio: boolean
  admittedAt: number | null
  callStats: GuestCallStats | null
  /** Its page has reported, so it hears what is sent to it. */
  hubReady: boolean
  pendingNote: GuestNote | null
  returnFeedSource: ReturnFeedSource
}
type GuestHubHost = Pick<Host, 'shell' | 'pageAddress' | 'mainWindow'>

/**
 * A remote guest's call ends in a page, whose picture can't leave it as a stream: each guest has a hidden window, and the
 * host hands its painted frames to every window that shows the guest. Before the operator lets a guest in, nobody else
 * sees or hears them.
 */
export class GuestHub {
  private readonly slots = new Map<string, GuestSlotEntry>()
  private readonly host: GuestHubHost
  private captureHeld = false
  private programNeeded = false

  constructor(host: GuestHubHost) {
    this.host = host
  }

  private readonly find = (sessionCode: string, slot: number) => this.slots.get(guestInputKey(sessionCode, slot))
  private readonly ofWindow = (win: Win) => Array.from(this.slots.values()).find((slot) => slot.win === win)
  /** Any window but the operator's. */
  readonly isRoomFacing = (win: Win): boolean => win !== this.host.mainWindow()

  private stateOf({ key, config, state, hasAudio, admittedAt }: GuestSlotEntry, shown = state): GuestStateEvent {
    const { sessionCode, slot } = config
    return { inputKey: key, sessionCode, slot, state: shown, hasAudio, admittedAt }
  }
  private announce = (slot: GuestSlotEntry) =>
    broadcastToAllWindows(this.host.shell, guestInputs.onState, this.stateOf(slot))
  private setState(slot: GuestSlotEntry, state: GuestSlotState): void {
    if (slot.state === state) return
    slot.state = state
    this.announce(slot)
  }

  async openSlot(config: GuestSlotConfig): Promise<void> {
    const key = guestInputKey(config.sessionCode, config.slot)
    const open = this.slots.get(key)
    if (open) {
      open.config = config
      sendIfAlive(open.win, guests.onConfigUpdated, config)
      if (open.hasLostWindow) await this.tryWindow(open)
      return
    }
    const slot: GuestSlotEntry = {
      key,
      config,
      win: null,
      hasLostWindow: false,
      crashedAt: -Infinity,
      frames: createFrameDistributor(guestInputs.onFrame, key),
      stopCapture: null,
      state: 'waiting',
      stateBeforeHold: this.captureHeld ? 'waiting' : null,
      hasAudio: false,
      admittedAt: null,
      callStats: null,
      hubReady: false,
      pendingNote: null,
      returnFeedSource: 'program',
    }
    this.slots.set(key, slot)
    if (this.captureHeld) slot.state = 'hidden-for-recording'
    await this.tryWindow(slot)
  }
  private async tryWindow(slot: GuestSlotEntry): Promise<void> {
    Object.assign(slot, { hasLostWindow: false, hubReady: false })
    try {
      await this.openWindow(slot)
    } catch (error) {
      slot.hasLostWindow = true
      console.error('[guestHub] The window of a guest could not be opened:', error)
      this.setState(slot, 'dropped')
    }
  }

  private async openWindow(slot: GuestSlotEntry): Promise<void> {
    const { shell, pageAddress } = this.host
    const win = await shell.open({
      url: pageAddress(`guest-hub?slot=${slot.config.slot}`),
      title: `Guest ${slot.config.slot}`,
      bounds: { width: GUEST_HUB_WIDTH, height: GUEST_HUB_HEIGHT },
      background: '#000000',
      show: false,
      focus: false,
      offscreen: true,
    })
    // Closed while it was being opened.
    if (this.slots.get(slot.key) !== slot) {
      await win.close(true)
      return
    }
    slot.win = win
    win.on('closed', () => {
      if (this.slots.get(slot.key) !== slot) return
      slot.win = null
      slot.hasLostWindow = true
      slot.stopCapture = null
      this.setState(slot, 'dropped')
      this.updateProgramNeed()
    })
    win.on('crashed', () => void this.replaceWindow(slot, win))
    this.updateCapture(slot)
    this.updateProgramNeed()
  }

  /** A call ends with its page, and the phone begins another as soon as a new one listens. */
  private async replaceWindow(slot: GuestSlotEntry, crashed: Win): Promise<void> {
    const isLoop = performance.now() - slot.crashedAt < CRASH_LOOP_MS
    slot.crashedAt = performance.now()
    await crashed.close(true)
    if (!isLoop && this.slots.get(slot.key) === slot) await this.tryWindow(slot)
  }

  /** A window is only captured while somebody may look at it. */
  private updateCapture(slot: GuestSlotEntry): void {
    const isWanted = slot.win !== null && slot.frames.size() > 0 && !this.captureHeld
    if (isWanted === (slot.stopCapture !== null)) return
    slot.stopCapture?.()
    slot.frames.forget()
    slot.stopCapture = isWanted ? this.attachPaint(slot, slot.win!) : null
  }
  private attachPaint(slot: GuestSlotEntry, win: Win): () => void {
    const isEligible = ({ roomFacing }: { roomFacing: boolean }) => !roomFacing || slot.admittedAt !== null
    return watchPhotos(win, (photo) => slot.frames.distribute(photo, isEligible))
  }

  async closeSlot(sessionCode: string, number: number): Promise<void> {
    const slot = this.find(sessionCode, number)
    if (!slot) return
    this.setState(slot, 'dropped')
    await this.destroySlot(slot)
  }
  private async destroySlot(slot: GuestSlotEntry): Promise<void> {
    this.slots.delete(slot.key)
    slot.stopCapture?.()
    await slot.win?.close(true)
    this.updateProgramNeed()
  }
  closeAll = async (): Promise<void> => {
    await Promise.all(Array.from(this.slots.values(), (slot) => this.destroySlot(slot)))
  }

  configForWebContents = (win: Win): GuestSlotConfig | null => this.ofWindow(win)?.config ?? null
  /** For whoever looks into a call. */
  describeSlots = () =>
    Array.from(this.slots.values(), ({ key, state, hasAudio, admittedAt, frames }) => {
      return { key, state, hasAudio, admittedAt, subscribers: frames.size(), ...frames.stats() }
    })
  callStats = (sessionCode: string, slot: number): GuestCallStats | null =>
    this.find(sessionCode, slot)?.callStats ?? null

  subscribe(win: Win, sessionCode: string, number: number): void {
    const slot = this.find(sessionCode, number)
    if (!slot) {
      const gone = { sessionCode, slot: number, state: 'dropped' as const, hasAudio: false, admittedAt: null }
      sendIfAlive(win, guestInputs.onState, { inputKey: guestInputKey(sessionCode, number), ...gone })
      return
    }
    const roomFacing = this.isRoomFacing(win)
    slot.frames.add(win, roomFacing)
    this.updateCapture(slot)
    const isHidden = roomFacing && slot.admittedAt === null && !this.captureHeld
    sendIfAlive(win, guestInputs.onState, this.stateOf(slot, isHidden ? 'waiting' : slot.state))
  }
  unsubscribe(win: Win, sessionCode: string, number: number): void {
    const slot = this.find(sessionCode, number)
    if (slot?.frames.remove(win)) this.updateCapture(slot)
  }
  unsubscribeAll(win: Win): void {
    for (const slot of this.slots.values()) if (slot.frames.remove(win)) this.updateCapture(slot)
  }
  ack = (win: Win, inputKey: string, seq: number): void => this.slots.get(inputKey)?.frames.ack(win, seq)

  /** While the program's window is recorded for a bug report, nobody's face may get into the film. */
  setCaptureHold(isHeld: boolean): void {
    if (isHeld === this.captureHeld) return
    this.captureHeld = isHeld
    for (const slot of this.slots.values()) {
      const before = slot.stateBeforeHold ?? 'waiting'
      slot.stateBeforeHold = isHeld ? slot.state : null
      this.setState(slot, isHeld ? 'hidden-for-recording' : before)
      slot.frames.releaseInFlight()
      this.updateCapture(slot)
    }
  }
  setSlotAdmitted(sessionCode: string, number: number, admittedAt: number | null): void {
    const slot = this.find(sessionCode, number)
    if (!slot || slot.admittedAt === admittedAt) return
    slot.admittedAt = admittedAt
    this.announce(slot)
    // The room's windows get their first frame at once.
    if (admittedAt !== null) slot.frames.releaseInFlight()
  }

  reportState(win: Win, state: GuestSlotState, hasAudio?: boolean): void {
    const slot = this.ofWindow(win)
    if (!slot) return
    this.markHubReady(slot)
    const hasChanged = hasAudio !== undefined && hasAudio !== slot.hasAudio
    if (hasChanged) slot.hasAudio = hasAudio
    if (this.captureHeld) {
      slot.stateBeforeHold = state
      return
    }
    if (slot.state === state && !hasChanged) return
    slot.state = state
    this.announce(slot)
  }
  private markHubReady(slot: GuestSlotEntry): void {
    if (slot.hubReady) return
    slot.hubReady = true
    if (slot.pendingNote) sendIfAlive(slot.win, guests.onNote, slot.pendingNote)
    slot.pendingNote = null
    sendIfAlive(slot.win, guests.onReturnFeedSource, slot.returnFeedSource)
  }

  /** The input key of the guest whose page this is, for what is told to every window. */
  keyOf = (win: Win): string | null => this.ofWindow(win)?.key ?? null
  reportLevel(win: Win, peakDbfs: number): void {
    const inputKey = this.keyOf(win)
    if (!inputKey || this.captureHeld) return
    // Ten a second would queue up before the next slide of an output that is busy drawing.
    sendIfAlive(this.host.mainWindow(), guestInputs.onLevel, { inputKey, peakDbfs })
  }
  reportCallStats(win: Win, { seconds, bytesIn, bytesOut, relayed }: GuestCallStats): void {
    const slot = this.ofWindow(win)
    if (!slot || typeof seconds !== 'number') return
    const count = (value: unknown) => (typeof value === 'number' ? value : 0)
    slot.callStats = { seconds, bytesIn: count(bytesIn), bytesOut: count(bytesOut), relayed: relayed === true }
    // An editor that was loaded anew doesn't know yet that somebody wants its picture.
    if (this.programNeeded) sendIfAlive(this.host.mainWindow(), guests.programFeed.onSetActive, true)
  }

  sendNote(sessionCode: string, number: number, note: GuestNote): void {
    const slot = this.find(sessionCode, number)
    if (!slot?.win) return
    if (slot.hubReady) sendIfAlive(slot.win, guests.onNote, note)
    else slot.pendingNote = note
  }
  sendReturnFeedSource(sessionCode: string, number: number, source: ReturnFeedSource): void {
    const slot = this.find(sessionCode, number)
    if (!slot) return
    slot.returnFeedSource = source
    this.updateProgramNeed()
    if (slot.hubReady) sendIfAlive(slot.win, guests.onReturnFeedSource, source)
  }

  /** The operator's window sends its picture only while a guest wants it. */
  private updateProgramNeed(): void {
    const wants = ({ win, returnFeedSource }: GuestSlotEntry) => win !== null && returnFeedSource === 'program'
    const isNeeded = Array.from(this.slots.values()).some(wants)
    if (isNeeded === this.programNeeded) return
    this.programNeeded = isNeeded
    broadcastToAllWindows(this.host.shell, guests.programFeed.onSetActive, isNeeded)
  }
  pushProgramFrame(from: Win, frame: { data: Uint8Array; width: number; height: number }): void {
    if (this.isRoomFacing(from)) return
    for (const { win, hubReady, returnFeedSource } of this.slots.values())
      if (hubReady && returnFeedSource === 'program') sendIfAlive(win, guests.programFeed.onFrame, frame)
  }

  /** Guests hear the room and each other, but never themselves, and nobody who is still waiting. */
  private relayReturn(speaker: GuestSlotEntry | null, producerId: string, block: ReturnAudioBlock): void {
    const heard = { ...block, producerId }
    for (const slot of this.slots.values())
      if (slot !== speaker && slot.admittedAt !== null) sendIfAlive(slot.win, guests.onReturnAudio, heard)
  }
  relayProgramReturn = (block: ReturnAudioBlock): void => this.relayReturn(null, GUEST_RETURN_PROGRAM_PRODUCER, block)
  relayGuestVoice(from: Win, block: ReturnAudioBlock): void {
    const speaker = this.ofWindow(from)
    if (speaker?.admittedAt) this.relayReturn(speaker, speaker.key, block)
  }
}
