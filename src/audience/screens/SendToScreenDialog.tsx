import Tv from '@mui/icons-material/Tv'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { useCallback, useEffect, useState } from 'react'
import type { ContentPick, ContentSend } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { SelectField, type SelectOption } from '../../ui/fields/SelectField.tsx'
import { inRow, Quiet, stacked, useReading } from '../panels/parts.tsx'
import { ovRefreshDevices } from './pairedScreens.ts'
import { findPublishedId } from './publishedContentStore.ts'
import { ovcDismissContentSend, ovcSendContentToScreen, planSend } from './publishContent.ts'

export const sendLabel = (isUpdate: boolean): string => (isUpdate ? 'Update screen' : 'Send to screen')
export const keyOfPick = (pick: ContentPick | undefined): string => (pick ? `${pick.projectId}/${pick.fileId}` : '')

async function listLibraryEntries(): Promise<(ContentPick & { label: string })[]> {
  await ensureLibraryReady()
  const library = getLibraryService()
  return [...library.listPlaylists(), ...library.listPresentations()].map(({ id, projectId, name, type, origin }) => ({
    kind: type === 'playlist' ? 'playlist' : 'presentation',
    fileId: id,
    projectId,
    name,
    label: origin === 'shared' ? `${name} · Shared` : name,
  }))
}
/** The library's playlists and presentations as the options of a list, and the pick behind one. */
export function useContentChoices() {
  const { value: all = [] } = useReading(listLibraryEntries)
  const options = all.map((one): SelectOption<string> => [
    keyOfPick(one),
    one.label,
    one.kind === 'playlist' ? 'Playlists' : 'Presentations',
  ])
  const pickOf = (key: string): ContentPick | undefined => {
    const { kind, fileId, projectId, name } = all.find((one) => keyOfPick(one) === key) ?? {}
    return kind && { kind, fileId: fileId!, projectId, name }
  }
  return { options, pickOf }
}

function SendStatus({ state, message, mediaFailures: failed, skipped }: ContentSend) {
  return (
    <Box sx={stacked}>
      <Box role="status" sx={{ ...inRow, fontSize: 13, color: state === 'error' ? 'error.light' : undefined }}>
        {state === 'running' && <CircularProgress size={14} />}
        <span>{message}</span>
      </Box>
      {failed.length > 0 && (
        <Alert severity="warning">{`${counted(failed.length, 'file')} couldn't be uploaded, so ${failed.length === 1 ? 'it' : 'they'} won't show on the screen: ${failed.join(', ')}`}</Alert>
      )}
      {skipped.length > 0 && (
        <Alert severity="info">{skipped.map(({ name, reason }) => `“${name}” — ${reason}`).join('; ')}</Alert>
      )}
    </Box>
  )
}

function NoScreens() {
  const isLooking = useEditorStore(({ ovDevicesStatus }) => ovDevicesStatus === 'loading' || ovDevicesStatus === 'idle')
  const error = useEditorStore((state) => state.ovDevicesError)
  const howToPair =
    "Open the Orvane app on an Apple TV and sign it in — it appears here once it's on this church's account."
  return (
    <div>
      <b>{isLooking ? 'Looking for your screens…' : 'No paired screens yet'}</b>
      <Quiet>{isLooking ? 'One moment.' : (error ?? howToPair)}</Quiet>
    </div>
  )
}

export function SendToScreenDialog({
  deviceId: given = '',
  content,
  onClose,
}: {
  deviceId?: string
  content?: ContentPick
  onClose: () => void
}) {
  const devices = useEditorStore((state) => state.ovDevices)
  const send = useEditorStore((state) => state.ovcContentSend)
  const { options, pickOf } = useContentChoices()
  const [[pick, setPick], [chosenId, setDeviceId]] = [useState(content), useState(given)]
  const deviceId = chosenId || (devices.length === 1 ? devices[0]!.deviceId : '')
  const isRunning = send.state === 'running'
  const { value: publishedId } = useReading(
    useCallback(async () => {
      const [first] = pick && !isRunning ? (await planSend(pick)).refs : []
      return first && findPublishedId(first)
    }, [pick, isRunning]),
  )
  useEffect(() => {
    ovcDismissContentSend()
    void ovRefreshDevices()
  }, [])
  const screens = devices.map(
    ({ deviceId: id, screenName, churchName }) => [id, [screenName, churchName].filter(Boolean).join(' · ')] as const,
  )
  return (
    <DialogFrame
      title="Send to a screen"
      Icon={Tv}
      onClose={onClose}
      isBusy={isRunning}
      contentSx={{ ...stacked, gap: 1.5 }}
      status={send.state !== 'idle' && <SendStatus {...send} />}
      actions={
        <>
          <QuietButton disabled={isRunning} onClick={onClose}>
            {send.state === 'done' ? 'Done' : 'Cancel'}
          </QuietButton>
          <MainButton
            disabled={!pick || !deviceId || isRunning}
            onClick={() => void ovcSendContentToScreen({ deviceId, pick: pick! })}
          >
            {sendLabel(Boolean(publishedId))}
          </MainButton>
        </>
      }
    >
      <Box component="fieldset" disabled={isRunning} sx={{ ...stacked, gap: 1.5, m: 0, p: 0, border: 0, minWidth: 0 }}>
        <SelectField
          label="Send"
          placeholder="Choose a playlist or presentation"
          value={keyOfPick(pick)}
          options={options}
          onChange={(key) => setPick(pickOf(key))}
        />
        {screens.length ? (
          <SelectField
            label="To"
            placeholder="Choose a screen"
            value={deviceId}
            options={screens}
            onChange={setDeviceId}
          />
        ) : (
          <NoScreens />
        )}
      </Box>
      <Quiet>
        This replaces whatever this screen is set to play. It doesn't start a session — the screen plays it on its own.
      </Quiet>
    </DialogFrame>
  )
}
