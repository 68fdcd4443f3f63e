import { useState } from 'react'
import { plainButton, plainScreen } from './plainLook.ts'
import { requestReportAfterReload } from './reportRequest.ts'
import { saveBeforeReload } from './saveBeforeReload.ts'

/** Plain elements only: whatever broke the app may have broken its theme and its controls too. */
export function CrashScreen() {
  const [unsaved, setUnsaved] = useState<string | null>(null)
  const reload = async (isReported: boolean) => {
    const left = await saveBeforeReload()
    // Whoever has read what is lost may go on.
    if (left && !unsaved) return setUnsaved(left)
    if (isReported) requestReportAfterReload()
    location.reload()
  }
  return (
    <div role="alert" style={plainScreen}>
      <div aria-hidden style={{ fontSize: 44, lineHeight: 1 }}>
        {'\u26A0\uFE0F'}
      </div>
      <h1 style={{ margin: 0, fontSize: 20 }}>Something went wrong</h1>
      <p style={{ margin: 0, opacity: 0.8 }}>
        {unsaved
          ? `${unsaved} Reloading now can lose these changes.`
          : 'Your work is autosaved — reloading brings you right back to where you were.'}
      </p>
      <div style={{ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 8, marginTop: 8 }}>
        <button
          type="button"
          autoFocus
          style={{ ...plainButton, background: '#4a9eff', borderColor: '#4a9eff', color: '#10161d', fontWeight: 600 }}
          onClick={() => void reload(false)}
        >
          Reload Hesk Editor
        </button>
        <button type="button" style={plainButton} onClick={() => void reload(true)}>
          Reload & report this
        </button>
      </div>
    </div>
  )
}
