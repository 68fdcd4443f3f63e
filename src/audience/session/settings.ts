import type { SessionSettings } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { toastService } from '../../services/app/toastService.ts'
import { updateSessionSettings, type ChatSettings } from '../../services/orvane/client/index.ts'
import type { FilePointer } from '../../services/playlists/libraryFiles.ts'
import { isSessionLive, liveAccess, logFailure } from './access.ts'
import { prebuildEndCard } from './endCard.ts'
import { rememberSession } from './lifecycle.ts'

const { getState, setState } = useEditorStore
const STORAGE_KEY = 'hesk_orvane_session_settings'

/** Who holds every message for approval must not find the chat open next Sunday. */
export function restoreSessionSettings(stored = readLocal<Partial<SessionSettings>>(STORAGE_KEY)): void {
  const usual = getState().ovSessionSettings
  setState({
    ovSessionSettings: { chat: { ...usual.chat, ...stored?.chat }, endCard: { ...usual.endCard, ...stored?.endCard } },
  })
}
function change(changed: Partial<SessionSettings>): void {
  setState({ ovSessionSettings: { ...getState().ovSessionSettings, ...changed } })
  writeLocal(STORAGE_KEY, getState().ovSessionSettings)
  if (isSessionLive()) void rememberSession()
}

export async function ovSetChatModeration(changed: Partial<ChatSettings>): Promise<void> {
  const before = getState().ovSessionSettings.chat
  const chat = { ...before, ...changed }
  change({ chat })
  if (!isSessionLive()) return
  await updateSessionSettings(liveAccess(), chat).catch((error: unknown) => {
    logFailure('[ov] settings update failed')(error)
    if (getState().ovSessionSettings.chat === chat) change({ chat: before })
    toastService.error('The chat settings did not reach Orvane, and stay as they were.')
  })
}
export const ovSetChatEnabled = (enabled: boolean): Promise<void> => ovSetChatModeration({ enabled })

export function ovSetEndCard(changed: Partial<SessionSettings['endCard']>): void {
  const { loopMs, ...before } = getState().ovSessionSettings.endCard
  change({ endCard: changed.mode === 'blank' ? { mode: 'blank', loopMs } : { ...before, loopMs, ...changed } })
  if (isSessionLive()) prebuildEndCard()
}
export const ovPickEndCardFile = ({ fileId, projectId }: FilePointer, fileName: string): void =>
  ovSetEndCard({ fileId, projectId, fileName })
