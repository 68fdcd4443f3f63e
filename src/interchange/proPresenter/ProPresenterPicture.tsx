import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { fetchProPresenterPicture, slideThumbnailRoute } from '../../services/proPresenter/network/requests.ts'

interface PictureProps {
  host: string
  port: number
  route: string
  alt?: string
  cachedUrl?: string | undefined
  /** Who is given the address owns it from then on; without this, the picture releases it. */
  onLoaded?: ((url: string) => void) | undefined
}

function useIsNear() {
  const frame = useRef<HTMLElement>(null)
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    if (isNear) return
    const options = { rootMargin: '200px', scrollMargin: '200px' }
    const watcher = new IntersectionObserver((seen) => setNear(seen.some((one) => one.isIntersecting)), options)
    watcher.observe(frame.current!)
    return () => watcher.disconnect()
  }, [isNear])
  return { frame, isNear }
}

/** A picture that ProPresenter draws, asked for when it is about to be seen. */
export function ProPresenterPicture({ host, port, route, alt = '', cachedUrl, onLoaded }: PictureProps) {
  const { frame, isNear } = useIsNear()
  const [answer, setAnswer] = useState<{ route: string; url: string | null }>()
  const own = answer?.route === route ? answer : undefined
  const hasPicture = useEffectEvent(() => Boolean(cachedUrl))
  const handOver = useEffectEvent((url: string) => {
    onLoaded?.(url)
    return Boolean(onLoaded)
  })
  useEffect(() => {
    if (!isNear || hasPicture()) return
    let isWanted = true
    let kept: string | null = null
    void fetchProPresenterPicture({ host, port }, route).then((url) => {
      if (!isWanted) return url && URL.revokeObjectURL(url)
      if (url && !handOver(url)) kept = url
      return setAnswer({ route, url })
    })
    return () => {
      isWanted = false
      if (kept) URL.revokeObjectURL(kept)
    }
  }, [isNear, host, port, route])

  const url = own?.url ?? cachedUrl
  const waiting = isNear && !own ? <CircularProgress size={18} aria-label="Loading" /> : <ImageOutlined />
  return (
    <Box ref={frame} component="span" sx={frameLook}>
      {url ? <Box component="img" src={url} alt={alt} sx={pictureLook} /> : waiting}
    </Box>
  )
}

const frameLook = {
  position: 'relative',
  display: 'grid',
  placeItems: 'center',
  width: '100%',
  aspectRatio: '16 / 9',
  overflow: 'hidden',
  borderRadius: 'var(--radius-md) var(--radius-md) 0 0',
  bgcolor: 'common.black',
  color: 'var(--text-disabled)',
}
const pictureLook = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' }

interface ThumbnailProps extends Pick<PictureProps, 'host' | 'port' | 'cachedUrl'> {
  presentationId: string
  onLoaded?: (presentationId: string, url: string) => void
}
export const ProPresenterPresentationThumbnail = ({ presentationId, onLoaded, ...rest }: ThumbnailProps) => (
  <ProPresenterPicture
    {...rest}
    route={slideThumbnailRoute(presentationId, 0)}
    onLoaded={onLoaded && ((url) => onLoaded(presentationId, url))}
  />
)
