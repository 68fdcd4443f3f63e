import { create } from 'zustand'

export type RightTab = 'Properties' | 'Layers' | 'Media'
export const useRightTab = create<{ tab: RightTab }>(() => ({ tab: 'Properties' }))
