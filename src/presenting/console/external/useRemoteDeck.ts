import { useEffect, useState } from 'react'
import { presentationSystemApi as api } from '../../../services/presentationSystems/presentationSystemApi.ts'
import type { PresentationDetail } from '../../../services/presentationSystems/records.ts'
import { backendAt } from '../tools/showTools.ts'

export interface RemoteDeck {
  groups: PresentationDetail['groups']
  /** One for each slide; null where it has not come. */
  thumbnails: (string | null)[]
}

/** A presentation as the other program pictures it. Undefined until that has answered. */
export function useRemoteDeck(type: string, id: string | undefined): RemoteDeck | undefined {
  const [deck, setDeck] = useState<RemoteDeck & { id: string }>()
  useEffect(() => {
    if (!id) return undefined
    const at = backendAt(type)
    const held: (string | null)[] = []
    let isShown = true
    const load = async () => {
      const detail = await api.getPresentationDetail(...at, id).catch(() => null)
      const show = () => isShown && setDeck({ id, groups: detail?.groups ?? [], thumbnails: [...held] })
      held.push(...Array.from({ length: detail?.slideCount ?? 0 }, () => null))
      // One after the other: the machine that is asked is presenting.
      for (const index of held.keys()) {
        if (!isShown) return
        show()
        held[index] = await api.getSlideThumbnail(...at, id, index)
      }
      show()
    }
    const loaded = load()
    return () => {
      isShown = false
      void loaded.then(() => held.forEach((url) => url && URL.revokeObjectURL(url)))
    }
  }, [type, id])
  return deck?.id === id ? deck : undefined
}
