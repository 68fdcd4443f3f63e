import type { GuestNote } from '../../../bridge/areas/liveInputs.ts'
import type { GuestSlotState, ReturnFeedSource } from '../../../bridge/guestSlots.ts'
import type { SliceCreator } from './state.ts'

export type GuestLayout = 'full' | 'corner' | 'lower-third'
export interface ThreadNote extends GuestNote {
  from: 'operator' | 'guest'
  sentAt: number
  ackedAt: number | null
}
interface InvitedGuest {
  inputKey: string
  sessionCode: string
  slot: number
  label: string
  /** Only the window that invited them has these. */
  joinUrl?: string
  inviteId?: string
}
export interface LiveGuest extends InvitedGuest {
  state: GuestSlotState
  /** Null in the lobby. */
  admittedAt: number | null
  invitedAt: number
  hasAudio?: boolean
  previewMuted?: boolean
  returnFeedSource?: ReturnFeedSource
  layout?: GuestLayout
  intakeName?: string
  intakeTitle?: string
  intakeOrg?: string
  notes?: ThreadNote[]
  unreadNotes?: number
}
type Intake = Partial<Record<'name' | 'title' | 'org', string | undefined>>
/** The remote guests of the live session. An action for somebody who isn't listed changes nothing. */
export interface LiveGuestsSlice {
  liveGuests: LiveGuest[]
  guestSlotInvited(guest: InvitedGuest): void
  guestSlotStateChanged(inputKey: string, state: GuestSlotState, hasAudio?: boolean): void
  guestSlotAdmissionChanged(inputKey: string, admittedAt: number | null): void
  guestSetPreview(inputKey: string, isOn: boolean): void
  guestSetReturnFeedSource(inputKey: string, source: ReturnFeedSource): void
  guestSetLayout(inputKey: string, layout: GuestLayout): void
  guestIntakeUpdated(inputKey: string, intake: Intake): void
  guestNoteSent(inputKey: string, note: GuestNote): void
  guestNoteAcked(inputKey: string, noteId: string): void
  guestNoteReceived(inputKey: string, note: GuestNote): void
  guestNotesMarkedRead(inputKey: string): void
  guestSlotEnded(inputKey: string): void
  guestsCleared(): void
}

const KEPT_NOTES = 20
const withNote = ({ notes = [] }: LiveGuest, note: GuestNote, from: ThreadNote['from']) => ({
  notes: [...notes, { ...note, from, sentAt: Date.now(), ackedAt: null }].slice(-KEPT_NOTES),
})

export const createLiveGuestsSlice: SliceCreator<LiveGuestsSlice> = (set, get) => {
  const isKnown = (key: string) => get().liveGuests.some(({ inputKey }) => inputKey === key)
  const change = (key: string, patchOf: (guest: LiveGuest) => Partial<LiveGuest>) => {
    if (!isKnown(key)) return
    set({ liveGuests: get().liveGuests.map((one) => (one.inputKey === key ? { ...one, ...patchOf(one) } : one)) })
  }
  return {
    liveGuests: [],
    guestSlotInvited(guest) {
      const invited = { ...guest, invitedAt: Date.now() }
      if (isKnown(guest.inputKey)) change(guest.inputKey, () => invited)
      else set({ liveGuests: [...get().liveGuests, { ...invited, state: 'waiting', admittedAt: null }] })
    },
    guestSlotStateChanged: (key, state, hasAudio) =>
      change(key, () => ({ state, ...(hasAudio !== undefined && { hasAudio }) })),
    guestSlotAdmissionChanged: (key, admittedAt) => change(key, () => ({ admittedAt })),
    guestSetPreview: (key, isOn) => change(key, () => ({ previewMuted: !isOn })),
    guestSetReturnFeedSource: (key, returnFeedSource) => change(key, () => ({ returnFeedSource })),
    guestSetLayout: (key, layout) => change(key, () => ({ layout })),
    guestIntakeUpdated: (key, { name, title, org }) =>
      change(key, () => ({
        ...(name !== undefined && { intakeName: name }),
        ...(title !== undefined && { intakeTitle: title }),
        ...(org !== undefined && { intakeOrg: org }),
      })),
    guestNoteSent: (key, note) => change(key, (guest) => withNote(guest, note, 'operator')),
    guestNoteAcked: (key, noteId) =>
      change(key, ({ notes = [] }) => ({
        notes: notes.map((note) => (note.id === noteId ? { ...note, ackedAt: Date.now() } : note)),
      })),
    guestNoteReceived: (key, note) =>
      change(key, (guest) => ({ ...withNote(guest, note, 'guest'), unreadNotes: (guest.unreadNotes ?? 0) + 1 })),
    guestNotesMarkedRead: (key) => change(key, () => ({ unreadNotes: 0 })),
    guestSlotEnded(key) {
      get().audioForgetSource(key)
      set({ liveGuests: get().liveGuests.filter(({ inputKey }) => inputKey !== key) })
    },
    guestsCleared() {
      for (const { inputKey } of get().liveGuests) get().audioForgetSource(inputKey)
      set({ liveGuests: [] })
    },
  }
}
