import { useEffect, useState, type CSSProperties } from 'react'
import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { captionOf, type JoinCode } from '../output/capture/coverState.ts'

const centred: CSSProperties = {
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  background: '#000000',
  color: '#ffffff',
  fontFamily: 'system-ui, sans-serif',
}
const hintTimeMs = 4000

const EscapeHint = () => {
  const [isShown, setShown] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setShown(false), hintTimeMs)
    return () => clearTimeout(timer)
  }, [])
  const place: CSSProperties = {
    position: 'absolute',
    bottom: '6vh',
    padding: '8px 16px',
    borderRadius: 8,
    background: 'rgba(255, 255, 255, 0.14)',
    fontSize: 15,
    pointerEvents: 'none',
  }
  return isShown && <div style={place}>Press Esc to exit</div>
}

const JoinCard = ({ dataUrl, shortCode, caption }: JoinCode) => (
  <div style={centred}>
    <div style={{ width: '70vmin', height: '70vmin', background: '#ffffff' }}>
      <img
        src={dataUrl}
        alt={`Audience join QR code · ${shortCode}`}
        style={{ width: '100%', height: '100%', imageRendering: 'pixelated' }}
      />
    </div>
    <div style={{ margin: '2vmin 0 0', font: '700 9vmin/1 monospace', letterSpacing: '0.2em', textIndent: '0.2em' }}>
      {shortCode}
    </div>
    <div style={{ marginTop: '1.5vmin', fontSize: '3vmin' }}>{captionOf({ dataUrl, shortCode, caption })}</div>
  </div>
)

interface Props {
  payload: OutputSlidePayload
  /** Shows no words of the program's own. */
  isSilent: boolean
  /** What is behind a still shows through. */
  isClear: boolean
}
/** What an output shows while no slide is drawn. */
export function OutputCover({ payload: { qrFullscreen, thumbnailUrl }, isSilent, isClear }: Props) {
  if (qrFullscreen) return <JoinCard {...(qrFullscreen as JoinCode)} />
  return (
    <div style={isClear ? { ...centred, background: 'transparent' } : centred}>
      {thumbnailUrl && (
        <img src={thumbnailUrl} alt="Orvane slide" style={{ width: '100%', height: '100%', objectFit: 'contain' }} />
      )}
      {!isSilent && !thumbnailUrl && <div style={{ fontSize: 20, opacity: 0.6 }}>Waiting for slide…</div>}
      {!isSilent && <EscapeHint />}
    </div>
  )
}
