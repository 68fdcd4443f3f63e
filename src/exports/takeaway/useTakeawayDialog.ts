import { create } from 'zustand'

/** Once opened, the dialog stays mounted: it keeps what was typed, and a run goes on after it was closed. */
export const useTakeawayDialog = create(() => ({ isOpen: false, wasOpened: false }))
