import { useEffect, useState } from 'react'
import { slideStills, type SlideStills, type Still } from './slideStills.ts'
import { type StillAddress } from './stillFiles.ts'

/** After an edit, so that typing doesn't draw a picture for every letter. */
const restMs = 400

/**
 * The picture of a slide in a list. It is asked for while `place` can be seen, and again after `changedBy` became
 * another value. `reading` must stay the same object while it means the same.
 */
export function useSlideStill(
  { fileId, slideId, formatId, reading }: StillAddress,
  changedBy: unknown,
  stills: SlideStills = slideStills,
): Still & { place: (element: Element | null) => void } {
  const [element, place] = useState<Element | null>(null)
  const [still, setStill] = useState(() => stills.get(fileId, slideId, formatId, reading))
  useEffect(() => {
    const read = () => setStill(stills.get(fileId, slideId, formatId, reading))
    read()
    return stills.onChange((changed) => {
      if (changed.slideId === slideId && changed.fileId === fileId) read()
    })
  }, [fileId, slideId, formatId, reading, stills])
  const [hasPicture, isFresh] = [still.url !== null, still.fresh]
  useEffect(() => {
    if (!element) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const ask = () => {
      setStill(stills.get(fileId, slideId, formatId, reading))
      stills.request(fileId, slideId, formatId, reading)
    }
    const watch = new IntersectionObserver((entries) => {
      clearTimeout(timer)
      if (entries.at(-1)!.isIntersecting) timer = setTimeout(ask, hasPicture ? restMs : 0)
    })
    watch.observe(element)
    return () => {
      clearTimeout(timer)
      watch.disconnect()
    }
  }, [element, fileId, slideId, formatId, reading, changedBy, hasPicture, isFresh, stills])
  return { ...still, place }
}
