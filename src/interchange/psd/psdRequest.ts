import { create } from 'zustand'

/** The files that were chosen, until they are imported. */
export const usePsdRequest = create<{ files: readonly File[] }>(() => ({ files: [] }))
