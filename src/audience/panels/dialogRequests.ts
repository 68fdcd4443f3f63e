import { create } from 'zustand'
import type { ContentPick } from '../../hooks/editorStore/audienceRecords.ts'

export type AudienceDialog =
  | { name: 'settings' | 'inviteGuest' | 'guestSettings' | 'replay' | 'records' }
  | { name: 'send'; deviceId?: string; content?: ContentPick }

export const useAudienceDialog = create<{ open: AudienceDialog | null }>(() => ({ open: null }))
export const openAudienceDialog = (open: AudienceDialog): void => useAudienceDialog.setState({ open })
/** The guest that the list is to bring into view, once. */
export const useGuestInFocus = create<{ inputKey: string | null }>(() => ({ inputKey: null }))
/** The chat in a pane of its own, over the console. */
export const useChatPopover = create<{ isOpen: boolean }>(() => ({ isOpen: false }))
export const closeAudienceDialog = (): void => useAudienceDialog.setState({ open: null })
