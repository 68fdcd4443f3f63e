import { useLayoutEffect, useRef } from 'react'
import type { TileBundle } from '../../services/site/tileBundle.ts'
import { tileStylesheet } from '../../services/site/tileLook.ts'
import { mountTile, setTileFormat, setTileWidth } from '../../services/site/tileRenderer.ts'

interface Props {
  bundle: TileBundle
  formatId?: string | undefined
  /** Keep it the same function: another one mounts the tiles anew. */
  srcResolver?: (src: string) => string
  /** That the parent is about to have, while that still changes. */
  width?: number
}
/** A design as its pieces, which move to their places when the format changes. It is as wide as its parent. */
export function LayeredTile({ bundle, formatId, srcResolver, width: given = 0 }: Props) {
  const box = useRef<HTMLSpanElement>(null)
  const format = useRef(formatId)
  const fit = useRef(given)
  useLayoutEffect(() => {
    fit.current = given
    setTileWidth(box.current!, given)
  }, [given])
  useLayoutEffect(() => {
    format.current = formatId
    setTileFormat(box.current!, formatId)
  }, [formatId])
  useLayoutEffect(() => {
    const element = box.current!
    mountTile(element, bundle, { format: format.current, srcResolver, width: fit.current })
    let width = element.clientWidth
    const observer = new ResizeObserver(() => {
      if (!fit.current && element.clientWidth !== width) setTileWidth(element, (width = element.clientWidth))
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [bundle, srcResolver])
  return (
    <>
      <style href="layered-tile" precedence="default">
        {tileStylesheet}
      </style>
      <span ref={box} aria-hidden className="dtile" style={{ width: '100%' }} />
    </>
  )
}
