import { useEffect, useState, type ReactNode } from 'react'
import { plainButton, plainScreen } from '../../ui/errors/plainLook.ts'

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
    <main style={plainScreen}>
      <div aria-hidden style={{ color: isConnected === false ? '#ff6b6b' : color, lineHeight: 0 }}>
        {icon}
      </div>
      <p role="status" style={{ margin: 0 }}>
        {text}
      </p>
      {isConnected === null ? (
        <progress aria-label={text} style={{ accentColor: color }} />
      ) : (
        <button type="button" autoFocus style={plainButton} onClick={() => window.close()}>
          Close Window
        </button>
      )}
    </main>
  )
}
