import { slot } from '../ui/slot.ts'

export const PlaylistPanelSlot = slot('the playlist')
export const ButtonRowSlot = slot<{ onHide: () => void }>('the row of buttons')
