import { useEffect, useEffectEvent, useRef } from 'react'

const nearPx = 400

/** Stands where rows are still to be drawn, and asks for them when the person comes near. */
export function RowsBelow({ draw }: { draw: () => void }) {
  const place = useRef<HTMLDivElement>(null)
  const drawNow = useEffectEvent(draw)
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => entries.at(-1)!.isIntersecting && drawNow(), {
      root: place.current!.closest('[cmdk-list]'),
      rootMargin: `${nearPx}px`,
    })
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [])
  return <div ref={place} style={{ height: 1 }} />
}
