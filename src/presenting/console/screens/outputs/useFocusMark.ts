import { useCallback } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'

/** Brings what was asked for into view, and lets it light up for a moment. */
export const useFocusMark = (isFocused: boolean) =>
  useCallback(
    (element: HTMLElement | null) => {
      if (!element || !isFocused) return
      element.scrollIntoView({ block: 'center', behavior: 'smooth' })
      element.animate(
        { outline: [`2px solid ${livePalette.accent}`, '2px solid transparent'] },
        { duration: 1800, easing: 'ease-in' },
      )
    },
    [isFocused],
  )
