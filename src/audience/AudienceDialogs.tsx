import { lazy, Suspense } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useAudienceDialog, useChatPopover } from './panels/dialogRequests.ts'

const OpenDialogs = lazy(async () => ({ default: (await import('./panels/OpenDialogs.tsx')).OpenDialogs }))

const ChatPopover = lazy(async () => ({ default: (await import('./panels/ChatPopover.tsx')).ChatPopover }))

/** They load when the first is asked for. */
export function AudienceDialogs() {
  const isAsked = useAudienceDialog((state) => state.open !== null)
  const hasPreflight = useEditorStore((state) => state.ovcPublicPreflight !== null)
  const hasChat = useChatPopover((state) => state.isOpen)
  const isInConsole = useEditorStore((state) => state.editorMode === 'control')
  return (
    <Suspense>
      {(isAsked || hasPreflight) && <OpenDialogs />}
      {hasChat && isInConsole && <ChatPopover />}
    </Suspense>
  )
}
