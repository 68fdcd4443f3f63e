import { useEffect, useState } from 'react'
import { erosionNoticeText } from '../../content/projection/notices.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { WarningNotice } from '../../ui/notices/WarningNotice.tsx'

const { getState } = useEditorStore

async function lookForWords(fileId: string): Promise<void> {
  const path = (await import('../../hooks/saving/restoreVersion.ts')).versionedPathOf(fileId)
  if (path) await getState().findErosionRecovery(fileId, path)
}

async function putWordsBack(fileId: string): Promise<void> {
  try {
    for (const { slideId, contentSource } of getState().erosionRecovery[fileId] ?? [])
      await getState().recoverErodedSource(slideId, contentSource)
    getState().clearProjectionNotices(fileId)
    void getState().runProjectionDrain(fileId, 'edit')
  } catch (error) {
    toastService.error(`Couldn't put the words back: ${error instanceof Error ? error.message : String(error)}`)
  }
}

/** Offers to bring back the words that slides of the open file have lost. */
export function ErosionNotice() {
  const fileId = useEditorStore((state) => state.activeFileId ?? '')
  const eroded = useEditorStore((state) => new Set(state.erodedSlides[fileId]?.map(({ slideId }) => slideId)).size)
  const found = useEditorStore((state) => state.erosionRecovery[fileId]?.length ?? 0)
  const [closedFor, setClosedFor] = useState<string | null>(null)
  useEffect(() => {
    if (eroded)
      lookForWords(fileId).catch((error: unknown) => console.warn('[projection] no versions to search', error))
  }, [fileId, eroded])
  if (!eroded || closedFor === fileId) return null
  const action = { label: 'Put the words back', busyLabel: 'Restoring…', run: () => putWordsBack(fileId) }
  return (
    <WarningNotice
      text={erosionNoticeText(eroded, found)}
      onClose={() => setClosedFor(fileId)}
      action={found ? action : undefined}
    />
  )
}
