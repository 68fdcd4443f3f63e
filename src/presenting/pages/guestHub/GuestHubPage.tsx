import { useEffect, useRef, useState, type CSSProperties } from 'react'
import { guestInputKey } from '../../../../bridge/guestSlots.ts'
import { GuestCall } from './guestCall.ts'

const full: CSSProperties = { position: 'fixed', inset: 0, width: '100%', height: '100%', background: '#000000' }
const words: CSSProperties = { position: 'fixed', color: '#ffffff', fontFamily: 'system-ui, sans-serif' }
const corner: CSSProperties = { ...words, top: 8, left: 8, padding: '4px 8px', background: 'rgba(0, 0, 0, 0.6)' }
const centred: CSSProperties = { ...words, inset: 0, display: 'grid', placeItems: 'center', fontSize: 20 }

function useGuestCall(videoRef: React.RefObject<HTMLVideoElement | null>) {
  const [error, setError] = useState<string | null>(null)
  const [note, setNote] = useState<string | undefined>()
  const [isAdmitted, setAdmitted] = useState(false)
  useEffect(() => {
    const api = globalThis.desktopAPI
    let isOver = false
    let inputKey = ''
    let call: GuestCall | null = null
    const start = async () => {
      const config = await api?.guests.hubConfig().catch(() => null)
      if (isOver) return
      if (!api || !config) return setError('No guest slot for this window')
      inputKey = guestInputKey(config.sessionCode, config.slot)
      setNote(config.relayUnavailableNote)
      const onPicture = (stream: MediaStream | null) => {
        if (videoRef.current) videoRef.current.srcObject = stream
      }
      call = new GuestCall({ api, config, onPicture, onError: setError })
    }
    void start()
    const stopNotes = api?.guests.onConfigUpdated((config) => setNote(config.relayUnavailableNote))
    const stopStates = api?.liveInputs.guest.onState(
      (state) => state.inputKey === inputKey && setAdmitted(state.admittedAt !== null),
    )
    return () => {
      stopStates?.()
      isOver = true
      stopNotes?.()
      call?.close()
    }
  }, [videoRef])
  // They are part of the picture, which the room may see from then on.
  return isAdmitted ? {} : { error, note }
}

/** The picture of one remote guest, which the host hands to every window that shows them. */
export function GuestHubPage() {
  const videoRef = useRef<HTMLVideoElement>(null)
  const { error, note } = useGuestCall(videoRef)
  return (
    <main style={full}>
      <video ref={videoRef} autoPlay muted playsInline style={{ ...full, objectFit: 'cover' }} />
      {error ? <div style={centred}>{error}</div> : note && <div style={corner}>{note}</div>}
    </main>
  )
}
