import { useEffect, useRef } from 'react'

/** For work that ends after the person may have cancelled: its result is no longer wanted then. */
export function useIsShown(): () => boolean {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])
  return () => isShown.current
}
