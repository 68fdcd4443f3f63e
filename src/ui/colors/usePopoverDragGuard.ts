import { useEffect, useRef } from 'react'

/** A drag in the picker that is let go outside it would otherwise count as a press there, and close it. */
export function usePopoverDragGuard(close: () => void) {
  const isPressed = useRef(false)
  useEffect(() => {
    // The click that a release makes comes right after it.
    const release = () => setTimeout(() => (isPressed.current = false))
    window.addEventListener('mouseup', release)
    return () => window.removeEventListener('mouseup', release)
  }, [])
  return {
    markPointerDown: () => (isPressed.current = true),
    onClose: (_event: unknown, reason: string) => {
      const isDragEnd = isPressed.current && reason === 'backdropClick'
      isPressed.current = false
      if (!isDragEnd) close()
    },
  }
}
