import { useEffect, useState } from 'react'
import type { MenuState } from '../../../../bridge/areas/app.ts'
import { framePorts } from '../../../ui/requests/framePorts.ts'

/** The host tells all windows the same. Without one, this page knows only of its own account. */
export function useMenuState(): MenuState {
  const { isAdmin } = framePorts.use().account
  const [state, setState] = useState<MenuState | null>(null)
  useEffect(() => globalThis.desktopAPI?.menu.onState(setState), [])
  return state ?? { isAdmin, isRecording: false }
}
