import { useEffect, useState, type CSSProperties, type ReactNode } from 'react'

const screen: CSSProperties = {
  position: 'fixed',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 20,
  padding: 24,
  background: '#1e1e20',
  color: '#f2f2f2',
  font: '16px/1.5 system-ui, sans-serif',
  textAlign: 'center',
}
const button: CSSProperties = {
  padding: '8px 18px',
  borderRadius: 6,
  border: '1px solid #555',
  background: 'transparent',
  color: 'inherit',
  font: '14px system-ui, sans-serif',
  cursor: 'pointer',
}

export interface SignInCallbackProps {
  /** As a person knows it. */
  service: string
  icon: ReactNode
  color: string
  /** Whether the account is connected now. */
  outcome: Promise<boolean>
}

/** What the small window shows after a service has sent the person back. Plain elements: it is open for a moment. */
export function SignInCallback({ service, icon, color, outcome }: SignInCallbackProps) {
  const [isConnected, setConnected] = useState<boolean | null>(null)
  useEffect(() => void outcome.then(setConnected), [outcome])
  const text =
    isConnected === null
      ? `Connecting to ${service}...`
      : isConnected
        ? 'Connected! You can close this window.'
        : 'Connection failed. Please try again.'
  return (
    <main style={screen}>
      <div aria-hidden style={{ color: isConnected === false ? '#ff6b6b' : color, lineHeight: 0 }}>
        {icon}
      </div>
      <p role="status" style={{ margin: 0 }}>
        {text}
      </p>
      {isConnected === null ? (
        <progress aria-label={text} style={{ accentColor: color }} />
      ) : (
        <button type="button" autoFocus style={button} onClick={() => window.close()}>
          Close Window
        </button>
      )}
    </main>
  )
}
