import { useEffect, useState } from 'react'
import type { UpdateState } from '../../../../bridge/areas/app.ts'

/** The running version, and an update on its way. */
export function useUpdaterState(): { state: UpdateState; appVersion: string | null } {
  const [state, setState] = useState<UpdateState>({ status: 'idle' })
  const [appVersion, setAppVersion] = useState<string | null>(null)
  useEffect(() => {
    const updater = globalThis.desktopAPI?.updater
    let isPushed = false
    const end = updater?.onState?.((pushed) => {
      isPushed = true
      setState(pushed)
    })
    updater?.getState?.().then(
      ({ version, update }) => {
        setAppVersion(version)
        if (!isPushed) setState(update)
      },
      // An edition without updates: nothing to show.
      () => {},
    )
    return () => end?.()
  }, [])
  return { state, appVersion }
}
