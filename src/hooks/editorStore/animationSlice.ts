import type { SliceCreator } from './state.ts'

interface AnimationSettings {
  animationsEnabled: boolean
  activeTransitionType: 'fade' | 'slide'
  /** Milliseconds. */
  transitionDuration: number
  isAnimating: boolean
  animationDirection: 'forward' | 'backward'
}
/** Of the interface's own transitions, not those between slides. */
export interface AnimationSlice extends AnimationSettings {
  setAnimationsEnabled(isEnabled: boolean): void
  setActiveTransitionType(type: AnimationSettings['activeTransitionType']): void
  setTransitionDuration(durationMs: number): void
  setIsAnimating(isAnimating: boolean): void
  setAnimationDirection(direction: AnimationSettings['animationDirection']): void
  startTransition(): void
  resetAnimationSettings(): void
}

const defaults: AnimationSettings = {
  animationsEnabled: true,
  activeTransitionType: 'fade',
  transitionDuration: 300,
  isAnimating: false,
  animationDirection: 'forward',
}

export const createAnimationSlice: SliceCreator<AnimationSlice> = (set, get) => {
  let ending: ReturnType<typeof setTimeout> | undefined
  return {
    ...defaults,
    setAnimationsEnabled: (animationsEnabled) => set({ animationsEnabled }),
    setActiveTransitionType: (activeTransitionType) => set({ activeTransitionType }),
    setTransitionDuration: (durationMs) => set({ transitionDuration: Math.min(3000, Math.max(100, durationMs)) }),
    setIsAnimating: (isAnimating) => set({ isAnimating }),
    setAnimationDirection: (animationDirection) => set({ animationDirection }),
    startTransition() {
      clearTimeout(ending)
      set({ isAnimating: true })
      ending = setTimeout(() => set({ isAnimating: false }), get().transitionDuration)
    },
    resetAnimationSettings() {
      clearTimeout(ending)
      set(defaults)
    },
  }
}
