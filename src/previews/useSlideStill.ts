import { useEffect, useState } from 'react'
import { slideStills, type SlideStills, type Still } from './slideStills.ts'
import { stillKey, type StillAddress } from './stillFiles.ts'

/** After an edit, so that typing doesn't draw a picture for every letter. */
const restMs = 400

/**
 * The picture of a slide in a list. It is asked for while `place` can be seen, and again after `changedBy` became
 * another value.
 */
export function useSlideStill(
  { fileId, slideId, formatId }: StillAddress,
  changedBy: unknown,
  stills: SlideStills = slideStills,
): Still & { place: (element: Element | null) => void } {
  const [element, place] = useState<Element | null>(null)
  const [still, setStill] = useState(() => stills.get(fileId, slideId, formatId))
  useEffect(() => {
    const own = stillKey({ fileId, slideId, formatId })
    const read = () => setStill(stills.get(fileId, slideId, formatId))
    read()
    return stills.onChange((changed) => {
      if (stillKey(changed) === own) read()
    })
  }, [fileId, slideId, formatId, stills])
  const hasPicture = still.url !== null
  useEffect(() => {
    if (!element) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const ask = () => {
      setStill(stills.get(fileId, slideId, formatId))
      stills.request(fileId, slideId, formatId)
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
  }, [element, fileId, slideId, formatId, changedBy, hasPicture, stills])
  return { ...still, place }
}
