import { toProtocolUrl } from '../../../../bridge/desktopApi.ts'

/** Fills its window with the video that the address names. */
export function FrameHubPage() {
  const video = new URLSearchParams(location.hash.split('?')[1]).get('video') ?? ''
  return (
    <video
      src={toProtocolUrl(video)}
      autoPlay
      loop
      muted
      playsInline
      style={{ position: 'fixed', inset: 0, width: '100%', height: '100%', background: 'black' }}
    />
  )
}
