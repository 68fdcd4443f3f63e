import { useEffect, useSyncExternalStore } from 'react'
import { getCollabSession } from '../../../hooks/collabSession/currentSession.ts'
import { controlCollab } from '../../../services/collab/controlCollab.ts'
import type { Named } from '../../../services/presentationSystems/records.ts'
import { useRemoteShow } from './remoteShow.ts'
import { getSignedInUser } from '../../../services/account/index.ts'
import type { RemoteDeck } from './useRemoteDeck.ts'

/** What a window that joined this one sees of the other program, which it cannot ask itself. */
export interface ControlMirror {
  /** Unset while the host presents its own slides. */
  ctrlRemoteState?: 'active' | 'inactive' | null
  ctrlRemoteDeck?: { type: string; presentation: Named; deck: RemoteDeck } | null
  ctrlRemoteOnAir?: { id: string; index: number } | null
  ctrlHostName?: string
}
const COALESCE_MS = 400

const isHost = () => getCollabSession()?.mode === 'host'
const publish = (patch: ControlMirror) => isHost() && controlCollab.publishControlMirrorPatch({ ...patch })
const subscribe = (listener: () => void) => controlCollab.onMirrorChanged(listener)

async function asDataUrl(url: string | null): Promise<string | null> {
  if (!url) return null
  const picture = await (await fetch(url)).blob()
  const reader = new FileReader()
  await new Promise((resolve) => {
    reader.addEventListener('loadend', resolve)
    reader.readAsDataURL(picture)
  })
  return reader.result as string | null
}

/** While the host's console shows the other program. */
export function useControlMirrorPublisher(type: string, presentation: Named | null, deck: RemoteDeck | undefined) {
  const isHosting = useSyncExternalStore(subscribe, isHost)
  const onAir = useRemoteShow((state) => state.onAir)
  useEffect(() => {
    publish({ ctrlRemoteState: 'active', ctrlHostName: getSignedInUser()?.displayName ?? '' })
    return () => void publish({ ctrlRemoteState: useRemoteShow.getState().isExternal ? 'inactive' : null })
  }, [isHosting])
  useEffect(() => void publish({ ctrlRemoteOnAir: onAir }), [isHosting, onAir])
  useEffect(() => {
    let isNewest = isHosting
    const send = async () => {
      const thumbnails = await Promise.all((deck?.thumbnails ?? []).map((url) => asDataUrl(url).catch(() => null)))
      const shown = presentation && deck && { type, presentation, deck: { groups: deck.groups, thumbnails } }
      if (isNewest) publish({ ctrlRemoteDeck: shown ?? null })
    }
    const timer = setTimeout(() => isNewest && void send(), COALESCE_MS)
    return () => {
      isNewest = false
      clearTimeout(timer)
    }
  }, [isHosting, type, presentation, deck])
}

/** As the host calls itself. */
export const hostNameOf = ({ ctrlHostName }: ControlMirror): string => ctrlHostName || 'The host'

/** Null unless this window joined a host that drives another program. */
export function useControlMirror(): ControlMirror | null {
  const mirror: ControlMirror = useSyncExternalStore(subscribe, () => controlCollab.getControlMirrorSnapshot())
  return getCollabSession()?.mode === 'join' && mirror.ctrlRemoteState ? mirror : null
}
